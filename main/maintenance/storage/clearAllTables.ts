import { AGENT_TABLES } from '../../../platform/agents';
import { type Database, deleteRows, giveBackSpace } from '../../../platform/database';

/** Empties every table. A search index is emptied through itself: SQLite keeps the tables behind it. */
export function clearAllTables(database: Database): void {
  const { rows } = database.execute<{ statement: string }>(
    `SELECT format('DELETE FROM "%w"', name) AS statement FROM pragma_table_list
     WHERE schema = 'main' AND type IN ('table', 'virtual') AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\'`,
  );
  for (const { statement } of rows) database.execute(statement);
}

/** The same while others write: what can be large goes bit by bit, and the disk gets its room back. */
export async function clearWholeMemory(database: Database): Promise<void> {
  for (const table of Object.values(AGENT_TABLES)) await deleteRows(database, table, { sql: 'TRUE' });
  clearAllTables(database);
  await giveBackSpace(database);
}
