import type { Media } from '../composition/Composition';
import type { MediaFacts } from '../probeMedia';
import { keepOutput } from '../runTool';

export const SOUND_RATE = 48_000;

export interface Voice {
  media: Media;
  file: string;
  facts: MediaFacts;
}

/** Sums all sounds of a film as they are told to be, neither levelled nor lengthened: 16-bit stereo without a header. */
export async function mixSound(
  voices: Voice[],
  start: number,
  duration: number,
  target: string,
): Promise<void> {
  const samples = Math.round(duration * SOUND_RATE);
  const chains = voices.map((voice, index) => voiceChain(voice, index, start, duration));
  const inputs = voices.map((_, index) => `[v${index}]`).join('');
  const mix = [
    `${inputs}amix=inputs=${voices.length}:normalize=0:duration=longest:dropout_transition=0`,
    // Only what would be cut off at full scale is held down.
    'alimiter=limit=1:level=disabled:attack=1:release=50',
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
  await keepOutput(args, target);
}

/** The part of a sound that the film holds, in seconds of the film. */
function heardSpan({ span }: Media, start: number, duration: number): { from: number; to: number } {
  return {
    from: Math.max(span.start, start),
    to: Math.min(span.end ?? Number.POSITIVE_INFINITY, start + duration),
  };
}

export function isHeard(media: Media, start: number, duration: number): boolean {
  const { from, to } = heardSpan(media, start, duration);
  return to > from && media.volume > 0 && !(media.kind === 'video' && media.muted);
}

function voiceChain({ media, facts }: Voice, index: number, start: number, duration: number): string {
  const { from, to } = heardSpan(media, start, duration);
  const sourceFrom = media.sourceStart + from - media.span.start;
  return [
    // A recording's sound may begin later than its pictures, or pause: silence keeps its times.
    `[${index}:a:0]aresample=${SOUND_RATE}:async=1:first_pts=0`,
    // Left to itself, FFmpeg makes one channel quieter when it makes two of it.
    facts.audio?.channels === 1 ? 'pan=stereo|c0=c0|c1=c0' : 'aformat=channel_layouts=stereo',
    `atrim=start=${sourceFrom.toFixed(6)}:end=${(sourceFrom + to - from).toFixed(6)}`,
    'asetpts=PTS-STARTPTS',
    `volume=${media.volume}`,
    `adelay=delays=${Math.round((from - start) * SOUND_RATE)}S:all=1[v${index}]`,
  ].join(',');
}
