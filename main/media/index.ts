export { isTrimDurationWithinLimit, MIN_SEGMENT_SEC } from './editVideo';
export { FfmpegService } from './FfmpegService';
export {
  getFfmpegPath,
  getFfprobePath,
  isAppFfmpegPath,
  verifyFfmpegBinaries,
} from './ffmpegPrograms';
export { recordLiveStream } from './recordLiveStream';
