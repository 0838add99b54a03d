import type { Database, SqlStatement, SqlValue } from '../../../platform/database';

/** Rows of the database, and the bytes of their texts. */
export interface MeasuredRows {
  count: number;
  sizeBytes: number;
}

/**
 * Measures what follows FROM. Without `texts`, the names of columns, it only counts, which is much quicker.
 * Some tables appear with the first use of their subsystem: what cannot be read counts as empty.
 */
export function measureRows(
  database: Database,
  from: string,
  texts: readonly string[] = [],
  args: readonly SqlValue[] = [],
): MeasuredRows {
  const length = texts.map(bytesOf).join(' + ') || '0';
  const sql = `SELECT COUNT(*) AS count, COALESCE(SUM(${length}), 0) AS sizeBytes FROM ${from}`;
  return rowsIfThere<MeasuredRows>(database, { sql, args })[0] ?? { count: 0, sizeBytes: 0 };
}

/** Of a column. Its text is not read for it, as it would be for its length in characters. */
export function bytesOf(column: string): string {
  return `COALESCE(octet_length(${column}), 0)`;
}

/** The rows of a query; none when it fails. */
export function rowsIfThere<Row>(database: Database, statement: string | SqlStatement): Row[] {
  try {
    return database.execute<Row>(statement).rows;
  } catch {
    return [];
  }
}
