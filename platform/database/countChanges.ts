import type { Database } from './openDatabase';

/** All rows that this connection has changed so far. */
export function countChanges(database: Database): number {
  return database.execute<{ count: number }>('SELECT total_changes() AS count').rows[0]!.count;
}
