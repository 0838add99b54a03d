import { setTimeout as sleep } from 'node:timers/promises';
import { inShortTransactions } from './inShortTransactions';
import { type Database, openDatabase } from './openDatabase';

/** Few enough that nobody notices a step. */
const PAGES = 100;
const INCREMENTAL = 2;

/**
 * Gives the disk back what deleted rows took, while others write. A file of an older version keeps its free pages for
 * new rows, until it is written anew as a whole.
 */
export async function giveBackSpace(database: Database): Promise<void> {
  if (readNumber(database, 'auto_vacuum') !== INCREMENTAL) return;
  const countFree = () => readNumber(database, 'freelist_count');
  let free = countFree();
  const giveSome = () => {
    const before = free;
    database.script(`PRAGMA incremental_vacuum(${PAGES})`);
    free = countFree();
    return free > 0 && free < before;
  };
  await inShortTransactions(database, giveSome, () => () => {
    free = countFree();
  });
  // Another thread may be at the log just now; a long reader is not waited for.
  for (let tries = 0; tries < 20 && !emptyLog(database); tries++) await sleep(50);
}

/** Until then the smaller database stands in the log, and the file is as large as before. Answers whether it could. */
function emptyLog(database: Database): boolean {
  database.execute('PRAGMA wal_checkpoint(PASSIVE)');
  // The rest must not wait: nobody could write meanwhile.
  const patience = readNumber(database, 'busy_timeout', 'timeout');
  database.script('PRAGMA busy_timeout = 0');
  const [answer] = database.execute<{ busy: number }>('PRAGMA wal_checkpoint(TRUNCATE)').rows;
  database.script(`PRAGMA busy_timeout = ${patience}`);
  return answer?.busy === 0;
}

/** Bytes that nothing stands in. */
export function freeSpace(database: Database): number {
  return readNumber(database, 'freelist_count') * readNumber(database, 'page_size');
}

/**
 * The bytes that the file would have if it were written anew; nothing where that is not worth it. An older file cannot
 * give back its free pages in any other way.
 */
export function sizeWhenRewritten(database: Database): number | undefined {
  if (readNumber(database, 'auto_vacuum') === INCREMENTAL) return undefined;
  const pages = readNumber(database, 'page_count');
  const free = readNumber(database, 'freelist_count');
  return free > pages / 10 ? (pages - free) * readNumber(database, 'page_size') : undefined;
}

/** Writes what `file` holds into a new file, without its free pages and in the present form. */
export function writeCompactCopy(file: string, copy: string): void {
  const database = openDatabase(file);
  try {
    database.execute({ sql: 'VACUUM INTO ?', args: [copy] });
  } finally {
    database.close();
  }
}

function readNumber(database: Database, pragma: string, column = pragma): number {
  const [row] = database.execute<Record<string, number>>(`PRAGMA ${pragma}`).rows;
  return row?.[column] ?? 0;
}
