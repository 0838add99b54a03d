/*
 * Pins how articles are judged: keywords come first and count for any feed, pictographs only for
 * Telegram ones. It also covers the merging of keywords and the time that hostile markup may take.
 */
import { expect, test } from 'vitest';
import { classifyAd, classifyAdWithSettings, mergeAdKeywords } from './classifyAd';
import type { InspirationEntry } from './InspirationEntry';

/**
 * The cast lets an entry carry just the fields that the classifier reads.
 */
const entry = (title: string, content = '', feed_url = 'https://example.com/feed') =>
  ({ title, content, feed: { feed_url, site_url: '' } }) as InspirationEntry;
const telegram = 'https://rsshub.example.com/telegram/channel/films';
/**
 * One grapheme but two code points; the selector between hearts breaks a run, so repeated hearts
 * never count as a flood.
 */
const heart = '❤\u{FE0F}';

test.each<[string, InspirationEntry, string | undefined]>([
  ['a keyword in the title', entry('A Sponsored talk'), 'sponsored'],
  ['a keyword in the words of the article', entry('A', '<p>限时<b>优惠券</b></p>'), '优惠券'],
  ['a keyword in the markup alone', entry('A', '<p class="sponsored">B</p>'), undefined],
  ['the user’s own keyword', entry('A promo'), 'Promo'],
  ['many pictographs elsewhere', entry('😀'.repeat(20)), undefined],
  ['many pictographs in Telegram', entry('😀 '.repeat(6), '', telegram), 'emoji-flood'],
  ['a keyword before pictographs', entry(`广告${'😀'.repeat(6)}`, '', telegram), '广告'],
  ['a short text, never dense', entry(heart.repeat(6), '', telegram), undefined],
  ['a dense text', entry(heart.repeat(7), '', telegram), 'emoji-density'],
  ['a text not dense enough', entry('😀a😀b😀cdef', '', telegram), undefined],
])('%s', (_, given, found) => {
  const { isAd, reason, matchedKeyword } = classifyAdWithSettings(given, { customKeywords: ['Promo'] });
  expect([isAd, matchedKeyword ?? reason]).toEqual([found !== undefined, found]);
});

test('each keyword stands once, as it was first written', () => {
  // Skips the 17 built-in keywords, so a new one there changes this number.
  expect(mergeAdKeywords([' 广告 ', 'SPONSORED', 'Promo', 'promo', ' ']).slice(17)).toEqual(['Promo']);
});

test('an article made to be slow is judged at once', () => {
  // Only its own work counts: the machine may be busy with something else.
  const start = process.cpuUsage();
  classifyAd(entry('A', `<p>${'<'.repeat(400_000)}`), mergeAdKeywords([]));
  // CPU time comes in microseconds, so the limit is 500 milliseconds.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(500);
});
