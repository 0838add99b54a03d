export { checkMedium, type Medium, NotAMedium } from './checkMedium';
export { isTrimDurationWithinLimit } from './editVideo';
export { FfmpegService } from './FfmpegService';
export {
  getFfmpegPath,
  getFfprobePath,
  isAppFfmpegPath,
  verifyFfmpegBinaries,
} from './ffmpegPrograms';
export { recordLiveStream } from './recordLiveStream';
