export { downloadGatewayFile, pollGatewayJob, submitGatewayJob } from './gateway/gatewayJobs';
export { withGateway } from './gateway/openGateway';
export { ProxyRouter, type ResolvedProxyRoute } from './gateway/ProxyRouter';
export { readImageAsCompressedDataUrl } from './images/compressImage';
export { editProjectImage } from './images/editProjectImage';
export {
  cleanupEphemeralReferenceImages,
  persistReferenceImagesForTask,
  REFERENCES_NEW_EACH_TIME,
  toReferenceArgs,
} from './images/ephemeralReferences';
export { registerImageTasks } from './images/imageTasks';
export { enqueueCanvasImageTask } from './images/registerImageHandlers';
export { tasksOfAnchor } from './images/seriesAnchors';
export { findModelFor, modelFor } from './modelFor';
export { enqueueAiMusicTaskOnce } from './music/enqueueMusicTask';
export { registerGenerationHandlers } from './registerGenerationHandlers';
export { registerGenerationTasks } from './registerGenerationTasks';
export { enqueueSfxTask } from './sounds/enqueueSfxTask';
export { enqueueCanvasAudioTask } from './speech/registerAudioHandlers';
export { enqueueCanvasTextTask } from './text/registerTextHandlers';
export type { WriteText } from './text/textTask';
export { endOfLongFilm } from './videos/batches/endOfLongFilm';
export { measureFilm } from './videos/measureFilm';
export { enqueueCanvasVideoTask } from './videos/registerVideoHandlers';
export { enqueueLipSyncTask } from './videos/tools/registerVideoToolHandlers';
export {
  enqueueCanvasMultiDialogueTask,
  enqueueCanvasVoiceCloneTask,
} from './voices/registerVoiceTaskHandlers';
