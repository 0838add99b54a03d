import { createRequire } from 'node:module';
import { basename, dirname } from 'node:path';

export interface AsrWord {
  word: string;
  /** Seconds from the start of the recording. */
  start: number;
  end: number;
  /** A space stands before it. Chinese has none, and long words come in several pieces. */
  spaced?: true;
}

export interface AsrResult {
  text: string;
  words: AsrWord[];
}

/** What the native runtime hears in one recording. */
export interface HeardSpeech {
  text?: string;
  tokens?: string[];
  timestamps?: number[];
  durations?: number[];
}

interface Runtime {
  readWave(file: string): { samples: Float32Array; sampleRate: number };
  OfflineRecognizer: new (
    config: unknown,
  ) => {
    createStream(): { acceptWaveform(wave: { samples: Float32Array; sampleRate: number }): void };
    decode(stream: unknown): void;
    getResult(stream: unknown): HeardSpeech;
  };
}

/** A token whose length is not reported lasts this many seconds. */
const ASR_WORD_DEFAULT_DURATION_SEC = 0.2;

let runtime: Runtime | undefined;

/** Loaded by name at run time: the native library stays among the application's packages. */
function loadRuntime(): Runtime {
  runtime ??= createRequire(import.meta.url)('sherpa-onnx-node') as Runtime;
  return runtime;
}

/** Writes down a 16 kHz mono WAV file. It blocks its thread. */
export type Recognise = (wavPath: string) => AsrResult;

/** Loads the speech model in `modelPath`; `language` is "auto" or one of the model's codes. */
export function openRecogniser(modelPath: string, language = 'auto'): Recognise {
  const { OfflineRecognizer, readWave } = loadRuntime();
  const config = {
    featConfig: { sampleRate: 16_000, featureDim: 80 },
    modelConfig: {
      senseVoice: {
        model: 'model.int8.onnx',
        useInverseTextNormalization: 1,
        language: language === 'auto' ? '' : language,
      },
      tokens: 'tokens.txt',
      numThreads: 2,
      provider: 'cpu',
      debug: 0,
    },
  };
  const recogniser = within(modelPath, () => new OfflineRecognizer(config));
  return (wavPath) => {
    const stream = recogniser.createStream();
    stream.acceptWaveform(within(dirname(wavPath), () => readWave(basename(wavPath))));
    recogniser.decode(stream);
    return toAsrResult(recogniser.getResult(stream));
  };
}

/**
 * The library may not find a file when its path has letters outside the system's own, such as a Chinese user's name on
 * an English Windows. So it gets bare names, and works in their folder.
 */
function within<Result>(folder: string, work: () => Result): Result {
  const before = process.cwd();
  process.chdir(folder);
  try {
    return work();
  } finally {
    process.chdir(before);
  }
}

/** Tokens without text or time are no words. */
export function toAsrResult({
  text = '',
  tokens = [],
  timestamps = [],
  durations = [],
}: HeardSpeech): AsrResult {
  const words = tokens.flatMap((token, index) => {
    const word = token.trim();
    const start = timestamps[index];
    if (!word || typeof start !== 'number') return [];
    const end = start + (durations[index] ?? ASR_WORD_DEFAULT_DURATION_SEC);
    return [{ word, start, end, ...(/^\s/.test(token) && { spaced: true as const }) }];
  });
  return { text: text.trim(), words };
}
