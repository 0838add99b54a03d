/*
 * Pins how timed words become subtitles: `groupAsrWords` cuts the word list into cues,
 * `joinAsrWordTexts` writes each language's spacing, and `buildSrt` and `buildSubtitleCues` turn
 * the result into a file or numbered records. The helpers below make words with regular times, so
 * that a case can single out one reason for a cut. The last table covers `moveCue`, which changes
 * the neighbours of a dragged cue as well.
 */
import { expect, test } from 'vitest';
import {
  buildSrt,
  buildSubtitleCues,
  formatCueTime,
  formatSrtTimestamp,
  groupAsrWords,
  joinAsrWordTexts,
  moveCue,
  type SpokenWord,
} from '.';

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
  // Korean pieces run together unless a word carries `spaced`: "안", "녕" and "하세요" become one word,
  // while the marked "알" gives "네 알".
  expect(joinAsrWordTexts(words)).toBe(text);
});

test('a subtitle ends with its sentence, a pause, or its length', () => {
  expect(textsOf(speak('你', '好', '。', '再', '见'))).toEqual(['你好。', '再见']);
  // The first word ends at 0.25, so `seconds` is the exact silence before the second: 0.84 keeps
  // them together, 0.85 parts them.
  const pause = (seconds: number) =>
    textsOf([
      { word: 'a', start: 0, end: 0.25 },
      { word: 'b', start: 0.25 + seconds, end: 2 },
    ]);
  expect(pause(0.84)).toEqual(['a b']);
  expect(pause(0.85)).toEqual(['a', 'b']);

  // Words an eighth of a second apart keep 43 characters within 5.25 seconds, so that only the
  // text's length can cut here, not a pause or the time.
  const quick = (text: string) =>
    [...text].map((word, index) => ({ word, start: index / 8, end: index / 8 }));
  const [clause, line] = ['字'.repeat(21), '字'.repeat(42)];
  // A comma ends a subtitle once the text with it has 22 characters; with 21, as in the next case,
  // it does not.
  expect(textsOf(quick(`${clause}，字`))).toEqual([`${clause}，`, '字']);
  expect(textsOf(quick(`${clause.slice(1)}，字`))).toHaveLength(1);
  expect(textsOf(quick(`${line}字`))).toEqual([line, '字']);
  // Half a second each, 20 words fill ten seconds and the next one begins a new subtitle, though
  // 21 characters would fit.
  expect(textsOf(speak(...'字'.repeat(21)))).toEqual(['字'.repeat(20), '字']);
});

test('subtitles as a file', () => {
  expect(buildSrt(groupAsrWords(speak('Yes', '.', 'No')))).toBe(
    '1\n00:00:00,000 --> 00:00:01,000\nYes.\n\n2\n00:00:01,000 --> 00:00:01,500\nNo\n',
  );
  // Times below zero become zero, and 1.9996 is rounded before it is split, so that it carries
  // into the seconds.
  expect([3661.5, -2, 1.9996].map(formatSrtTimestamp)).toEqual([
    '01:01:01,500',
    '00:00:00,000',
    '00:00:02,000',
  ]);
  expect([3661.5, 1.9996].map(formatCueTime)).toEqual(['61:01.500', '00:02.000']);
});

test('what was heard becomes numbered subtitles; without times it is one, and silence none', () => {
  const words = speak('Yes', '.', 'No');
  expect(buildSubtitleCues({ text: '', words })).toEqual([
    { id: '1', index: 1, start: 0, end: 1, text: 'Yes.' },
    { id: '2', index: 2, start: 1, end: 1.5, text: 'No' },
  ]);
  expect(buildSubtitleCues({ text: 'Yes. No', words: [] })).toMatchObject([{ end: 0, text: 'Yes. No' }]);
  expect(buildSubtitleCues({ text: ' ' })).toEqual([]);
});

// Three subtitles from 0 to 2, 3 to 5 and 5 to 8; the second one is dragged.
test.each([
  ['into a gap, which closes', [2.5, 5], [0, 2.5, 2.5, 5, 5, 8]],
  ['over both neighbours, which give way', [1, 6], [0, 1, 1, 6, 6, 8]],
  ['before the first one, which stays', [0, 4], [0, 2, 0, 4, 4, 8]],
  ['over the whole last one, which stays', [3, 9], [0, 2, 3, 9, 5, 8]],
  ['to nothing, behind a pause', [4, 4], [0, 2, 4, 4.001, 4.001, 8]],
])('a subtitle is dragged %s', (_, [start, end], times) => {
  const cues = [0, 3, 5].map((from, at) => ({
    id: `${at}`,
    index: at + 1,
    start: from,
    end: [2, 5, 8][at]!,
    text: '',
  }));
  const moved = moveCue(cues, '1', { start: start!, end: end! });
  // Flattened to start and end of each cue in turn. Dragged to 2.5, the second pulls the first
  // one's end from 2 to 2.5; dragged to 4, it leaves that pause open. A neighbour that would be
  // covered whole keeps its times, even if they overlap, and an empty span is stretched to 0.001.
  expect(moved.flatMap((cue) => [cue.start, cue.end])).toEqual(times);
});
