import { setTimeout as sleep } from 'node:timers/promises';
import type { Database } from './openDatabase';

/** So short that another connection, which waits for its turn, does not hold up its program. */
const WORK_MS = 5;
const REST_MS = 5;

/** Repeats `step` until it answers false, in transactions between which others come to write. */
export async function inShortTransactions(database: Database, step: () => boolean): Promise<void> {
  for (let goesOn = true; goesOn; ) {
    database.transaction(() => {
      const end = performance.now() + WORK_MS;
      do goesOn = step();
      while (goesOn && performance.now() < end);
    });
    if (goesOn) await sleep(REST_MS);
  }
}
