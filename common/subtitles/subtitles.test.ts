import { expect, test } from 'vitest';
import { buildSrt, formatSrtTimestamp, groupAsrWords, joinAsrWordTexts, type SpokenWord } from '.';

/** One word after the other, half a second each. */
const speak = (...words: string[]): SpokenWord[] =>
  words.map((word, index) => ({ word, start: index / 2, end: index / 2 + 0.5 }));
const textsOf = (words: SpokenWord[]) => groupAsrWords(words).map(({ text }) => text);

test.each([
  [speak('Hello', 'world', '.'), 'Hello world.'],
  [speak('Yes', ',', 'and', '3', 'D'), 'Yes, and 3 D'],
  [speak('你', '好', '，', 'world', '界'), '你好，world界'],
  [speak('안', '녕', '하세요'), '안녕하세요'],
  [[...speak('네'), { word: '알', start: 1, end: 2, spaced: true as const }], '네 알'],
])('words are joined as their language is written', (words, text) => {
  expect(joinAsrWordTexts(words)).toBe(text);
});

test('a subtitle ends with its sentence, a pause, or its length', () => {
  expect(textsOf(speak('你', '好', '。', '再', '见'))).toEqual(['你好。', '再见']);
  const pause = (seconds: number) =>
    textsOf([
      { word: 'a', start: 0, end: 0.25 },
      { word: 'b', start: 0.25 + seconds, end: 2 },
    ]);
  expect(pause(0.84)).toEqual(['a b']);
  expect(pause(0.85)).toEqual(['a', 'b']);

  const quick = (text: string) =>
    [...text].map((word, index) => ({ word, start: index / 8, end: index / 8 }));
  const [clause, line] = ['字'.repeat(21), '字'.repeat(42)];
  expect(textsOf(quick(`${clause}，字`))).toEqual([`${clause}，`, '字']);
  expect(textsOf(quick(`${clause.slice(1)}，字`))).toHaveLength(1);
  expect(textsOf(quick(`${line}字`))).toEqual([line, '字']);
  expect(textsOf(speak(...'字'.repeat(21)))).toEqual(['字'.repeat(20), '字']);
});

test('subtitles as a file', () => {
  expect(buildSrt(groupAsrWords(speak('Yes', '.', 'No')))).toBe(
    '1\n00:00:00,000 --> 00:00:01,000\nYes.\n\n2\n00:00:01,000 --> 00:00:01,500\nNo\n',
  );
  expect([3661.5, -2, 1.9996].map(formatSrtTimestamp)).toEqual([
    '01:01:01,500',
    '00:00:00,000',
    '00:00:02,000',
  ]);
});
