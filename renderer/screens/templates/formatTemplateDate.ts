import { localeOf } from '../../stores';

/** "2026/12/28 21:40", in the order of the language; nothing for what is no date. */
export function formatTemplateDate(isoTime: string, language: string): string {
  const time = new Date(isoTime);
  if (Number.isNaN(time.getTime())) return '';
  return time.toLocaleString(localeOf(language), {
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  });
}
