import { inShortTransactions } from './inShortTransactions';
import type { Database, SqlStatement } from './openDatabase';

/** Deletes the rows that `where` finds, however many, while others write. Answers their number. */
export async function deleteRows(
  database: Database,
  table: string,
  { sql: where, args = [] }: SqlStatement,
): Promise<number> {
  const found = database.execute<{ id: number }>({
    sql: `SELECT rowid AS id FROM ${table} WHERE ${where}`,
    args,
  });
  // Asked again for each: what is written meanwhile may have got the number of a row that is gone.
  const sql = `DELETE FROM ${table} WHERE rowid = ? AND (${where})`;
  let deleted = 0;
  await inShortTransactions(database, () => {
    const row = found.rows.pop();
    if (row) deleted += database.execute({ sql, args: [row.id, ...args] }).rowsAffected;
    return row !== undefined;
  });
  return deleted;
}
