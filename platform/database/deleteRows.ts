import { inShortTransactions } from './inShortTransactions';
import type { Database, SqlStatement } from './openDatabase';

/**
 * Deletes the rows that `where` finds, however many, while others write. Answers their number. `still` asks the same of
 * a single row, where `where` would read a long list for each.
 */
export async function deleteRows(
  database: Database,
  table: string,
  { sql: where, args = [] }: SqlStatement,
  still: SqlStatement = { sql: where, args },
): Promise<number> {
  const found = database.execute<{ id: number }>({
    sql: `SELECT rowid AS id FROM ${table} WHERE ${where}`,
    args,
  });
  // Asked again for each: what is written meanwhile may have got the number of a row that is gone.
  const sql = `DELETE FROM ${table} WHERE rowid = ? AND (${still.sql})`;
  let deleted = 0;
  await inShortTransactions(database, () => {
    const row = found.rows.pop();
    if (row) deleted += database.execute({ sql, args: [row.id, ...(still.args ?? [])] }).rowsAffected;
    return row !== undefined;
  });
  return deleted;
}
