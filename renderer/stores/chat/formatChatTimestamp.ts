/*
 * Labels a chat message with its day and local time, using a relative word for today and yesterday
 * and a short date otherwise.
 */
import type { UiLanguage } from '../../../common/text';
import { calendarDaysSince, localeOf, relativeDay } from '../times';

/** "今天 8:05", "昨天 8:05", "3月5日 8:05"; a text that is no date stays as it is. */
export function formatChatTimestamp(text: string, language: UiLanguage, now = new Date()): string {
  const date = new Date(text);
  // Date also parses some bare numbers, so a text without "-" or "T" is returned unchanged.
  if (!/[-T]/.test(text) || Number.isNaN(date.getTime())) return text;
  const days = calendarDaysSince(date, now);
  const locale = localeOf(language);
  const isNear = days === 0 || days === 1;
  const day = isNear
    ? relativeDay(locale, days)
    : date.toLocaleDateString(locale, { month: 'short', day: 'numeric' });
  return `${day} ${date.getHours()}:${String(date.getMinutes()).padStart(2, '0')}`;
}
