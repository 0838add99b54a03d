import type { AccountUsage } from '../../../common/account';

type UsageDay = AccountUsage['dailyTrend'][number];

/** 1234567 as "1.2M", 12345 as "12K"; small numbers as they are. */
export function formatCompactCount(count: number): string {
  const size = Math.abs(count);
  const sign = count < 0 ? '-' : '';
  if (size >= 1_000_000) return `${sign}${roundHalfUp(size / 1_000_000, 1)}M`;
  return size >= 1000 ? `${sign}${roundHalfUp(size / 1000, 0)}K` : String(count);
}

export function formatAxisTokens(tokens: number): string {
  return tokens >= 1000 ? `${roundHalfUp(tokens / 1000, 0)}k` : String(tokens);
}

/** Thousands with one decimal: "12.3k". */
export function formatTotalTokens(tokens: number): string {
  return `${roundHalfUp(tokens / 1000, 1)}k`;
}

function roundHalfUp(value: number, decimals: number): string {
  const unit = 10 ** decimals;
  return (Math.round(value * unit) / unit).toFixed(decimals);
}

/** Whole percent; more than 100 when more than everything is used. */
export function usagePercent(used: number, total: number): number {
  return total <= 0 ? 0 : Math.round((used / total) * 100);
}

/** The weekday of "2024-05-01"; any other text stays as it is. */
export function weekdayLabel(text: string, language = 'zh'): string {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text) ?? [];
  if (!year) return text;
  const date = new Date(Number(year), Number(month) - 1, Number(day));
  if (date.getMonth() !== Number(month) - 1) return text;
  return date.toLocaleDateString(language, { weekday: language === 'zh' ? 'narrow' : 'short' });
}

/** The last seven local days, the oldest first; a day that nobody counted has zeros. */
export function fillLastSevenDays(trend: readonly UsageDay[], today = new Date()): UsageDay[] {
  const known = new Map(trend.map((day) => [day.date, day]));
  return Array.from({ length: 7 }, (_, index) => {
    const day = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 6 + index);
    const date = [day.getFullYear(), day.getMonth() + 1, day.getDate()]
      .map((part) => String(part).padStart(2, '0'))
      .join('-');
    return known.get(date) ?? { date, tokens: 0, requests: 0 };
  });
}
