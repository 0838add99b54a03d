/*
 * Sums up the whole spans table as a count, a size, figures by type and the time of the oldest
 * span. The count comes first, because it decides whether the texts are measured at all.
 */
import type { SpanSummary } from '../../../../bridge';
import { textOf } from '../../../../common/json';
import { AGENT_TABLES } from '../../../../platform/agents';
import type { Database } from '../../../../platform/database';
import { bytesOf } from '../../storage/measureRows';
import { countSpans, SPAN_SIZE_SCAN_LIMIT } from './measureSpanText';

export function computeSpanSummary(database: Database): SpanSummary {
  const { spans } = AGENT_TABLES;
  const count = countSpans(database);
  // Both cases name the same columns, so the rows keep their shape. Beyond the limit all sizes are
  // 0, the total included.
  const sizes =
    count > SPAN_SIZE_SCAN_LIMIT
      ? '0 AS inputChars, 0 AS outputChars'
      : `SUM(${bytesOf('input')}) AS inputChars, SUM(${bytesOf('output')}) AS outputChars`;
  const { rows } = database.execute<{
    type: string;
    count: number;
    inputChars: number;
    outputChars: number;
  }>(`SELECT spanType AS type, COUNT(*) AS count, ${sizes} FROM ${spans} GROUP BY spanType`);
  // MIN over an empty table still gives one row, which holds NULL.
  const [oldest] = database.execute<{ at: unknown }>(`SELECT MIN(createdAt) AS at FROM ${spans}`).rows;
  const oldestCreatedAt = textOf(oldest?.at);
  return {
    count,
    sizeBytes: rows.reduce((sum, { inputChars, outputChars }) => sum + inputChars + outputChars, 0),
    byType: Object.fromEntries(rows.map(({ type, ...figures }) => [type, figures])),
    ...(oldestCreatedAt && { oldestCreatedAt }),
  };
}
