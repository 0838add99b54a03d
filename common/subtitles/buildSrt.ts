/*
 * Turns timed subtitle lines into SRT text and formats single moments for display. Both formats
 * round through the same helper, so they agree to the millisecond.
 */
import type { SubtitleLine } from './groupAsrWords';

/** The text of an SRT file. */
export function buildSrt(lines: readonly SubtitleLine[]): string {
  return lines
    .map(({ start, end, text }, index) => {
      // The closing line break and the one from `join` make the blank line between subtitles.
      return `${index + 1}\n${formatSrtTimestamp(start)} --> ${formatSrtTimestamp(end)}\n${text}\n`;
    })
    .join('\n');
}

/** "01:01:01,500" */
export function formatSrtTimestamp(seconds: number): string {
  // Rounding before splitting carries over: 59.9996 becomes "00:01:00,000".
  const total = toMilliseconds(seconds);
  const [hours, minutes, rest] = [total / 3_600_000, (total / 60_000) % 60, (total / 1000) % 60].map(
    twoDigits,
  );
  return `${hours}:${minutes}:${rest},${String(total % 1000).padStart(3, '0')}`;
}

/** "61:01.500", as lists of subtitles show it: the same moment as in the file. */
export function formatCueTime(seconds: number): string {
  const total = toMilliseconds(seconds);
  // Minutes are not wrapped at 60, as no hours are shown.
  const [minutes, rest] = [total / 60_000, (total / 1000) % 60].map(twoDigits);
  return `${minutes}:${rest}.${String(total % 1000).padStart(3, '0')}`;
}

const toMilliseconds = (seconds: number) => Math.round(Math.max(0, seconds) * 1000);
const twoDigits = (part: number) => String(Math.floor(part)).padStart(2, '0');
