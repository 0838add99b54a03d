/*
 * Reads one page of spans for the inspector, optionally narrowed to a type and a project. The
 * optional parts are joined into one condition, and each row becomes an entry with a duration and
 * a status. Inputs and outputs are measured in SQL, so an entry carries their sizes and not their
 * texts.
 */
import type { SpanEntry } from '../../../../bridge';
import { AGENT_TABLES } from '../../../../platform/agents';
import type { Database } from '../../../../platform/database';
import { bytesOf } from '../../storage/measureRows';
import { countSpans } from './measureSpanText';
import { type SpanPlace, spanProjectId, spansOfProject } from './spanProjects';

interface SpanRow extends SpanPlace {
  id: string;
  type: string;
  createdAt: string;
  startedAt: string | null;
  endedAt: string | null;
  inputSize: number;
  outputSize: number;
  /**
   * SQLite has no booleans: the comparison in the query gives 1 or 0, and a missing error counts
   * as an empty one.
   */
  hasFailed: number;
}

/** A page of spans, newest first. */
export function listSpans(
  database: Database,
  { filter, projectId, page, limit }: { filter?: string; projectId?: string; page: number; limit: number },
): { rows: SpanEntry[]; total: number } {
  const conditions = [
    ...(filter ? [{ sql: 'spanType = ?', args: [filter] }] : []),
    ...(projectId ? [spansOfProject(projectId)] : []),
  ];
  // Without conditions the SQL is `TRUE`, so that WHERE has something to test. The values are
  // flattened in the order of the conditions, which keeps them in step with the placeholders.
  const condition = {
    sql: conditions.map(({ sql }) => sql).join(' AND ') || 'TRUE',
    args: conditions.flatMap(({ args }) => args),
  };
  // Pages count from 0: page 2 with a limit of 50 skips 100 rows.
  const { rows } = database.execute<SpanRow>({
    sql: `SELECT spanId AS id, spanType AS type, createdAt, startedAt, endedAt, resourceId, threadId,
        ${bytesOf('input')} AS inputSize, ${bytesOf('output')} AS outputSize,
        COALESCE(error, '') <> '' AS hasFailed
      FROM ${AGENT_TABLES.spans} WHERE ${condition.sql} ORDER BY createdAt DESC LIMIT ? OFFSET ?`,
    args: [...condition.args, limit, page * limit],
  });
  const shown = projectId ? rows.filter((row) => spanProjectId(row) === projectId) : rows;
  return { rows: shown.map(toEntry), total: countSpans(database, condition) };
}

function toEntry({
  id,
  type,
  createdAt,
  startedAt,
  endedAt,
  inputSize,
  outputSize,
  hasFailed,
}: SpanRow): SpanEntry {
  // Milliseconds: a span from 10:00:00.000 to 10:00:01.500 took 1500. One that lacks its start or
  // its end shows 0.
  const duration = startedAt && endedAt ? Date.parse(endedAt) - Date.parse(startedAt) : 0;
  const status = hasFailed ? 'error' : 'success';
  return { id, type, createdAt, duration, inputSize, outputSize, status };
}
