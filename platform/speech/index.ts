export {
  type AsrModelCheck,
  checkSpeechModel,
  MIN_ASR_MODEL_BYTES,
  SENSE_VOICE_MODEL_DIR_NAME,
} from './checkSpeechModel';
export { type AsrChunk, mergeChunkWords, textOfWords } from './mergeChunkWords';
export { type AsrResult, type AsrWord, openRecogniser, type Recognise } from './openRecogniser';
