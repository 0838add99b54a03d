/*
 * Pins where a mention starts and ends: from the last "@" before the caret up to the caret, with
 * no whitespace between.
 */
import { expect, test } from 'vitest';
import { findSpokenMention } from './spokenMention';

test.each([
  ['@', 1, { at: 0, query: '' }],
  ['[s1] hi\n@an', 11, { at: 8, query: 'an' }],
  ['@anna', 3, { at: 0, query: 'an' }],
  ['@', 0, undefined],
  ['@an na', 6, undefined],
  ['@an\n', 4, undefined],
])('the mention in %j with the caret at %i', (text, caret, mention) => {
  expect(findSpokenMention(text, caret)).toEqual(mention);
});
