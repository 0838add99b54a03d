import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';

/** The folder that the published archive of the model unpacks to. */
export const SENSE_VOICE_MODEL_DIR_NAME = 'sherpa-onnx-sense-voice-zh-en-ja-ko-yue-int8-2024-07-17';

/** A smaller model file is a download that broke off. */
export const MIN_ASR_MODEL_BYTES = 104_857_600;

export type AsrModelCheck =
  | { ready: true; resolvedModelPath: string }
  /** `isMissing`: nothing is wrong, there is just no model yet. */
  | { ready: false; error: string; isMissing?: true };

/** Whether a folder holds the speech model, directly or as its archive unpacks. Never fails. */
export async function checkSpeechModel(folder: string): Promise<AsrModelCheck> {
  const resolvedModelPath = existsSync(join(folder, 'model.int8.onnx'))
    ? folder
    : join(folder, SENSE_VOICE_MODEL_DIR_NAME);
  try {
    const [model] = await Promise.all(
      ['model.int8.onnx', 'tokens.txt'].map((name) => stat(join(resolvedModelPath, name))),
    );
    if (model!.size < MIN_ASR_MODEL_BYTES) {
      return { ready: false, error: 'model.int8.onnx appears incomplete' };
    }
    return { ready: true, resolvedModelPath };
  } catch (error) {
    const { message, code } = error as NodeJS.ErrnoException;
    const missing = code === 'ENOENT' && { isMissing: true as const };
    return { ready: false, error: message || 'Local ASR engine check failed', ...missing };
  }
}
