import { Cron } from 'croner';
import { messageOf } from '../errors';

/** Without seconds: a task that runs each second would cost a call of a model each second. */
export const CRON_FIELDS = { mode: '5-part' } as const;

export type CronCheck =
  | { valid: true }
  | {
      valid: false;
      /** In English, the parser's own words included. */
      error: string;
      /** The same for those who have words of their own. */
      problem: 'missing' | 'unreadable' | 'neverFires';
    };

/** Whether a schedule of five fields (minute, hour, day of month, month, day of week) can be kept. */
export function validateCronExpression(expression: string): CronCheck {
  if (!expression.trim()) return { valid: false, error: 'Cron expression is required', problem: 'missing' };
  try {
    if (nextCronRunAt(expression) !== null) return { valid: true };
    return { valid: false, error: 'Cron expression never fires', problem: 'neverFires' };
  } catch (error) {
    return { valid: false, error: messageOf(error, 'Invalid cron expression'), problem: 'unreadable' };
  }
}

/** When a schedule fires next, by the clock of this machine; null when it never does. Throws when it makes no sense. */
export function nextCronRunAt(expression: string): number | null {
  return new Cron(expression.trim(), { ...CRON_FIELDS, paused: true }).nextRun()?.getTime() ?? null;
}
