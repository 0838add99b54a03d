import { setImmediate } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { IdleClock } from './IdleClock';

test('a computer that slept has not kept a run waiting', async () => {
  const onIdle = vi.fn();
  const clock = new IdleClock(500, onIdle);
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 2000);
  // The timers have had their turn, and what came during the sleep is read.
  for (let turn = 0; turn < 2; turn++) await setImmediate();
  expect(onIdle).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(onIdle).toHaveBeenCalledWith(500));
  clock.stop();
});
