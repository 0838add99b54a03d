/*
 * Shows by garbage collection that an abort signal and an event queue let go of results already
 * handed out: each case returns the living holder and a WeakRef to one result, and only the holder
 * may survive.
 */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { EventQueue } from './EventQueue';
import { unlessAborted } from './unlessAborted';

// The flag must come first: only a context made after it has gc.
setFlagsFromString('--expose-gc');
const collectGarbage = runInNewContext('gc') as () => void;

// A run may go on for hours, and each of its results may hold a picture.
test.each<[string, () => Promise<{ held: unknown; result: WeakRef<object> }>]>([
  [
    'was waited for',
    async () => {
      const held = new AbortController();
      const result = new WeakRef(await unlessAborted(held.signal, Promise.resolve({})));
      return { held, result };
    },
  ],
  [
    'was read by a reader that lags behind',
    async () => {
      const held = new EventQueue<object>();
      for (let event = 0; event < 2_000; event += 1) held.push({});
      const reader = held.stream.getReader();
      const result = new WeakRef((await reader.read()).value as object);
      for (let event = 1; event < 1_500; event += 1) await reader.read();
      return { held, result };
    },
  ],
])('nothing keeps a result that %s', async (_, use) => {
  const { held, result } = await use();
  // A WeakRef just read or made keeps its target until the current job ends, so collecting waits
  // for a timer.
  await new Promise((done) => setTimeout(done));
  collectGarbage();
  expect(result.deref()).toBeUndefined();
  expect(held).toBeDefined();
});
