/*
 * Checks the round trip between a cron expression and the simple controls: each expression is read
 * into a state, then its minute is set to 45 and the new expression compared.
 */
import { expect, test } from 'vitest';
import { applyCronScheduleChange, cronScheduleStateFromExpression } from './cronSchedule';

// Each row holds the expression, the part of the state that matters, and the expression after the
// change. The custom rows all end at hour 8 because that is the default, not because it was read:
// "0 24 * * *" shows this.
test.each([
  ['0 8 * * *', { frequency: 'daily', hour: 8, minute: 0, isCustom: false }, '45 8 * * *'],
  ['08 09 * * *', { frequency: 'daily', hour: 9, minute: 8 }, '45 9 * * *'],
  ['30 7 * * 7', { frequency: 'weekly', hour: 7, weekday: 0 }, '45 7 * * 0'],
  // What the simple controls cannot say.
  ['0 8 * * 1-5', { frequency: 'daily', hour: 8, isCustom: true, advancedOpen: true }, '45 8 * * *'],
  ['0  8 * * *', { isCustom: true }, '45 8 * * *'],
  ['0 24 * * *', { isCustom: true }, '45 8 * * *'],
  ['0 8 * * 8', { isCustom: true }, '45 8 * * *'],
])('%s, and its minute changed', (expression, state, changed) => {
  const shown = cronScheduleStateFromExpression(expression);
  expect(shown).toMatchObject(state);
  // The advanced part must stay as it was, even though the schedule stops being custom.
  expect(applyCronScheduleChange(shown, { minute: 45 })).toMatchObject({
    cron: changed,
    state: { isCustom: false, advancedOpen: shown.advancedOpen },
  });
});
