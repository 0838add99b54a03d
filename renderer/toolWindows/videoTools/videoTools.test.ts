/*
 * Tables of inputs and expected answers for the plain functions behind the video tools: how times
 * are written, which parts of a film are ordered, and which film is shown. Nothing is rendered.
 */
import { expect, test } from 'vitest';
import type { VideoQueueItem } from '../../../common/tasks';
import { formatClipDuration, formatTaskTime } from './formats';
import { planSubmission } from './segments/planSubmission';
import { shownResult } from './shownResult';

test.each([
  [0, '--'],
  [Number.NaN, '--'],
  [59.9, '59s'],
  [60, '1:00'],
  [125.7, '2:05'],
])('a film of %s s is "%s" long', (seconds, text) => {
  expect(formatClipDuration(seconds)).toBe(text);
});

// Date counts months from zero, so 2 is March.
test('the history tells month, day, hour and minute', () => {
  expect(formatTaskTime(new Date(2026, 2, 7, 9, 5).getTime())).toBe('03-07 09:05');
});

/**
 * The fourth part is switched off, so every expected order ends with a dot.
 */
const PLAN = [true, true, true, false].map((enabled, at) => ({ start: at, end: at + 1, enabled }));

/** c: completed, f: failed, g: generating, -: never ordered. The answer names the parts that are ordered. */
test.each([
  ['only what is missing joins the film', 'cf--', true, '.xx.', true],
  ['nothing is missing: a film of its own', 'ccc-', true, 'xxx.', false],
  ['another film: a batch of its own', 'cf--', false, 'xxx.', false],
  ['a part that is being made is not ordered twice', 'gfc-', true, '.x..', true],
])('%s', (_, states, isSameFilm, ordered, joins) => {
  const status = { c: 'completed', f: 'failed', g: 'generating' } as const;
  // A letter's place is the index of its part, and a dash leaves no entry: "cf--" gives 0
  // completed and 1 failed.
  const tasks = new Map(
    [...states].flatMap((state, index) =>
      state === '-' ? [] : [[index, { status: status[state as keyof typeof status] }] as const],
    ),
  );
  const order = planSubmission(PLAN, tasks, isSameFilm);
  expect(order.joins).toBe(joins);
  expect(order.segments.map(({ enabled }) => (enabled ? 'x' : '.')).join('')).toBe(ordered);
});

/**
 * The id doubles as the address, so an expected address names its task.
 */
const task = (id: string, at: number, status: VideoQueueItem['status'] = 'completed') =>
  ({
    id,
    status,
    createdAt: at,
    updatedAt: at,
    assetUrl: status === 'completed' ? id : undefined,
  }) as VideoQueueItem;
/**
 * Its time of 5 lies between the rows' films: it beats one from 2, loses to one from 6, and is
 * gone when the user left at 6.
 */
const merged = { url: 'merged', at: 5 };

test.each<[string, Parameters<typeof shownResult>[0], string | undefined]>([
  ['nothing was made', { tasks: [task('a', 1, 'generating')] }, undefined],
  ['the newest film', { tasks: [task('b', 2), task('a', 1)] }, 'b'],
  ['a joined film after its parts', { tasks: [task('b', 2)], merged }, 'merged'],
  ['a joined film never hides a later one', { tasks: [task('b', 6)], merged }, 'b'],
  ['the last film while another is made', { tasks: [task('c', 7, 'generating')], merged }, 'merged'],
  ['what the user chose', { tasks: [task('b', 2), task('a', 1)], merged, chosenId: 'a' }, 'a'],
  ['what the user left for the form is gone', { tasks: [task('b', 2)], merged, leftAt: 6 }, undefined],
])('shown: %s', (_, state, url) => {
  expect(shownResult(state)?.url).toBe(url);
});
