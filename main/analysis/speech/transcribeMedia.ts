import { join } from 'node:path';
import { type AsrResult, checkSpeechModel, mergeChunkWords, textOfWords } from '../../../platform/speech';
import { runProcess } from '../../../platform/workers';
import { inScratchFolder } from '../../folders';
import { FfmpegService } from '../../media';
import { resolveSpeechFolder } from './resolveSpeechFolder';

/** Chunks bound the memory of one recognition; their overlap keeps words at the edges whole. */
const CHUNK_SEC = 60;
const OVERLAP_SEC = 2;

export interface TranscribeOptions {
  /** Folder of the speech model; that of the settings when absent. */
  modelPath?: string;
  /** "auto" (the default), "zh", "en", "ja", "ko" or "yue". */
  language?: string;
  signal?: AbortSignal;
  /** Hears how much of the recording is done, from 0 to 1. */
  onProgress?: (share: number) => void;
}

/** What is said in a film or a sound file, with the times of the words, found on this machine. */
export async function transcribeMedia(
  file: string,
  { modelPath, language = 'auto', signal, onProgress }: TranscribeOptions = {},
): Promise<AsrResult> {
  const model = await checkSpeechModel(await resolveSpeechFolder(modelPath));
  if (!model.ready) throw new Error(model.error);
  const { extractAudio, extractWavSegment, getDuration } = new FfmpegService();
  return inScratchFolder('asr-input-', async (scratch) => {
    const sound = await extractAudio(file, join(scratch, 'sound.wav'), { signal });
    const offsets = chunkOffsets(await getDuration(sound));
    const files = [sound];
    for (const [index, offset] of offsets.length > 1 ? offsets.entries() : []) {
      files[index] = await extractWavSegment(sound, offset, CHUNK_SEC, join(scratch, `${index}.wav`), {
        signal,
      });
    }
    const heard = await runProcess<AsrResult[]>(
      {
        script: new URL('./recognise.worker.ts', import.meta.url),
        texts: { failed: 'Speech recognition failed', exited: 'ASR worker stopped' },
      },
      { modelPath: model.resolvedModelPath, language, files },
      signal,
      (share) => onProgress?.(share as number),
    );
    const chunks = heard.map(({ words }, index) => ({ offset: offsets[index]!, words }));
    const words = mergeChunkWords(chunks, OVERLAP_SEC);
    return { text: heard.length === 1 ? heard[0]!.text : textOfWords(words), words };
  });
}

/** Where the chunks of a recording begin, in seconds. */
export function chunkOffsets(duration: number): number[] {
  const offsets = [0];
  while (offsets.at(-1)! + CHUNK_SEC < duration) offsets.push(offsets.at(-1)! + CHUNK_SEC - OVERLAP_SEC);
  return offsets;
}
