export { concatVideos } from './concatVideos';
export { convertToWav, extractAudio, extractWavSegment, mergeAudioVideo } from './convertSound';
export {
  extractFrame,
  isTrimDurationWithinLimit,
  MIN_SEGMENT_SEC,
  resizeVideo,
  trimVideoAccurate,
} from './editVideo';
export { type FfmpegPrograms, findFfmpeg, isAppFfmpegPath, listFfmpegFolders } from './findFfmpeg';
export {
  getDuration,
  getVideoInfo,
  getVideoRotation,
  type MediaFacts,
  probeMedia,
  type VideoInfo,
} from './probeMedia';
export { DEFAULT_LIVE_USER_AGENT, type LiveRecording, recordLiveStream } from './recordLiveStream';
export { FfmpegError, type FfmpegOptions, runFfmpeg, runFfprobe, writeWithFfmpeg } from './runFfmpeg';
