/*
 * Checks the helpers that reckon ruler marks, labels and still times from plain numbers, without a
 * video element.
 */
import { expect, test } from 'vitest';
import { filmstripFrameCount, filmstripSampleTimes } from './captureVideoFilmstrip';
import { formatSourceDuration, formatVideoInfo, sourceRulerTicks, sourceSegmentLabel } from './sourceLabels';

test('the ruler ends with the film', () => {
  expect(sourceRulerTicks(25)).toEqual([0, 5, 10, 15, 20, 25]);
  expect(sourceRulerTicks(9.5)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 9.5]);
  // The mark at 25 is dropped: it lies 0.1 seconds before the end, less than half of the step of
  // 5.
  expect(sourceRulerTicks(25.1)).toEqual([0, 5, 10, 15, 20, 25.1]);
  expect(sourceRulerTicks(7200).length).toBeLessThan(30);
});

test.each([
  [65, '1:05'],
  [59.999, '1:00'],
  [12.5, '12.50s'],
  [12, '12s'],
  [0.4, '0.40s'],
])('%s seconds are written %s', (seconds, written) => {
  expect(formatSourceDuration(seconds)).toBe(written);
});

test('pieces are named by their frames where those are known', () => {
  // Five seconds at 24 are 120 frames, counted from 0, so the last is 119.
  expect(sourceSegmentLabel(0, 5, 24)).toBe('0-119');
  expect(sourceSegmentLabel(0, 5)).toBe('0.00–5.00');
  expect(formatVideoInfo({ width: 1920, height: 1080, fps: 29.97 })).toBe('1920x1080 · 30fps');
});

test('stills are spread from the first frame to the last', () => {
  // 600 / 48 is 12.5, rounded up to 13; the three seconds alone would ask for 6.
  expect(filmstripFrameCount(3, 600)).toBe(13);
  expect(filmstripFrameCount(600, 600)).toBe(120);
  const times = filmstripSampleTimes(10, 5);
  expect(times[0]).toBe(0);
  expect(times.at(-1)).toBeCloseTo(9.999);
});
