import type { Database } from '../../../platform/database';

/** Tables of earlier versions lack some; `columns` are texts, empty by default. */
export function addMissingColumns(database: Database, table: string, columns: string[]): void {
  const sql = 'SELECT name FROM pragma_table_info(?)';
  const known = database.execute<{ name: string }>({ sql, args: [table] }).rows.map(({ name }) => name);
  for (const column of columns.filter((name) => !known.includes(name))) {
    database.script(`ALTER TABLE ${table} ADD COLUMN ${column} TEXT NOT NULL DEFAULT ''`);
  }
}
