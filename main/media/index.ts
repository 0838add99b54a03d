export { checkMedium, type Medium, NotAMedium } from './checkMedium';
export { WITHOUT_GAPS } from './convertSound';
export { isTrimDurationWithinLimit, letterbox } from './editVideo';
export { encodersFor, videoFilter } from './encodersFor';
export { FfmpegService } from './FfmpegService';
export {
  getFfmpegPath,
  getFfprobePath,
  isAppFfmpegPath,
  resolveWorkingFfmpegProgram,
  verifyFfmpegBinaries,
} from './ffmpegPrograms';
export { probeMedia } from './probeMedia';
export { recordingsClosed, recordLiveStream } from './recordLiveStream';
export { FfmpegError, type FfmpegOptions, runFfmpeg, writeWithFfmpeg } from './runFfmpeg';
export { stillColours } from './stillColours';
export { isDrawing, withoutDrawing } from './withoutDrawing';
