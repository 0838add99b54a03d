import { real } from './filmClock';

/** Longer than this the page waits for nothing. */
export const WAIT_MS = 10_000;

export const pause = (milliseconds: number): Promise<void> =>
  new Promise((done) => real.after(done, milliseconds));

export async function until(holds: () => boolean): Promise<void> {
  const start = real.now();
  while (!holds() && real.now() - start < WAIT_MS) await pause(15);
}
