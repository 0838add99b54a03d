/*
 * Checks what the brief helpers accept, refuse and return. Timelines are written as short tuples
 * that one helper turns into whole briefs, so a refused case differs from a valid one in its times
 * and shares alone.
 */
import { expect, test } from 'vitest';
import {
  collectForbiddenTerms,
  formatBeatId,
  parseVudeziBrief,
  parseVudeziBriefText,
  type VudeziBrief,
  vudeziBriefAspectRatio,
} from '.';
import { makeBrief } from './fixtures';

type Beat = [startSec: number, endSec: number, durationRatio: number];
/**
 * Beats are numbered from 1, and these numbers appear in the expected messages.
 */
const briefOf = (beats: Beat[], durationSec = 30): VudeziBrief =>
  makeBrief({
    source: { fileName: 'a.mp4', durationSec, aspectRatio: '9:16', resolution: '1080x1920' },
    beats: beats.map(([startSec, endSec, durationRatio], at) => ({
      index: at + 1,
      startSec,
      endSec,
      durationRatio,
      narrativeRole: 'hook',
      shotHints: [],
    })),
  });
const thirds: Beat[] = [
  [0, 10, 0.333],
  [10, 20, 0.333],
  [20, 30, 0.334],
];

test('a brief keeps only the fields it knows, also out of a fenced answer', () => {
  const brief = briefOf(thirds);
  expect(parseVudeziBrief({ ...brief, extra: 1 })).toStrictEqual(brief);
  expect(parseVudeziBriefText(`\n\`\`\`JSON\n${JSON.stringify(brief)}\n\`\`\` `)).toStrictEqual(brief);
  // A fence must open the answer here; readWrittenBrief is the one that copes with a sentence
  // before it.
  expect(() => parseVudeziBriefText(`Here: \`\`\`json\n${JSON.stringify(brief)}\n\`\`\``)).toThrow('JSON');
  expect(() => parseVudeziBrief({ ...brief, version: 1 })).toThrow();
  // An empty avoid list is the fault: the fixture's keep list is empty too and passes.
  expect(() => parseVudeziBrief({ ...brief, imitation: { keep: [], avoid: [] } })).toThrow();
});

// A row breaks one rule while its other numbers stay within bounds: 10.5 of 30 seconds is 0.35,
// near enough to 0.334, so only the late end is reported.
test.each<[string, Beat[], number?]>([
  ['beat 3: durationRatio 0.36 diverges from timeline (0.333)', [...thirds.slice(0, 2), [20, 30, 0.36]]],
  ['beat 3: endSec 30.5 exceeds source.durationSec 30', [...thirds.slice(0, 2), [20, 30.5, 0.334]]],
  ['beat 2: overlaps previous beat', [thirds[0]!, [9, 20, 0.366]]],
  ['beat 1: endSec must be > startSec', [[10, 10, 0.1]]],
  [
    'beats durationRatio sum 0.934 must be within [0.95, 1.05]',
    [
      [0, 14, 0.467],
      [15, 29, 0.467],
    ],
  ],
])('%s', (message, beats, duration) => {
  expect(() => parseVudeziBrief(briefOf(beats, duration))).toThrow(message);
});

test('sums and shares at the very edge pass', () => {
  // Shares fit the times, 10/20 and 9/20, and add up to exactly 0.95.
  parseVudeziBrief(
    briefOf(
      [
        [0, 10, 0.5],
        [10, 19, 0.45],
      ],
      20,
    ),
  );
  // Two of ten seconds are 0.2, so 0.22 is off by 0.02 and passes; 0.36 for a third, off by about
  // 0.027, does not.
  parseVudeziBrief(
    briefOf(
      [
        [0, 2, 0.22],
        [2, 10, 0.8],
      ],
      10,
    ),
  );
});

test('names, terms and frame', () => {
  expect([formatBeatId(7), formatBeatId(1234)]).toEqual(['beat-007', 'beat-1234']);
  const terms = { imitation: { keep: [], avoid: [' a ', 'b'] }, forbiddenTerms: ['b', '', 'c'] };
  // Entries are trimmed, blanks and repeats dropped, and those to avoid come first.
  expect(collectForbiddenTerms(terms)).toEqual(['a', 'b', 'c']);
  // Without any ratio the answer is portrait; an unusable one in the constraints gives way to that
  // of the source.
  expect(vudeziBriefAspectRatio({})).toBe('9:16');
  expect(
    vudeziBriefAspectRatio({ constraints: { aspectRatio: 'wide' }, source: { aspectRatio: '16:9' } }),
  ).toBe('16:9');
});
