/** What the simple controls of a schedule show. */
export interface CronScheduleState {
  frequency: 'daily' | 'weekly';
  hour: number;
  minute: number;
  /** 0 is Sunday. */
  weekday: number;
  /**
   * Starts out equal to isCustom, but a change of the simple controls leaves it alone, so the
   * advanced part does not fold up during editing.
   */
  advancedOpen: boolean;
  /** The schedule is one that the simple controls cannot say, or was typed by hand. */
  isCustom: boolean;
}

type ParsedSchedule =
  | { kind: 'daily'; hour: number; minute: number }
  | { kind: 'weekly'; hour: number; minute: number; weekday: number }
  | { kind: 'custom' };

/** Monday. */
const DEFAULT_CRON_WEEKDAY = 1;

/**
 * Drops the fraction, then bounds the value from 0 to the given maximum: with 59, 75.9 becomes 59
 * and -3 becomes 0.
 */
const clampTo = (most: number) => (value: number) => Math.min(most, Math.max(0, Math.trunc(value)));
const clampCronHour = clampTo(23);
const clampCronMinute = clampTo(59);
const clampCronWeekday = clampTo(6);

export function buildDailyCron(hour: number, minute: number): string {
  return `${clampCronMinute(minute)} ${clampCronHour(hour)} * * *`;
}

export function buildWeeklyCron(hour: number, minute: number, weekday: number): string {
  return `${clampCronMinute(minute)} ${clampCronHour(hour)} * * ${clampCronWeekday(weekday)}`;
}

/**
 * Accepts only plain numbers with single spaces between the parts; outer spaces are ignored.
 * Ranges, lists, steps and a fixed day or month give custom, even where the expression is valid
 * cron.
 */
export function parseCronSchedule(expression: string): ParsedSchedule {
  const parts = /^(\d{1,2}) (\d{1,2}) \* \* (\*|[0-7])$/.exec(expression.trim());
  if (!parts) return { kind: 'custom' };
  const [minute, hour] = [Number(parts[1]), Number(parts[2])];
  // The pattern lets through any two digits, such as hour 24, so the ranges are checked here.
  if (hour > 23 || minute > 59) return { kind: 'custom' };
  if (parts[3] === '*') return { kind: 'daily', hour, minute };
  // Sunday has two numbers.
  return { kind: 'weekly', hour, minute, weekday: Number(parts[3]) % 7 };
}

export function cronScheduleStateFromExpression(expression: string): CronScheduleState {
  const { kind, ...parsed } = parseCronSchedule(expression);
  const isCustom = kind === 'custom';
  // The order matters: the defaults come first and parsed values replace them. A custom expression
  // brings none, so the controls show daily at 8:00.
  return {
    hour: 8,
    minute: 0,
    weekday: DEFAULT_CRON_WEEKDAY,
    ...parsed,
    frequency: kind === 'weekly' ? 'weekly' : 'daily',
    advancedOpen: isCustom,
    isCustom,
  };
}

/** A change of the simple controls takes the place of whatever the schedule was. */
export function applyCronScheduleChange(
  state: CronScheduleState,
  change: Partial<Pick<CronScheduleState, 'frequency' | 'hour' | 'minute' | 'weekday'>>,
): { state: CronScheduleState; cron: string } {
  // The weekday stays in the state while the frequency is daily, so going back to weekly restores
  // it.
  const next = { ...state, ...change, isCustom: false };
  const { frequency, hour, minute, weekday } = next;
  const cron = frequency === 'daily' ? buildDailyCron(hour, minute) : buildWeeklyCron(hour, minute, weekday);
  return { state: next, cron };
}
