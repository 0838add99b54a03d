import { AGENT_TABLES } from '../../../../platform/agents';
import type { Database } from '../../../../platform/database';
import { bytesOf } from '../../storage/measureRows';

/** The texts of more spans than this are not read, so that figures of a very large table cost one count. */
export const SPAN_SIZE_SCAN_LIMIT = 50_000;

/** What follows WHERE, with its values. */
export interface SpanCondition {
  sql: string;
  args: string[];
}

/** Bytes of a group of spans. */
export const SPAN_TEXT_SIZE = `SUM(${bytesOf('input')} + ${bytesOf('output')})`;

export function countSpans(
  database: Database,
  { sql, args }: SpanCondition = { sql: 'TRUE', args: [] },
): number {
  const count = `SELECT COUNT(*) AS count FROM ${AGENT_TABLES.spans} WHERE ${sql}`;
  return database.execute<{ count: number }>({ sql: count, args }).rows[0]!.count;
}

/** Size 0 stands for "too many to measure" too. */
export function measureSpanText(
  database: Database,
  condition: SpanCondition,
): { count: number; sizeBytes: number } {
  const count = countSpans(database, condition);
  if (count === 0 || count > SPAN_SIZE_SCAN_LIMIT) return { count, sizeBytes: 0 };
  const sql = `SELECT ${SPAN_TEXT_SIZE} AS size FROM ${AGENT_TABLES.spans} WHERE ${condition.sql}`;
  const [row] = database.execute<{ size: number | null }>({ sql, args: condition.args }).rows;
  return { count, sizeBytes: row?.size ?? 0 };
}
