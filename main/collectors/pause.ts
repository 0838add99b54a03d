import { setTimeout as sleep } from 'node:timers/promises';

/** Platforms take a steady beat for a machine. */
export function randomPauseMs(least = 1500, most = 3000): number {
  return Math.floor(least + Math.random() * (most - least));
}

/** Ends early when the signal comes. */
export async function pause(milliseconds: number, signal?: AbortSignal): Promise<void> {
  await sleep(milliseconds, undefined, { signal }).catch(() => undefined);
}

/** Fails once the user has cancelled. */
export function assertNotCancelled(signal?: AbortSignal): void {
  if (signal?.aborted) throw new Error('Cancelled');
}
