// @vitest-environment happy-dom
import { beforeAll, expect, test } from 'vitest';
import type { InspirationEntry } from '../../../../common/feeds';
import { setUiLanguage } from '../../../language';
import { formatEntryAge, formatPreviewAge, gistOf, stripHtmlAndTruncate } from './entryTexts';

// The expected ages and the date 2/26/2026 are English, so the language must be set before the
// tests run.
beforeAll(() => setUiLanguage('en'));

/**
 * Passed to the functions as the present, so the results do not depend on the clock.
 */
const NOW = Date.parse('2026-03-05T12:00:00Z');
const HOUR = 3_600_000;
/**
 * Negative hours give a time in the future, which the case of -2 uses.
 */
const before = (hours: number) => new Date(NOW - hours * HOUR).toISOString();

test.each([
  [0.5, 'just now', 'just now'],
  [-2, 'just now', 'just now'],
  [23.99, '23h ago', '23h'],
  [24, '1d ago', '1d'],
  [7 * 24, '2/26/2026', '2/26/2026'],
])('an article of %s hours ago', (hours, card, row) => {
  // Ages are rounded down, so 23.99 hours are still 23, and from seven days on both forms show the
  // date.
  expect([formatEntryAge(before(hours), 'card', NOW), formatEntryAge(before(hours), 'row', NOW)]).toEqual([
    card,
    row,
  ]);
});

test.each([
  ['Thu, 05 Mar 2026 11:58:30 GMT', '1m'],
  [before(45 * 24), '1mo'],
  ['some day', 'some day'],
  ['', ''],
])('the date "%s" of a feed', (date, age) => expect(formatPreviewAge(date, NOW)).toBe(age));

test.each([
  ['<p>Tide &amp; fog</p><p>Light</p>', 'Tide & fog Light', undefined],
  ['拍了<b>灯塔</b>三年', '拍了灯塔三年', undefined],
  ['<style>p{}</style>A<img src="../a.png">', 'A', 'https://example.com/a.png'],
  [
    '<img src="https://count.example.com" width="1" height="1"><img src="//cdn.example.com/b">',
    '',
    'https://cdn.example.com/b',
  ],
  ['<img src="http://example.com/c">', '', 'https://example.com/c'],
  ['<img src="javascript:alert()">', '', undefined],
])('the gist of %s', (content, summary, picture) => {
  // Just the two fields that matter here are given. The url is the base for relative pictures:
  // "../a.png" seen from /posts/1 becomes /a.png.
  const entry = { content, url: 'https://example.com/posts/1' } as InspirationEntry;
  expect(gistOf(entry)).toEqual({ summary, picture });
});

test('a text is cut only where it is too long', () => {
  // The limit counts after tags and outer spaces are gone, so exactly 100 letters stay whole.
  expect(stripHtmlAndTruncate(` <b>${'x'.repeat(100)}</b>`, 100)).toBe('x'.repeat(100));
  // The dots come on top of the limit: 101 letters become 100 and three dots.
  expect(stripHtmlAndTruncate('x'.repeat(101), 100)).toBe(`${'x'.repeat(100)}...`);
});
