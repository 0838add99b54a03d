/*
 * Pairs a wished length and a refusal text with the length to order next, covering lists, ranges,
 * units, model names and waiting times.
 */
import { expect, test } from 'vitest';
import { chooseSeconds } from './chooseSeconds';

test.each([
  [3, 'only support 5/10/15 seconds', 5],
  [5, 'duration must be between 4 and 8', 8],
  [6, '时长仅支持5秒、10秒', 10],
  [4, 'seedance-1-5-pro makes 5s or 10s at 1080p', 5],
  [9, 'duration must be 4-8', 9],
  [30, 'seconds: at most 120', 30],
  [5, 'Busy. Please retry in 20 seconds', 5],
])('%s s after "%s"', (wish, refusal, seconds) => {
  expect(chooseSeconds(wish, refusal)).toBe(seconds);
});
