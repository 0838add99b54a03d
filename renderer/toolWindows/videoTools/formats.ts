import { formatMinutesSeconds } from '../../../common/text';

/** "1:05", below a minute "12s", and "--" while nobody knows. */
export function formatClipDuration(seconds: number): string {
  if (!Number.isFinite(seconds) || seconds <= 0) return '--';
  return seconds < 60 ? `${Math.floor(seconds)}s` : formatMinutesSeconds(seconds);
}

/** Local month, day, hour and minute: "03-07 09:05". */
export function formatTaskTime(milliseconds: number): string {
  const time = new Date(milliseconds);
  const two = (value: number) => String(value).padStart(2, '0');
  return `${two(time.getMonth() + 1)}-${two(time.getDate())} ${two(time.getHours())}:${two(time.getMinutes())}`;
}
