import { calendarDaysSince } from '../times';

/** "今天 8:05", "昨天 8:05", "3月5日 8:05"; a text that is no date stays as it is. */
export function formatChatTimestamp(text: string, now = new Date()): string {
  const date = new Date(text);
  if (!/[-T]/.test(text) || Number.isNaN(date.getTime())) return text;
  const days = calendarDaysSince(date, now);
  const day = days === 0 ? '今天' : days === 1 ? '昨天' : `${date.getMonth() + 1}月${date.getDate()}日`;
  return `${day} ${date.getHours()}:${String(date.getMinutes()).padStart(2, '0')}`;
}
