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
  // As one text: 100,000 rows of their own would hold up the program for 50 ms, this takes 7.
  const [found] = database.execute<{ ids: string }>({
    sql: `SELECT json_group_array(rowid) AS ids FROM ${table} WHERE ${where}`,
    args,
  }).rows;
  const ids: number[] = JSON.parse(found!.ids);
  // Asked again for each: what is written meanwhile may have got the number of a row that is gone.
  const sql = `DELETE FROM ${table} WHERE rowid = ? AND (${still.sql})`;
  let [next, deleted] = [0, 0];
  const deleteNext = () => {
    if (next === ids.length) return false;
    deleted += database.execute({ sql, args: [ids[next++], ...(still.args ?? [])] }).rowsAffected;
    return true;
  };
  await inShortTransactions(database, deleteNext, () => {
    const before = [next, deleted] as const;
    return () => {
      [next, deleted] = before;
    };
  });
  return deleted;
}
