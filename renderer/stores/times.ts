/*
 * Turns times into the short texts the interface shows, and orders entries by their last change.
 * Clock times and dates are read in the local time zone. Project cards count calendar days first,
 * then choose between a relative text and a date.
 */
import { translate, type UiLanguage } from '../../common/text';

const DAY_MS = 86_400_000;

/** Entries by their last change. */
export function sortNewestFirst<Entry extends { updatedAt: string }>(entries: readonly Entry[]): Entry[] {
  // Sorts a copy. The strings are compared as text, which matches the order of time only while
  // they share one sortable format, such as ISO in UTC.
  return [...entries].sort((a, b) => (a.updatedAt < b.updatedAt ? 1 : -1));
}

/** Whole calendar days from `time` to `now`; negative for a day to come. */
export function calendarDaysSince(time: Date, now: Date): number {
  const midnight = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
  // Local midnights can lie 23 or 25 hours apart when the clocks change: 23 / 24 is about 0.96,
  // which rounds to 1 where flooring would give 0.
  return Math.round((midnight(now) - midnight(time)) / DAY_MS);
}

/** "14:05" */
export function formatClockTime(time: number | string): string {
  const date = new Date(time);
  return [date.getHours(), date.getMinutes()].map(twoDigits).join(':');
}

/** "2026-03-05" */
export function formatDateYmd(time: number): string {
  const date = new Date(time);
  return [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-');
}

/** "2026-03-05 14:05", or a dash where there is no time. */
export function formatDateTimeMinutes(time: number | null | undefined): string {
  return time == null ? '—' : `${formatDateYmd(time)} ${formatClockTime(time)}`;
}

/** "1h02m05s", "5m09s" or "9s" */
export function formatElapsed(ms: number, language: UiLanguage): string {
  // Part seconds are dropped and negative spans count as 0. 3,725,000 ms is 3725 s: 1 hour, 125 s
  // left for 2 minutes, and 5 seconds, so "1h02m05s".
  const whole = Math.max(0, Math.floor(ms / 1000));
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor((whole % 3600) / 60);
  const seconds = whole % 60;
  const text = (unit: string, values: Record<string, number | string>) =>
    translate(language, `common.elapsed.${unit}`, values);
  if (hours > 0) {
    return text('hours', { hours, minutes: twoDigits(minutes), seconds: twoDigits(seconds) });
  }
  return minutes > 0
    ? text('minutes', { minutes, seconds: twoDigits(seconds) })
    : text('seconds', { seconds });
}

/** The day of a project card: "today", "3 days ago", "Mar 5", "Mar 5, 2025". */
export function formatProjectDate(
  value: string | number | undefined,
  language: string,
  now = new Date(),
): string {
  // A missing value becomes an invalid date and ends as empty text.
  const date = new Date(value ?? Number.NaN);
  if (Number.isNaN(date.getTime())) return '';
  const locale = localeOf(language);
  const days = calendarDaysSince(date, now);
  // Day 6 is still relative; day 7 and days to come get a date.
  if (days >= 0 && days < 7) return relativeDay(locale, days);
  const year = date.getFullYear() === now.getFullYear() ? undefined : 'numeric';
  return date.toLocaleDateString(locale, { month: 'short', day: 'numeric', year });
}

export function localeOf(language: string): string {
  return language === 'zh' ? 'zh-CN' : 'en-US';
}

/** "today", "3 days ago" */
export function relativeDay(locale: string, daysAgo: number): string {
  // Negative values mean the past, and `auto` allows "today" in place of "0 days ago".
  return new Intl.RelativeTimeFormat(locale, { numeric: 'auto' }).format(-daysAgo, 'day');
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0');
}
