/*
 * Holds the video tools to their rules: which requests are refused, what the accepted ones order,
 * and how the segments of a long film are counted, replaced and merged. The sample requests at the
 * top pass validation and also go to the builders, so rounding shows on accepted values.
 */
import { expect, test } from 'vitest';
import {
  buildAiVideoEditTaskArgs,
  buildMotionReplicateTaskArgs,
  checkSegmentDuration,
  clampAiVideoEditTime,
  enabledSegmentsWithIndex,
  formatSegmentRange,
  isSameSegmentWish,
  isSegmentBatchReadyToMerge,
  latestSegmentTasks,
  segmentTotalOf,
  validateAiVideoEditRequest,
  validateMotionReplicateRequest,
} from '.';

const motion = { prompt: ' dance ', number: 2.6, resolution: '720p', ratio: '9:16' } as const;
const edit = { prompt: ' at night ', time: 119.6, noise: 0.5 };

// NaN has a row of its own because it is neither below 1 nor above 5, so those two comparisons
// alone would let it pass.
test.each([
  [validateMotionReplicateRequest(motion), undefined],
  [validateMotionReplicateRequest({ ...motion, prompt: ' ' }), '请填写动作描述'],
  [validateMotionReplicateRequest({ ...motion, number: 0.4 }), '复刻人数必须为 1–5'],
  [validateMotionReplicateRequest({ ...motion, number: Number.NaN }), '复刻人数必须为 1–5'],
  [validateAiVideoEditRequest(edit), undefined],
  [validateAiVideoEditRequest({ ...edit, time: 0.4 }), '输出时长必须为 1–120 秒'],
  [validateAiVideoEditRequest({ ...edit, noise: 2.5 }), '噪声必须为 0–2'],
  [checkSegmentDuration(60.1, 60), '片段时长不能超过 60 秒'],
  [checkSegmentDuration(0.5, 60), '片段时长不能少于 1 秒'],
  // As long as the plan makes them: two parts of 119.9 seconds that meet at a cut at 60.02.
  [checkSegmentDuration(60.02, 60), undefined],
])('a request is answered with %s', (message, expected) => {
  expect(message).toBe(expected);
});

test('what the tools order', () => {
  // The number 2.6 is ordered as 3, and 9:16 makes 720 the width.
  expect(buildMotionReplicateTaskArgs(motion, 'v', 'i')).toMatchObject({
    ...{ prompt: 'dance', model: 'scail2', videoUrl: 'v', imageUrls: ['i'], width: 720, height: 1280 },
    ...{ metadata: { number: 3 }, projectId: 'motion-replicate-tool', label: '动作复刻', source: 'tool' },
  });
  expect(buildAiVideoEditTaskArgs({ ...edit, projectId: 'p' }, 'v', 'i')).toMatchObject({
    prompt: '[QUORVEL_V2V]\ntime=120\nnoise=0.5\n[/QUORVEL_V2V]\nat night',
    model: 'quorvel-v2v',
    projectId: 'p',
  });
  expect([0.2, 37.4, 300].map(clampAiVideoEditTime)).toEqual([1, 37, 120]);
});

test('a long film stays the same when another length was typed for a short one', () => {
  const wish = { videoPath: 'v', imagePath: 'i', borders: [0, 100, 200], settings: { time: 5, noise: 1 } };
  // Three borders make two segments, and then a typed time of 5 or 90 makes no difference.
  expect(isSameSegmentWish(wish, { ...wish, settings: { time: 90, noise: 1 } })).toBe(true);
  expect(isSameSegmentWish(wish, { ...wish, settings: { noise: 2 } })).toBe(false);
});

test('a piece that is made again takes the place of its earlier task', () => {
  const task = (
    id: string,
    segmentIndex: number,
    updatedAt: number,
    status = 'completed',
    batchId = 'b',
  ) => ({
    ...{ id, status, createdAt: 1, updatedAt },
    segmentBatch: { batchId, segmentIndex },
  });
  const tasks = [
    task('second', 2, 5),
    task('failed', 0, 3, 'failed'),
    task('again', 0, 3),
    task('other', 1, 9, 'failed', 'x'),
  ];
  const latest = latestSegmentTasks(tasks, 'b');
  // Both tasks of segment 0 were updated at 3, so the later one in the list wins. Batch x stays
  // out, and the order is by segment, not by list.
  expect(latest.map(({ id }) => id)).toEqual(['again', 'second']);
  expect(isSegmentBatchReadyToMerge(latest, 2, true)).toBe(true);
  expect(isSegmentBatchReadyToMerge(latest, 3, true)).toBe(false);
  expect(isSegmentBatchReadyToMerge(latest, 2, false)).toBe(false);
  // Two segments are there as asked, but the one left for segment 0 has failed, which blocks
  // merging.
  expect(isSegmentBatchReadyToMerge(latestSegmentTasks(tasks.slice(0, 2), 'b'), 2, true)).toBe(false);
});

test('a film has as many pieces as were planned, and those that were added', () => {
  const made = [0, 2].map((segmentIndex) => ({ segmentBatch: { segmentIndex, segmentTotal: 3 } }));
  // Three were planned, so added indexes 0 and 1 change nothing; index 3 lies past the end and
  // makes four.
  expect([[], [0], [1], [1, 3]].map((added) => segmentTotalOf(made, added))).toEqual([3, 3, 3, 4]);
  // With no made piece to tell the planned total, the added ones are counted: 0 and 2 make two,
  // not three.
  expect(segmentTotalOf([], [0, 2])).toBe(2);
});

test('a plan keeps the places of its pieces', () => {
  const plan = [true, false, true].map((enabled) => ({ enabled }));
  expect(enabledSegmentsWithIndex(plan).map(({ index }) => index)).toEqual([0, 2]);
  // Seconds are cut, not rounded: 65.9 gives 1:05.
  expect(formatSegmentRange(0, 65.9)).toBe('0:00–1:05');
});
