/*
 * Checks the wording in both languages, and that text which is no schedule comes back unchanged
 * instead of throwing.
 */
import { expect, test } from 'vitest';
import { describeCron } from './describeCron';

test.each([
  ['0 21 * * *', 'zh', '在21:00'],
  [' 30 7 * * 1-5 ', 'en', 'At 07:30, Monday through Friday'],
  ['every morning', 'en', 'every morning'],
  [' ', 'en', ''],
])('the schedule "%s" in words (%s)', (expression, language, words) => {
  expect(describeCron(expression, language)).toBe(words);
});
