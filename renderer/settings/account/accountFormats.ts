const MINUTE_MS = 60_000;

/** "2027年1月1日 09:05"; a text that is no time stays as it is. */
export function formatDateTime(text: string, language: string): string {
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return text;
  return date.toLocaleString(language, {
    year: 'numeric',
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
}

/** "in 12 minutes", "tomorrow"; nothing for a text that is no time. */
export function formatRelativeTime(text: string, language: string, now = Date.now()): string {
  const distance = new Date(text).getTime() - now;
  if (Number.isNaN(distance)) return '';
  const phrase = new Intl.RelativeTimeFormat(language, { numeric: 'auto' });
  const minutes = Math.round(distance / MINUTE_MS);
  if (Math.abs(minutes) < 60) return phrase.format(minutes, 'minute');
  const hours = Math.round(distance / (60 * MINUTE_MS));
  if (Math.abs(hours) < 24) return phrase.format(hours, 'hour');
  return phrase.format(Math.round(distance / (24 * 60 * MINUTE_MS)), 'day');
}

/** Enough of an address to know it by. */
export function maskGatewayUrl(url: string): string {
  return url.length > 14 ? `${url.slice(0, 10)}****${url.slice(-4)}` : url;
}

/** Whatever form the key has, no more than its end is shown. */
export function maskGatewayKey(key: string): string {
  return key && `sk-****${key.slice(-4)}`;
}
