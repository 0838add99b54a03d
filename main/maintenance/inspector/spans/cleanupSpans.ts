import type { AskOf, SpanCleanupEstimate, SpanCleanupRequest, SpanCleanupResult } from '../../../../bridge';
import { AGENT_TABLES } from '../../../../platform/agents';
import type { Database } from '../../../../platform/database';
import { compactDatabase, memoryDbFilesSize } from '../../storage/memoryDbFiles';
import { countSpans, measureSpanText, type SpanCondition } from './measureSpanText';
import { spansOfProject } from './spanProjects';

/** Older windows send a number of days alone, and mean all projects. */
export function normalizeSpanCleanupRequest(request: AskOf<'memory:cleanupSpans'>): SpanCleanupRequest {
  if (request?.mode === 'beforeDays' || request?.mode === 'projectAll') return request;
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

/** Deletes what the request names. With `memoryDbPath` the disk gets back what that frees. */
export async function deleteSpansForCleanup(
  database: Database,
  request: SpanCleanupRequest,
  { memoryDbPath }: { memoryDbPath?: string } = {},
): Promise<SpanCleanupResult> {
  const condition = conditionOf(request);
  const { count, sizeBytes } = measureSpanText(database, condition);
  if (count === 0) {
    return { deleted: 0, reclaimedBytes: 0, remainingCount: countSpans(database), reclaimedFileBytes: 0 };
  }
  const sizeBefore = memoryDbPath ? await memoryDbFilesSize(memoryDbPath) : 0;
  const sql = `DELETE FROM ${AGENT_TABLES.spans} WHERE ${condition.sql}`;
  const deleted = database.execute({ sql, args: condition.args }).rowsAffected;
  const result = { deleted, reclaimedBytes: sizeBytes, remainingCount: countSpans(database) };
  if (!memoryDbPath || deleted === 0) return { ...result, reclaimedFileBytes: 0 };
  compactDatabase(database);
  const freed = sizeBefore - (await memoryDbFilesSize(memoryDbPath));
  return { ...result, reclaimedFileBytes: Math.max(0, freed) };
}

/** By id when there are any, else those before a time. */
export function deleteSpans(database: Database, { ids = [], before }: AskOf<'memory:deleteSpans'>): number {
  const sql = `DELETE FROM ${AGENT_TABLES.spans} WHERE`;
  if (ids.length > 0) {
    const args = [JSON.stringify(ids)];
    return database.execute({ sql: `${sql} spanId IN (SELECT value FROM json_each(?))`, args }).rowsAffected;
  }
  return before ? database.execute({ sql: `${sql} createdAt < ?`, args: [before] }).rowsAffected : 0;
}

function conditionOf(request: SpanCleanupRequest): SpanCondition {
  if (request?.mode === 'projectAll') {
    if (!request.projectId) throw new Error('projectId is required for projectAll cleanup');
    return spansOfProject(request.projectId);
  }
  if (!isNumberOfDays(request?.daysAgo)) throw new Error('daysAgo is required for beforeDays cleanup');
  const old = { sql: "createdAt < datetime('now', ?)", args: [`-${request.daysAgo} days`] };
  if (!request.projectId) return old;
  const ofProject = spansOfProject(request.projectId);
  return { sql: `${old.sql} AND ${ofProject.sql}`, args: [...old.args, ...ofProject.args] };
}

function isNumberOfDays(value: unknown): value is number {
  return typeof value === 'number' && value >= 1;
}
