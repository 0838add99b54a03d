export {
  analyzeAudioBeats,
  type BeatAnalysisRequest,
  type BeatAnalysisResult,
} from './beats/analyzeAudioBeats';
export { type SnapStrategy, snapTimesToBeats } from './beats/snapTimes';
export { registerVudeziHandlers } from './breakdown/registerVudeziHandlers';
export { detectScenes, probeSceneDensity, type SceneDensity } from './scenes/detectScenes';
export { extractThumbnailsToDisk } from './scenes/extractThumbnails';
export { registerKeyframeHandlers } from './scenes/registerKeyframeHandlers';
export { registerAsrHandlers } from './speech/registerAsrHandlers';
export { resolveSpeechFolder } from './speech/resolveSpeechFolder';
export { type TranscribeOptions, transcribeMedia } from './speech/transcribeMedia';
export { writeSubtitles } from './speech/writeSubtitles';
