import { calendarDaysSince, formatClockTime, relativeDay } from '../times';

/** Documents tell their time in the same words whatever the window's language is. */
const LOCALE = 'zh-CN';

/** When a document was last changed: "今天 09:05", "昨天 09:05", "周三 09:05", "03/05 09:05"; "" for no time. */
export function formatDocumentTime(time: number | string | Date, now = new Date()): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return '';
  const days = calendarDaysSince(date, now);
  const day = () => {
    if (days === 0 || days === 1) return relativeDay(LOCALE, days);
    if (days > 1 && days < 7) return date.toLocaleDateString(LOCALE, { weekday: 'short' });
    return date.toLocaleDateString(LOCALE, { month: '2-digit', day: '2-digit' });
  };
  return `${day()} ${formatClockTime(date.getTime())}`;
}

/** A document's path with the time of its last change under it. */
export function lastModifiedTooltip(text: string, time?: number | string | Date): string {
  const formatted = time === undefined ? '' : formatDocumentTime(time);
  return formatted ? `${text}\n最后修改：${formatted}` : text;
}
