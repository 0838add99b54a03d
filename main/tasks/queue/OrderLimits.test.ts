/*
 * Checks with fake timers how refusals add up to the hour of patience, and what starts the count
 * again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OrderLimits } from './OrderLimits';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('an order that is taken meanwhile begins the hour of patience anew', () => {
  const limits = new OrderLimits(() => {});
  const task = (id: string) => ({ id, type: 'generate-image' as const, result: undefined });
  const isRefused = (id: string) => {
    limits.taskStarts(task(id));
    return limits.taskIsRefused(task(id), 1_500_000);
  };
  // Every refusal asks for 25 minutes of rest: 25 now, 50 after the next.
  expect([isRefused('a'), limits.resting]).toEqual([true, ['generate-image']]);
  vi.advanceTimersByTime(1_500_000);
  expect([limits.resting, isRefused('a')]).toEqual([[], true]);
  // It was sent before the limit was met, and took its time.
  limits.orderIsTaken(task('slow'));
  vi.advanceTimersByTime(1_500_000);
  // Counted from zero again this makes 25 minutes; without the reset it would be 75 and end in
  // false.
  expect(isRefused('a')).toBe(true);
  vi.advanceTimersByTime(1_500_000);
  expect(isRefused('a')).toBe(true);
  vi.advanceTimersByTime(1_500_000);
  // The third rest since the reset would make 75 minutes, more than 60: the limit is dropped.
  expect([isRefused('a'), limits.resting]).toEqual([false, []]);
});
