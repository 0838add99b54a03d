export { checkMedium, type Medium, NotAMedium } from './checkMedium';
export { WITHOUT_GAPS } from './convertSound';
export { cutExactly, isTrimDurationWithinLimit, letterbox, SHOWN_AT_START } from './editVideo';
export { encodersFor, isSound, soundEncoder, takesSound, videoFilter } from './encodersFor';
export { FfmpegService } from './FfmpegService';
export {
  getFfmpegPath,
  getFfprobePath,
  isAppFfmpegPath,
  resolveWorkingFfmpegProgram,
  verifyFfmpegBinaries,
} from './ffmpegPrograms';
export { lengthOf } from './lengthOf';
export {
  getPhotoSize,
  hasSparsePictures,
  isFilm,
  isPhoto,
  type MediaFacts,
  probeMedia,
  soundOf,
  uprightSize,
} from './probeMedia';
export { recordingsClosed, recordLiveStream } from './recordLiveStream';
export { FfmpegError, type FfmpegOptions, runFfmpeg, writeWithFfmpeg } from './runFfmpeg';
export { stillColours } from './stillColours';
export { isDrawing, withoutDrawing } from './withoutDrawing';
