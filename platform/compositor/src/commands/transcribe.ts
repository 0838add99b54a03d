/*
 * Writes down the speech of a recording as JSON with timed words. The sound is first decoded whole
 * into a raw scratch file, then cut into overlapping chunks that are recognised one after another,
 * and the words of the chunks are merged into one list. The model is checked before the recording
 * is touched, so a missing model is reported first.
 */
import { stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { writeFileAtomic } from '../../../files';
import {
  type AsrChunk,
  checkSpeechModel,
  mergeChunkWords,
  openRecogniser,
  type Recognise,
  textOfWords,
} from '../../../speech';
import { failWith, Problem } from '../Problem';
import { probeMedia } from '../probeMedia';
import { readArguments, readChoice } from '../readArguments';
import { makeScratchFolder, stopAtOnce } from '../running';
import { keepOutput, runTool } from '../runTool';
import { speechModelFolder } from '../speechModelFolder';

/** Chunks bound the memory of one recognition; their overlap keeps words at the edges whole. */
const CHUNK_SECONDS = 60;
const OVERLAP_SECONDS = 2;

/** Samples a second, as the recogniser takes them. */
const RATE = 16_000;

export async function run(args: string[]): Promise<number> {
  const { values, file } = readArguments(
    args,
    {
      language: { type: 'string', default: 'auto' },
      model: { type: 'string' },
      output: { type: 'string' },
      // The answer is JSON in any case.
      json: { type: 'boolean' },
    },
    'recording',
  );
  const language = readChoice('language', values.language, ['auto', 'zh', 'en', 'ja', 'ko', 'yue']);
  const folder = values.model ?? (await speechModelFolder());
  const model = await checkSpeechModel(folder);
  if (!model.ready) {
    throw new Problem(
      `There is no speech model in ${folder} (${model.error}): download it under Settings, speech recognition`,
    );
  }
  const facts = await probeMedia(resolve(file)).catch(failWith(`${file} cannot be read`));
  if (!facts.audio) throw new Problem(`There is no sound in ${file}`);

  const scratch = await makeScratchFolder();
  const sound = join(scratch, 'sound');
  // Raw samples have no header, so both FFmpeg calls must state the same format: behind the input
  // it shapes the output, before `-i` it explains the file. At 2 bytes a sample, 32,000 bytes are
  // one second.
  const format = ['-f', 's16le', '-ac', '1', '-ar', String(RATE)];
  await keepOutput(['-i', `file:${resolve(file)}`, '-map', '0:a:0', ...format, 'pipe:1'], sound);
  // Recordings made on the fly do not tell their length.
  const duration = (await stat(sound)).size / 2 / RATE;

  stopAtOnce();
  const chunk = join(scratch, 'chunk.wav');
  const recognise = openModel(model.resolvedModelPath, language);
  const chunks: AsrChunk[] = [];
  const texts: string[] = [];
  // Chunks start 58 seconds apart: 130 seconds of sound give 0, 58 and 116. The test at the end
  // lets even an empty sound pass once, and avoids a last chunk that would lie wholly in the
  // overlap.
  for (let offset = 0; ; offset += CHUNK_SECONDS - OVERLAP_SECONDS) {
    const part = ['-ss', String(offset), '-t', String(CHUNK_SECONDS)];
    await runTool('ffmpeg', [...format, ...part, '-i', `file:${sound}`, chunk]);
    const { text, words } = recognise(chunk);
    chunks.push({ offset, words });
    texts.push(text);
    if (offset + CHUNK_SECONDS >= duration) break;
  }
  const words = mergeChunkWords(chunks, OVERLAP_SECONDS);
  // A single chunk keeps the recogniser's own text. Several texts would repeat what was said in
  // the overlaps, so theirs is built anew from the merged words.
  const transcript = {
    text: texts.length === 1 ? texts[0] : textOfWords(words),
    words: words.map(({ word, start, end }, index) => ({
      id: `w${index}`,
      text: word,
      start: rounded(start),
      end: rounded(end),
    })),
  };
  const written = `${JSON.stringify(transcript, null, 2)}\n`;
  // The file comes first: if it cannot be written, nothing is printed.
  if (values.output) await writeFileAtomic(resolve(values.output), written);
  process.stdout.write(written);
  return 0;
}

/**
 * A model that passed the check may still fail to load; the message then names its folder.
 */
function openModel(folder: string, language: string): Recognise {
  try {
    return openRecogniser(folder, language);
  } catch (error) {
    return failWith(`The speech model in ${folder} cannot be used`)(error);
  }
}

/**
 * To whole milliseconds: 1.23456 becomes 1.235.
 */
function rounded(seconds: number): number {
  return Math.round(seconds * 1000) / 1000;
}
