import type { QueryResult, TableCount, TableRows } from '../../../bridge';
import { translate, type UiLanguage } from '../../../common/text';
import type { Database } from '../../../platform/database';

/** A cell can hold a whole conversation; a page of rows stays small all the same. */
const INSPECTOR_CELL_TEXT_LIMIT = 4096;
/** Nobody reads more, and a window that is sent much more stands still. */
const MOST_ROWS = 1000;
const MOST_BYTES = 5_000_000;

/** Every table of the database, its own and those behind a search index included. */
export function getTableStats(database: Database): TableCount[] {
  return listTables(database).map((name) => ({ name, count: countRows(database, name) }));
}

export function getTableRows(
  database: Database,
  {
    tableName,
    offset,
    limit,
    language,
  }: { tableName: string; offset: number; limit: number; language: UiLanguage },
): TableRows {
  // Only a name that the schema knows becomes part of a statement.
  if (!listTables(database).includes(tableName)) throw new Error(`Table "${tableName}" not found`);
  const sql = `SELECT * FROM ${quoted(tableName)} LIMIT ? OFFSET ?`;
  const { columns, rows } = database.execute(
    { sql, args: [limit, offset] },
    {
      readCell: (cell) => shortened(cell, language),
    },
  );
  return { columns: rows.length > 0 ? columns : [], rows, total: countRows(database, tableName) };
}

/** Runs what the user typed. That it cannot change anything is up to the connection, which must be read-only. */
export function executeQuery(
  database: Database,
  { sql, language }: { sql: string; language: UiLanguage },
): QueryResult {
  if (!/^\s*(SELECT|PRAGMA)/i.test(sql)) {
    throw new Error(translate(language, 'settings.memory.sql.readsOnly'));
  }
  const before = performance.now();
  let bytes = 0;
  const { columns, rows, hasMore } = database.execute(sql, {
    readCell(cell) {
      const shown = shortened(cell, language);
      bytes += sizeOf(shown);
      return shown;
    },
    hasEnough: (count) => count >= MOST_ROWS || bytes >= MOST_BYTES,
  });
  return { columns, rows, duration: Math.round(performance.now() - before), hasMore: hasMore === true };
}

function listTables(database: Database): string[] {
  const { rows } = database.execute<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table'");
  return rows.map(({ name }) => name);
}

function countRows(database: Database, table: string): number {
  const sql = `SELECT COUNT(*) AS count FROM ${quoted(table)}`;
  return database.execute<{ count: number }>(sql).rows[0]?.count ?? 0;
}

const quoted = (name: string) => `"${name.replaceAll('"', '""')}"`;

function sizeOf(cell: unknown): number {
  return typeof cell === 'string' ? Buffer.byteLength(cell) : cell instanceof Uint8Array ? cell.length : 8;
}

function shortened(value: unknown, language: UiLanguage): unknown {
  if (value instanceof Uint8Array) return value.slice(0, INSPECTOR_CELL_TEXT_LIMIT);
  if (typeof value !== 'string' || value.length <= INSPECTOR_CELL_TEXT_LIMIT) return value;
  const count = value.length - INSPECTOR_CELL_TEXT_LIMIT;
  // A copy, as a mere slice keeps the whole text in memory.
  const shown = structuredClone(value.slice(0, INSPECTOR_CELL_TEXT_LIMIT));
  return shown + translate(language, 'settings.memory.sql.cut', { count });
}
