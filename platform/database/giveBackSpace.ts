import { stat, statfs } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setImmediate as breathe } from 'node:timers/promises';
import type { Database } from './openDatabase';

/** Few enough that nobody notices a step. */
const PAGES = 500;
const INCREMENTAL = 2;

/**
 * Gives the disk back what deleted rows took, in small steps between which others work. A file of an older version
 * must be written anew as a whole, once; where the disk has no room for that, its free pages are kept for new rows.
 */
export async function giveBackSpace(database: Database, file: string): Promise<void> {
  if (readNumber(database, 'auto_vacuum') === INCREMENTAL) {
    for (let free = readNumber(database, 'freelist_count'), left = 0; free > 0; free = left) {
      database.script(`PRAGMA incremental_vacuum(${PAGES})`);
      left = readNumber(database, 'freelist_count');
      if (left >= free) break;
      await breathe();
    }
  } else {
    const [{ size }, { bavail, bsize }] = await Promise.all([stat(file), statfs(dirname(file))]);
    if (bavail * bsize < size * 2) return;
    database.execute('VACUUM');
  }
  // Until now the smaller database stands in the log, and the file is as large as before.
  database.execute('PRAGMA wal_checkpoint(TRUNCATE)');
}

function readNumber(database: Database, pragma: string): number {
  const [row] = database.execute<Record<string, number>>(`PRAGMA ${pragma}`).rows;
  return row?.[pragma] ?? 0;
}
