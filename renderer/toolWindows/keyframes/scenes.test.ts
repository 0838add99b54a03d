/*
 * Checks the rules for scenes apart from the page: where a split falls and when it is refused,
 * which thumbnail stands for a keyframe, how times are written, and how failed frames are put
 * together by reason.
 */
import { expect, test } from 'vitest';
import { type TextValues, translate } from '../../../common/text';
import { explainUnwritten } from './explainUnwritten';
import { formatSceneTime, isSplittable, pictureOf, type Scene, splitSceneSegment } from './scenes';

/** Four seconds long, with a picture at each half. */
const scene = (start: number, changes: Partial<Scene> = {}): Scene => ({
  start,
  end: start + 4,
  recommendFrame: start + 2,
  frame: start + 2,
  isChosen: false,
  thumbnails: [0.5, 1.5, 2.5, 3.5].map((after) => ({
    time: start + after,
    thumbnailUrl: `${start + after}`,
  })),
  ...changes,
});

test('a scene is split at its keyframe, and the others keep what was chosen of them', () => {
  const scenes = [scene(0), scene(4, { frame: 5.5 }), scene(8, { frame: 11, isChosen: true })];
  // The cut is at 5.5, so the new keyframes are the middles 4.75 and 6.75. The thumbnail at
  // exactly 5.5 goes to the second part.
  const split = splitSceneSegment(scenes, 1)!;
  // `toBe` asks for the very same objects, not for equal copies.
  expect(split[0]).toBe(scenes[0]);
  expect(split[3]).toBe(scenes[2]);
  expect(
    split.slice(1, 3).map(({ thumbnails, ...part }) => [part, thumbnails.map(({ time }) => time)]),
  ).toEqual([
    [{ start: 4, end: 5.5, recommendFrame: 4.75, frame: 4.75, isChosen: true }, [4.5]],
    [{ start: 5.5, end: 8, recommendFrame: 6.75, frame: 6.75, isChosen: true }, [5.5, 6.5, 7.5]],
  ]);
});

test('no part becomes shorter than 0.3 s', () => {
  // The scene lasts 4 s. In floating point 4 - 3.7 falls just short of 0.3, so this also needs the
  // rounding margin.
  const at = (frame: number) => splitSceneSegment([scene(0, { frame })], 0)?.length;
  expect([0.29, 0.3, 3.7, 3.71].map(at)).toEqual([undefined, 2, 2, undefined]);
  expect([0.59, 0.6].map((end) => isSplittable(scene(0, { end })))).toEqual([false, true]);
});

test('the picture is the one nearest to the keyframe', () => {
  // 1 lies equally far from 0.5 and 1.5, and the earlier one wins.
  expect([0, 1, 1.1, 4].map((frame) => pictureOf(scene(0, { frame }))?.time)).toEqual([0.5, 0.5, 1.5, 3.5]);
});

test.each([
  [5.3, '0:05.3'],
  [59.96, '1:00.0'],
  [62, '1:02.0'],
])('%f s', (seconds, text) => expect(formatSceneTime(seconds)).toBe(text));

test('frames that were not written are told by their reason', () => {
  const t = (key: string, values: TextValues) => translate('zh', key, values);
  const lines = [
    'Segment 1: 磁盘已满',
    'Segment 2: 磁盘已满',
    'Segment 3: Empty output',
    'Segment 7: 磁盘已满',
  ];
  // Groups stand in the order in which their reasons first appear; 1 and 2 join into a run, 7
  // stays alone.
  expect(explainUnwritten(lines.join('\n'), t)).toEqual([
    '3 张没有写入：磁盘已满（片段 1–2, 7）',
    '1 张没有写入：Empty output（片段 3）',
  ]);
  // Text without a "Segment" line is passed on whole, and empty text gives no message.
  expect([explainUnwritten('No folder', t), explainUnwritten('', t)]).toEqual([['No folder'], []]);
});
