export { registerQuorvelHandlers } from './enhance/registerQuorvelHandlers';
export { downloadGatewayFile, pollGatewayJob, submitGatewayJob } from './gateway/gatewayJobs';
export { ProxyRouter, type ResolvedProxyRoute } from './gateway/ProxyRouter';
export { readImageAsCompressedDataUrl } from './images/compressImage';
export {
  cleanupEphemeralReferenceImages,
  persistReferenceImagesForTask,
  toReferenceArgs,
} from './images/ephemeralReferences';
export { registerImageTasks } from './images/imageTasks';
export { registerImageHandlers } from './images/registerImageHandlers';
export { enqueueAiMusicTaskOnce } from './music/enqueueMusicTask';
