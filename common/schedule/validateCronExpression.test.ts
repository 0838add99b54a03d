/*
 * Checks which schedules are accepted, which problem a refused one gets, and that the next run
 * follows local time.
 */
import { expect, test } from 'vitest';
import { nextCronRunAt, validateCronExpression } from './validateCronExpression';

// 30 February is well formed but no year has it, so it is told apart from text that cannot be
// read.
test.each<[string, string | undefined]>([
  [' 0 8 * * * ', undefined],
  ['30 7 * * MON-FRI', undefined],
  ['  ', 'missing'],
  ['every morning', 'unreadable'],
  ['* * * * * *', 'unreadable'], // each second
  ['0 0 30 2 *', 'neverFires'],
])('the schedule "%s"', (expression, problem) => {
  const check = validateCronExpression(expression);
  expect(check.valid ? undefined : check.problem).toBe(problem);
});

test('the next time is one by the clock of this machine', () => {
  const next = new Date(nextCronRunAt('30 7 * * 1')!);
  expect([next.getDay(), next.getHours(), next.getMinutes(), next > new Date()]).toEqual([1, 7, 30, true]);
});
