/*
 * Feeds long, misleading answers to the search for a written call, to bound its time and check
 * what it finds.
 */
import { expect, test } from 'vitest';
import { findWrittenCall } from './writtenCall';

test.each([
  ['blank lines', `So:${'\n'.repeat(300_000)}x}`],
  ['open brackets', `${'{"a":\n'.repeat(40_000)}}`],
  ['calls', `${'<tool_call>{}</tool_call>'.repeat(20_000)}x\n{"name": "a"}`],
])('an answer that is a pile of %s holds nobody up', (_, text) => {
  const start = performance.now();
  findWrittenCall(text);
  expect(performance.now() - start).toBeLessThan(3000);
});

test('a call is found behind many lines that begin like one', () => {
  const text = `${'{"row": 1}\n'.repeat(1000)}{"name": "a", "arguments": {}}`;
  // Each earlier line fails to parse, since more objects follow it; `at` leaves out the line break
  // too.
  expect(findWrittenCall(text)).toEqual({ name: 'a', args: {}, at: text.lastIndexOf('\n') });
});
