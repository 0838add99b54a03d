/*
 * Checks how broken JSON is located and shown, and how long or unstorable values are cut down.
 * Faults are covered both where the parser's message gives a position and where the place has to
 * be searched for.
 */
import { expect, test } from 'vitest';
import {
  buildNumberedSnippet,
  getJsonErrorPosition,
  offsetToLineColumn,
  parseJsonWithLocation,
  toJsonSafeValue,
  truncateToolResult,
  truncateToolResultForStorage,
} from '.';

test('a broken text is located', () => {
  expect(parseJsonWithLocation('{"a": [1]}')).toEqual({ ok: true, value: { a: [1] } });
  const named = parseJsonWithLocation('{\n  "a": 1\n  "b": 2\n}');
  // A comma is missing after 1, but the fault is reported at the next key: 11 characters in the
  // first two lines, breaks included, and two spaces make offset 13.
  expect(named).toMatchObject({ ok: false, location: { line: 3, column: 3, byteOffset: 13 } });
  expect(getJsonErrorPosition(new Error('at position 4'))).toBeUndefined();
});

test.each([
  ['the end of a list', ']}]}'],
  ['a word', 'word]}]}'],
  ['the end of the text', ''],
])('the parser names no place where it meets %s, though others look the same', (_, rest) => {
  const node = '{"label": [\n        "Tea"\n      ]},\n';
  // Forty sound copies come before the broken one, so looking up the quoted words would hit the
  // wrong place; the fault must be where this text ends.
  const sound = `{"nodes": [${node.repeat(40)}{"label": [\n        "Tea",\n      `;
  expect(parseJsonWithLocation(sound + rest)).toMatchObject({
    ok: false,
    location: offsetToLineColumn(sound, sound.length),
  });
});

test('lines and columns', () => {
  expect(offsetToLineColumn('ab\ncd', 99)).toEqual({ byteOffset: 5, line: 2, column: 3 });
  expect(buildNumberedSnippet('a\nb\nc\nd', 2, 1)).toMatchObject({
    numberedSnippet: '1: a\n2: b\n3: c',
    endLine: 3,
  });
  const minified = `{${'x'.repeat(5000)}!${'y'.repeat(5000)}}`;
  // The mark is at column 5002, so the cut runs from 4502 to 5502: 1000 characters and an ellipsis
  // at both ends make 1002.
  const { snippet } = buildNumberedSnippet(minified, 1, 1, 5002);
  expect([snippet.length, snippet.includes('x!y')]).toEqual([1002, true]);
});

test('long results are cut, pictures never stored', () => {
  expect(truncateToolResult('x'.repeat(40_000))).toMatch(/^x{32768}\n\n… \(truncated, 40,000 chars total\)$/);
  const result = JSON.stringify({ imageB64: 'x'.repeat(40_000), path: 'a.png' });
  expect(truncateToolResultForStorage(result)).toBe('{"path":"a.png"}');
  expect(truncateToolResultForStorage('no "imageB64" here')).toBe('no "imageB64" here');
});

test('a safe copy leaves out what JSON cannot say', () => {
  const deep = (levels: number): unknown => (levels === 0 ? 'end' : { in: deep(levels - 1) });
  // The 1 moves from index 1 to 0, as list items that cannot be kept are removed, not replaced by
  // null.
  expect(toJsonSafeValue({ a: [undefined, 1, () => 1], b: 1n, c: null })).toEqual({ a: [1], c: null });
  expect(JSON.stringify(toJsonSafeValue(deep(10)))).toContain('end');
  expect(JSON.stringify(toJsonSafeValue(deep(11)))).not.toContain('end');
});
