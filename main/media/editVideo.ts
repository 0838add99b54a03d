import { MIN_SEGMENT_SEC } from '../../common/generation';
import { WITHOUT_GAPS } from './convertSound';
import { encodersFor, isSound, videoFilter } from './encodersFor';
import { frameRateOf, hasSparsePictures, isFilm, type MediaFacts, pictureOf, probeMedia } from './probeMedia';
import { writeWithFfmpeg } from './runFfmpeg';
import { stillColours } from './stillColours';

/** Encoders end on a whole frame, so a cut may come out a little longer than asked. */
const TRIM_DURATION_TOLERANCE_SEC = 0.15;

export function isTrimDurationWithinLimit(duration: number, limit: number): boolean {
  return duration >= MIN_SEGMENT_SEC && duration <= limit + TRIM_DURATION_TOLERANCE_SEC;
}

/** Fits a picture into a frame, in its own proportions, with black around it. */
export function letterbox(width: number, height: number): string {
  const [w, h] = [width, height].map((side) => Math.ceil(side / 2) * 2);
  return `scale=${w}:${h}:force_original_aspect_ratio=decrease,pad=${w}:${h}:(ow-iw)/2:(oh-ih)/2,format=yuv420p`;
}

export function resizeVideo(input: string, output: string, width: number, height: number): Promise<string> {
  return writeWithFfmpeg(['-i', input, '-vf', letterbox(width, height), '-c:a', 'copy'], output);
}

/** Cuts a stretch out, exact to the frame, which means encoding it anew. */
export async function trimVideoAccurate(
  input: string,
  output: string,
  start: number,
  duration: number,
): Promise<void> {
  const args = await cutExactly(await probeMedia(input), input, output, { start, duration, preset: 'fast' });
  // Only for an ffmpeg that hangs: a minute from a phone takes a small machine many minutes.
  await writeWithFfmpeg(['-abort_on', 'empty_output', ...args], output, { timeoutMs: 1_200_000 });
}

/** The arguments that encode a stretch of a film, given in seconds. Without a duration it goes on to the end. */
export async function cutExactly(
  facts: MediaFacts,
  input: string,
  output: string,
  { start, duration, preset }: { start: number; duration?: number; preset?: string },
): Promise<string[]> {
  const source = ['-ss', String(start), '-i', input];
  const length = duration === undefined ? [] : ['-t', String(duration)];
  const encoding = encodersFor(output, { preset });
  // A sound of its own begins where the stretch does, not with the first that is heard.
  if (isSound(output)) return [...source, ...length, ...WITHOUT_GAPS, ...encoding];
  if (!isFilm(facts) || !(await hasSparsePictures(input, facts, start))) {
    return [...source, ...length, ...videoFilter(output), ...encoding];
  }
  // The picture that stands at the start was stored before it: it is read from there, the sound from the start itself.
  const rate = Math.max(30, Math.ceil(frameRateOf(pictureOf(facts))));
  const tracks = ['-map', '0:v:0', '-map', '1:a?', ...videoFilter(output, `fps=${rate}:start_time=0`)];
  return ['-noaccurate_seek', ...source, ...source, ...tracks, ...length, ...encoding];
}

/**
 * With `-noaccurate_seek` before the input: the first picture is then the one that is shown at that time, which a film
 * stores before it. Left to itself, FFmpeg takes the next one.
 */
export const SHOWN_AT_START = 'fps=1000:start_time=0';

/** The ways to turn a picture upright, by what `getVideoRotation` answers. */
const UPRIGHT: Record<number, string> = {
  90: 'transpose=1',
  180: 'transpose=1,transpose=1',
  270: 'transpose=2',
};

/**
 * The picture shown at a time (seconds), in the format of the output's ending, and no wider than `maxWidth`. After the
 * end of the film it fails.
 */
export async function extractFrame(
  video: string,
  time: number,
  output: string,
  rotation = 0,
  maxWidth?: number,
): Promise<string> {
  const filter = videoFilter(
    output,
    SHOWN_AT_START,
    ...(UPRIGHT[rotation] ? [UPRIGHT[rotation]] : []),
    ...(maxWidth ? [`scale='min(${maxWidth},iw)':-1`] : []),
    ...(await stillColours(video, output)),
  );
  const picture = ['-frames:v', '1', '-update', '1', '-q:v', '1', ...filter];
  const source = ['-noautorotate', '-noaccurate_seek', '-ss', String(time), '-i', video];
  const args = ['-abort_on', 'empty_output', ...source, ...picture];
  // Only for an ffmpeg that hangs. A film without an index is read from its start.
  return writeWithFfmpeg(args, output, { timeoutMs: 100_000 + Math.ceil(time * 2000) });
}
