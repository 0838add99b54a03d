export { concatVideos } from './concatVideos';
export { convertToWav, extractAudio, extractWavSegment, mergeAudioVideo } from './convertSound';
export {
  extractFrame,
  isTrimDurationWithinLimit,
  MIN_SEGMENT_SEC,
  resizeVideo,
  trimVideoAccurate,
} from './editVideo';
export { findFfmpeg, isAppFfmpegPath, listFfmpegFolders } from './findFfmpeg';
export { getDuration, getVideoInfo, getVideoRotation } from './probeMedia';
export { recordLiveStream } from './recordLiveStream';
