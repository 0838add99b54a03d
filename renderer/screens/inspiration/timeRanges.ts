export const DEFAULT_TIME_RANGE = 'today';

export const TIME_RANGE_OPTIONS = [
  { value: 'all', labelKey: 'inspiration.filter.all' },
  { value: 'today', labelKey: 'inspiration.filter.today' },
  { value: 'week', labelKey: 'inspiration.filter.thisWeek' },
  { value: 'month', labelKey: 'inspiration.filter.thisMonth' },
  { value: '30days', labelKey: 'inspiration.filter.last30Days' },
] as const;
export type TimeRange = (typeof TIME_RANGE_OPTIONS)[number]['value'];

const DAY_MS = 86_400_000;

/** Since when, in whole seconds by the clock of this machine; without a bound for all of them. Weeks begin on Monday. */
export function timeRangeToQuery(range: TimeRange, now = new Date()): number | undefined {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  const starts: Record<TimeRange, number | undefined> = {
    all: undefined,
    today: new Date(year, month, day).getTime(),
    week: new Date(year, month, day - ((now.getDay() + 6) % 7)).getTime(),
    month: new Date(year, month, 1).getTime(),
    '30days': now.getTime() - 30 * DAY_MS,
  };
  const start = starts[range];
  return start === undefined ? undefined : Math.floor(start / 1000);
}
