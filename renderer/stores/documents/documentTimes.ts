import type { UiLanguage } from '../../../common/text';
import { t, uiLanguage } from '../../language';
import { calendarDaysSince, formatClockTime, localeOf, relativeDay } from '../times';

/** When a document was last changed: "今天 09:05", "昨天 09:05", "周三 09:05", "03/05 09:05"; "" for no time. */
export function formatDocumentTime(
  time: number | string | Date,
  now = new Date(),
  language: UiLanguage = uiLanguage(),
): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return '';
  const locale = localeOf(language);
  const days = calendarDaysSince(date, now);
  const day = () => {
    if (days === 0 || days === 1) return relativeDay(locale, days);
    if (days > 1 && days < 7) return date.toLocaleDateString(locale, { weekday: 'short' });
    return date.toLocaleDateString(locale, { month: '2-digit', day: '2-digit' });
  };
  return `${day()} ${formatClockTime(date.getTime())}`;
}

/** A document's path with the time of its last change under it. */
export function lastModifiedTooltip(text: string, time?: number | string | Date): string {
  const formatted = time === undefined ? '' : formatDocumentTime(time);
  return formatted ? `${text}\n${t('documents.lastModified', { time: formatted })}` : text;
}
