/*
 * Pins the edge cases of the pure helpers behind the settings pages: number and date formats,
 * masks, password faults, keyword lists, proxy routes and extra headers.
 */
import { expect, test } from 'vitest';
import { formatDateTime, formatRelativeTime, maskGatewayKey, maskGatewayUrl } from './account/accountFormats';
import { findPasswordFault } from './account/findPasswordFault';
import {
  fillLastSevenDays,
  formatAxisTokens,
  formatCompactCount,
  usagePercent,
  weekdayLabel,
} from './account/usageFormats';
import { withKeyword } from './sections/adFilter';
import { createProxyRoute, readExtraHeaders } from './sections/proxyRoutes';

// The calls run while the table is built, so a helper that throws fails the whole file and not one
// case. Thousands are rounded without moving up a unit, so 999,999 reads 1000K. A total of zero
// gives 0 percent, and a day that does not exist, such as 30 February, comes back unchanged.
test.each([
  [formatCompactCount(1_234_567), '1.2M'],
  [formatCompactCount(-1_250_000), '-1.3M'],
  [formatCompactCount(999_999), '1000K'],
  [formatCompactCount(1500), '2K'],
  [formatCompactCount(999), '999'],
  [formatAxisTokens(12_345), '12k'],
  [usagePercent(955, 1000), 96],
  [usagePercent(5, 0), 0],
  [weekdayLabel('2024-05-01', 'zh'), '三'],
  [weekdayLabel('2024-02-30', 'zh'), '2024-02-30'],
  [maskGatewayUrl('https://a.test'), 'https://a.test'],
  [maskGatewayUrl('https://ab.test'), 'https://ab****test'],
  [maskGatewayKey('sk-d****0001'), 'sk-****0001'],
  [maskGatewayKey(''), ''],
  [formatDateTime('soon', 'en'), 'soon'],
])('%s is %s', (shown, expected) => {
  expect(shown).toBe(expected);
});

// Pins where the unit changes: 59 minutes stay minutes, 23 hours 40 minutes round up to a day, and
// 90 minutes ago counts as one hour, not two.
test.each([
  [59, 'in 59 minutes'],
  [23 * 60 + 40, 'tomorrow'],
  [-90, '1 hour ago'],
])('%d minutes from now reads "%s"', (minutes, text) => {
  const now = Date.parse('2026-05-01T12:00:00Z');
  expect(formatRelativeTime(new Date(now + minutes * 60_000).toISOString(), 'en', now)).toBe(text);
});

test('the week ends today, and days without a count have zeros', () => {
  const trend = [
    { date: '2026-03-01', tokens: 5, requests: 1 },
    { date: '2026-03-01', tokens: 7, requests: 1 },
    { date: '2026-2-28', tokens: 9, requests: 1 },
  ];
  // Months count from zero, so this is 2 March, half past midnight local time. East of Greenwich
  // it is still 1 March in UTC, so days must be counted locally.
  const days = fillLastSevenDays(trend, new Date(2026, 2, 2, 0, 30));
  expect(days.map(({ date }) => date.slice(5))).toEqual([
    '02-24',
    '02-25',
    '02-26',
    '02-27',
    '02-28',
    '03-01',
    '03-02',
  ]);
  // Of two entries for 1 March the later one counts, giving 7 and not 12. The date without a
  // padded month matches no day, so 28 February stays at 0.
  expect(days.map(({ tokens }) => tokens)).toEqual([0, 0, 0, 0, 0, 7, 0]);
});

// The order of the checks matters: 12345 and 1234 are both too short, yet the mismatch is
// reported. Six spaces pass, so the new password is not trimmed.
test.each([
  ['', '123456', '123456', 'account.emailPasswordRequired'],
  ['old', '12345', '1234', 'account.passwordMismatch'],
  ['old', '12345', '12345', 'account.passwordMinLength'],
  ['old', '      ', '      ', undefined],
])('a change from "%s" to "%s" and "%s": %s', (old, next, again, fault) => {
  expect(findPasswordFault({ old, new: next, again })).toBe(fault);
});

/**
 * A full list. An undefined result below means nothing was added: a duplicate in other case, blank
 * text, 51 characters, or a fifty-first keyword.
 */
const fifty = Array.from({ length: 50 }, (_, index) => `word ${index}`);
test.each([
  [['Promo'], ' sale ', ['Promo', 'sale']],
  [['Promo'], 'promo', undefined],
  [[], '   ', undefined],
  [[], 'x'.repeat(50), ['x'.repeat(50)]],
  [[], 'x'.repeat(51), undefined],
  [fifty, 'one more', undefined],
])('keywords %j with "%s"', (keywords, typed, expected) => {
  expect(withKeyword(keywords, typed)).toEqual(expected);
});

test('a new route takes the first usual endpoint that is free', () => {
  const routes = [createProxyRoute([])];
  // Five routes in all. The last two share the custom endpoint because the usual ones are used up
  // by then.
  for (let i = 0; i < 4; i++) routes.push(createProxyRoute(routes));
  const endpoints = routes.map(({ endpoint }) => endpoint);
  expect(endpoints.slice(2)).toEqual(['/video/generations', '/custom/endpoint', '/custom/endpoint']);
  // Leaving out the second route frees its endpoint, and the next new route gets it. toSpliced
  // copies, so routes itself stays whole.
  expect(createProxyRoute(routes.toSpliced(1, 1)).endpoint).toBe('/audio/speech');
});

// Empty text means no headers, whereas undefined marks text that is not an object of strings.
test.each([
  ['', {}],
  ['{"A": "1"}', { A: '1' }],
  ['{"A": 1}', undefined],
  ['["A"]', undefined],
  ['null', undefined],
])('headers %s', (text, headers) => {
  expect(readExtraHeaders(text)).toEqual(headers);
});
