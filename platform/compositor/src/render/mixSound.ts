import type { ChildProcessByStdio } from 'node:child_process';
import { createWriteStream } from 'node:fs';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Media } from '../composition/Composition';
import { startTool } from '../runTool';

export const SOUND_RATE = 48_000;

export interface Voice {
  media: Media;
  file: string;
}

/** Sums all sounds of a film as they are told to be, neither levelled nor lengthened: 16-bit stereo without a header. */
export async function mixSound(
  voices: Voice[],
  start: number,
  duration: number,
  target: string,
): Promise<void> {
  const samples = Math.round(duration * SOUND_RATE);
  const chains = voices.map(({ media }, index) => voiceChain(media, index, start, duration));
  const inputs = voices.map((_, index) => `[v${index}]`).join('');
  const mix = [
    `${inputs}amix=inputs=${voices.length}:normalize=0:duration=longest:dropout_transition=0`,
    // Only what would be cut off at full scale is held down.
    'alimiter=limit=0.98:level=disabled:attack=1:release=50',
    `apad=whole_len=${samples}`,
    `atrim=end_sample=${samples}`,
  ];
  const args = [
    ...voices.flatMap(({ media, file }) => [
      ...(media.loop ? ['-stream_loop', '-1'] : []),
      '-i',
      `file:${file}`,
    ]),
    ...['-filter_complex', [...chains, `${mix.join(',')}[mix]`].join(';'), '-map', '[mix]'],
    ...['-ac', '2', '-ar', String(SOUND_RATE), '-f', 's16le', 'pipe:1'],
  ];
  const { child, done } = startTool<ChildProcessByStdio<null, Readable, Readable>>('ffmpeg', args, [
    'ignore',
    'pipe',
    'pipe',
  ]);
  await pipeline(child.stdout, createWriteStream(target));
  await done;
}

function voiceChain(
  { span, sourceStart, volume }: Media,
  index: number,
  start: number,
  duration: number,
): string {
  // What lies before the film's first frame is not heard.
  const skipped = Math.max(0, start - span.start);
  const delay = Math.max(0, span.start - start);
  const length = Math.max(
    0,
    Math.min(span.end ?? Number.POSITIVE_INFINITY, start + duration) - span.start - skipped,
  );
  const from = sourceStart + skipped;
  return [
    `[${index}:a:0]aresample=${SOUND_RATE}`,
    'aformat=sample_fmts=fltp:channel_layouts=stereo',
    `atrim=start=${from.toFixed(6)}:end=${(from + length).toFixed(6)}`,
    'asetpts=PTS-STARTPTS',
    `volume=${volume}`,
    `adelay=delays=${Math.round(delay * SOUND_RATE)}S:all=1[v${index}]`,
  ].join(',');
}
