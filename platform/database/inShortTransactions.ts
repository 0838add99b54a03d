import { setTimeout as sleep } from 'node:timers/promises';
import { type Database, isDiskFull } from './openDatabase';

/** So short that another connection, which waits for its turn, does not hold up its program. */
const WORK_MS = 5;
const REST_MS = 5;

/**
 * Repeats `step` until it answers false, in transactions between which others come to write. One that finds no room on the
 * disk is undone and tried again: `remember` is asked before each, and answers how to forget its steps.
 */
export async function inShortTransactions(
  database: Database,
  step: () => boolean,
  remember: () => () => void = () => () => {},
): Promise<void> {
  let mostSteps = Number.POSITIVE_INFINITY;
  let hasFailed = false;
  for (let goesOn = true; goesOn; ) {
    const forget = remember();
    let steps = 0;
    try {
      database.transaction(() => {
        const end = performance.now() + WORK_MS;
        do {
          steps++;
          goesOn = step();
        } while (goesOn && steps < mostSteps && performance.now() < end);
      });
      hasFailed = false;
    } catch (error) {
      forget();
      if (!isDiskFull(error) || (hasFailed && steps <= 1)) throw error;
      // Also deleting writes first: less of it may still fit into what is left.
      if (hasFailed) mostSteps = Math.max(1, Math.floor(steps / 10));
      hasFailed = true;
      goesOn = true;
      makeRoom(database);
      continue;
    }
    if (goesOn) await sleep(REST_MS);
  }
}

/** What the log holds goes into the database, and its room can be written again. */
function makeRoom(database: Database): void {
  try {
    database.execute('PRAGMA wal_checkpoint(PASSIVE)');
  } catch {
    // The next try tells whether there is room.
  }
}
