import type { Database } from './openDatabase';

/** For a table that an earlier version may have made without it. */
export function addMissingColumn(database: Database, table: string, column: string, type: string): void {
  const { rows } = database.execute<{ name: string }>(`PRAGMA table_info(${table})`);
  if (!rows.some(({ name }) => name === column)) {
    database.script(`ALTER TABLE ${table} ADD COLUMN ${column} ${type}`);
  }
}
