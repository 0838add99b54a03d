export { registerCanvasHandlers } from './canvas/registerCanvasHandlers';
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
export * from './queue';
export * from './views/broadcasts';
export { followQueue } from './views/followQueue';
export { registerMediaTaskHandlers } from './views/registerMediaTaskHandlers';
