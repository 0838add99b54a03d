/*
 * Turns a clean-up request into an SQL condition and uses it for the estimate as well as for the
 * deletion, so both choose spans by the same rule. Deleting by ids or by a time is a separate path
 * that neither measures nor compacts.
 */
import type { AskOf, SpanCleanupEstimate, SpanCleanupRequest, SpanCleanupResult } from '../../../../bridge';
import { AGENT_TABLES } from '../../../../platform/agents';
import { type Database, deleteRows } from '../../../../platform/database';
import { createdBefore } from '../../storage/createdBefore';
import { deleteAndCompact } from '../../storage/memoryDbFiles';
import { countSpans, measureSpanText, type SpanCondition } from './measureSpanText';
import { spansOfProject } from './spanProjects';

/** Older windows send a number of days alone, and mean all projects. */
export function normalizeSpanCleanupRequest(request: AskOf<'memory:cleanupSpans'>): SpanCleanupRequest {
  if (request?.mode === 'beforeDays' || request?.mode === 'projectAll') return request;
  // A request of `{ daysAgo: 30 }` becomes `{ mode: 'beforeDays', daysAgo: 30 }`. An unknown mode
  // is refused even when its number of days is valid.
  if (!request?.mode && isNumberOfDays(request?.daysAgo))
    return { mode: 'beforeDays', daysAgo: request.daysAgo };
  throw new Error('Invalid span cleanup request');
}

export function estimateSpanCleanupSize(
  database: Database,
  request: SpanCleanupRequest,
): SpanCleanupEstimate {
  return measureSpanText(database, conditionOf(request));
}

/** Deletes what the request names and, with the path of the database, gives the disk back what that frees. */
export async function deleteSpansForCleanup(
  database: Database,
  request: SpanCleanupRequest,
  { memoryDbPath }: { memoryDbPath?: string } = {},
): Promise<SpanCleanupResult> {
  const which = conditionOf(request);
  // Measured first, as the texts are gone afterwards. The size is also 0 when more than 50,000
  // spans match, so `reclaimedBytes` can be 0 although spans were deleted.
  const { sizeBytes } = measureSpanText(database, which);
  const result = await deleteAndCompact(database, AGENT_TABLES.spans, which, memoryDbPath);
  // Another clean-up may have been quicker.
  const reclaimedBytes = result.deleted > 0 ? sizeBytes : 0;
  return { ...result, reclaimedBytes, remainingCount: countSpans(database) };
}

/** By id when there are any, else those before a time. */
export async function deleteSpans(
  database: Database,
  { ids = [], before }: AskOf<'memory:deleteSpans'>,
): Promise<number> {
  const { spans } = AGENT_TABLES;
  if (ids.length > 0) {
    // All ids travel as one JSON value, so their number does not run into SQLite's limit on bound
    // parameters.
    const sql = 'spanId IN (SELECT value FROM json_each(?))';
    return deleteRows(database, spans, { sql, args: [JSON.stringify(ids)] });
  }
  // Without ids and without a time nothing is deleted.
  return before ? deleteRows(database, spans, { sql: 'createdAt < ?', args: [before] }) : 0;
}

function conditionOf(request: SpanCleanupRequest): SpanCondition {
  if (request?.mode === 'projectAll') {
    if (!request.projectId) throw new Error('projectId is required for projectAll cleanup');
    return spansOfProject(request.projectId);
  }
  if (!isNumberOfDays(request?.daysAgo)) throw new Error('daysAgo is required for beforeDays cleanup');
  const old = createdBefore(request.daysAgo);
  if (!request.projectId) return old;
  const ofProject = spansOfProject(request.projectId);
  // The project's condition brings its own parentheses, so its OR stays inside this AND. The
  // values must follow the order of the placeholders: the time first, then the project.
  return { sql: `${old.sql} AND ${ofProject.sql}`, args: [...old.args, ...ofProject.args] };
}

function isNumberOfDays(value: unknown): value is number {
  return typeof value === 'number' && value >= 1;
}
