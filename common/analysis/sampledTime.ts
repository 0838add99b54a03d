/**
 * The moment shown by a picture that ffmpeg's "fps" filter drew, in seconds of the film. Pictures are counted
 * from 0 in a stretch that begins at `start`, `rate` of them a second: the filter takes the one nearest to the
 * middle of each interval, not the one at its beginning.
 */
export function sampledTime(index: number, { start, rate }: { start: number; rate: number }): number {
  return start + (index + 0.5) / rate;
}
