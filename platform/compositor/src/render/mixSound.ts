import { rm, writeFile } from 'node:fs/promises';
import { LIMITER } from '../../../media';
import type { Media } from '../composition/Composition';
import type { MediaFacts } from '../probeMedia';
import { keepOutput } from '../runTool';
import type { Source } from './findSources';

export const SOUND_RATE = 48_000;

export interface Voice extends Source {
  /** How loud it is at each frame of the film, where that changes. */
  levels?: number[];
}

/** How sounds are kept on their way. */
const SAMPLES = ['-f', 'f32le', '-ac', '2', '-ar', String(SOUND_RATE)];

/** More than these make the command line too long for some systems. The rest is added to their sum. */
const VOICES_AT_ONCE = 50;

/** Sums all sounds of a film as they are told to be, neither levelled nor lengthened: 16-bit stereo without a header. */
export async function mixSound(
  voices: Voice[],
  start: number,
  duration: number,
  target: string,
): Promise<void> {
  const samples = Math.round(duration * SOUND_RATE);
  let sum: string | undefined;
  for (let first = 0; first < voices.length; first += VOICES_AT_ONCE) {
    const part = voices.slice(first, first + VOICES_AT_ONCE);
    const isLast = first + part.length === voices.length;
    const sources = await Promise.all(
      part.map((voice, index) => soundInput(voice, `${target}-loop-${first + index}`, start)),
    );
    const moving = part.filter(({ levels }) => levels);
    const levelFiles = await Promise.all(
      moving.map((voice, index) => writeLevels(voice, duration, `${target}-levels-${first + index}`)),
    );
    const chains = part.map((voice, index) => {
      const level = part.length + (sum ? 1 : 0) + moving.indexOf(voice);
      return voiceChain(voice, index, start, duration, level);
    });
    const inputs = [...part.map((_, index) => `[v${index}]`), ...(sum ? [`[${part.length}:a]`] : [])];
    const mix = [
      `${inputs.join('')}amix=inputs=${inputs.length}:normalize=0:duration=longest:dropout_transition=0`,
      ...(isLast ? [LIMITER] : []),
      `apad=whole_len=${samples}`,
      `atrim=end_sample=${samples}`,
    ];
    const args = [
      ...sources.flat(),
      ...(sum ? [...SAMPLES, '-i', `file:${sum}`] : []),
      ...levelFiles.flatMap((file) => [...LEVELS, '-i', `file:${file}`]),
      ...['-filter_complex', [...chains, `${mix.join(',')}[mix]`].join(';'), '-map', '[mix]'],
      ...[...SAMPLES, ...(isLast ? ['-f', 's16le'] : []), 'pipe:1'],
    ];
    const next = isLast ? target : `${target}-sum-${first}`;
    await keepOutput(args, next);
    if (sum) await rm(sum);
    sum = next;
  }
}

/**
 * The arguments that read a sound. Compressed ones end in a little silence, which would be heard at every joint of a
 * loop: these are repeated as samples, in a file of their own.
 */
async function soundInput(voice: Voice, samples: string, start: number): Promise<string[]> {
  const { media, file, facts } = voice;
  if (!media.loop) {
    const skipped = skippedSeconds(voice, start);
    return [...(skipped > 0 ? ['-ss', String(skipped)] : []), '-i', `file:${file}`];
  }
  // These files tell their exact length, while their last piece of sound is a little longer.
  const isExact = /\.(m4a|m4v|mov|mp4)$/i.test(file) && facts.duration > 0;
  const filter = `${asStereo(facts)}${isExact ? `,apad,atrim=end=${facts.duration}` : ''}`;
  const source = ['-i', `file:${file}`, '-map', '0:a:0', '-af', filter];
  await keepOutput([...source, ...SAMPLES, 'pipe:1'], samples);
  return ['-stream_loop', '-1', ...SAMPLES, '-i', `file:${samples}`];
}

/** Formats whose sound is the same, to the sample, wherever reading begins. In others an excerpt could begin with a click. */
const SEEKABLE = /\.(mp4|m4a|m4v|mov|mp3|wav|flac)$/i;

/** What needs not be read of a sound: all but the ten seconds before its excerpt, which decoders may need. */
function skippedSeconds(voice: Voice, start: number): number {
  if (voice.media.loop || !SEEKABLE.test(voice.file)) return 0;
  return Math.max(0, Math.floor(sourceStart(voice.media, start)) - 10);
}

/** Where in its file a sound begins to be heard. */
function sourceStart({ sourceStart, span }: Media, start: number): number {
  return sourceStart + Math.max(span.start, start) - span.start;
}

/** The part of a sound that the film holds, in seconds of the film. */
function heardSpan({ span }: Media, start: number, duration: number): { from: number; to: number } {
  return {
    from: Math.max(span.start, start),
    to: Math.min(span.end ?? Number.POSITIVE_INFINITY, start + duration),
  };
}

/** `canRise` says that the page changes volumes: a sound written as silent may fade in. */
export function isHeard(media: Media, start: number, duration: number, canRise = false): boolean {
  const { from, to } = heardSpan(media, start, duration);
  return to > from && (media.volume > 0 || canRise) && !(media.kind === 'video' && media.muted);
}

function asStereo({ audio }: MediaFacts): string {
  // A recording's sound may begin later than its pictures, or pause: silence keeps its times.
  const timed = `aresample=${SOUND_RATE}:async=1:first_pts=0`;
  // Left to itself, FFmpeg makes one channel quieter when it makes two of it.
  return `${timed},${audio?.channels === 1 ? 'pan=stereo|c0=c0|c1=c0' : 'aformat=channel_layouts=stereo'}`;
}

/** @param level the input that holds its levels, if they change */
function voiceChain(voice: Voice, index: number, start: number, duration: number, level: number): string {
  const { media, facts, levels } = voice;
  const { from, to } = heardSpan(media, start, duration);
  const sourceFrom = sourceStart(media, start) - skippedSeconds(voice, start);
  const source = [
    `[${index}:a:0]${asStereo(facts)}`,
    `atrim=start=${sourceFrom.toFixed(6)}:end=${(sourceFrom + to - from).toFixed(6)}`,
    'asetpts=PTS-STARTPTS',
  ];
  const loudness = levels
    ? [
        `[s${index}];[${level}:a]aresample=${SOUND_RATE},pan=stereo|c0=c0|c1=c0`,
        `atrim=start=${(from - start).toFixed(6)}`,
        `asetpts=PTS-STARTPTS[l${index}];[s${index}][l${index}]amultiply`,
      ]
    : [`,volume=${media.volume}`];
  const delay = `adelay=delays=${Math.round((from - start) * SOUND_RATE)}S:all=1[v${index}]`;
  return `${source.join(',')}${loudness.join(',')},${delay}`;
}

/** Levels are a sound of their own, with which the voice is multiplied: quick fades then have no steps. */
const LEVEL_RATE = 1000;
const LEVELS = ['-f', 'f32le', '-ac', '1', '-ar', String(LEVEL_RATE)];

async function writeLevels({ levels = [] }: Voice, duration: number, file: string): Promise<string> {
  // A little longer than the film: the shorter of the two sounds ends both.
  const samples = new Float32Array(Math.ceil((duration + 1) * LEVEL_RATE));
  for (let index = 0; index < samples.length; index++) {
    const frame = Math.min((index / LEVEL_RATE / duration) * levels.length, levels.length - 1);
    const before = levels[Math.floor(frame)] ?? 0;
    const after = levels[Math.ceil(frame)] ?? before;
    samples[index] = before + (after - before) * (frame % 1);
  }
  await writeFile(file, samples);
  return file;
}
