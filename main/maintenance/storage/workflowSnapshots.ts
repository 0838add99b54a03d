import type {
  WorkflowSnapshotCleanupRequest,
  WorkflowSnapshotCleanupResult,
  WorkflowSnapshotStats,
} from '../../../bridge';
import { AGENT_LOOP_WORKFLOW, AGENT_TABLES } from '../../../platform/agents';
import type { Database, SqlStatement } from '../../../platform/database';
import { createdBefore } from './createdBefore';
import { measureRows, rowsIfThere } from './measureRows';
import { deleteAndCompact } from './memoryDbFiles';
import { PROJECT_RESOURCE_MATCH, projectArgs } from './projectResources';

const { snapshots } = AGENT_TABLES;
const STALE_SNAPSHOT_DAYS = 30;
const UNLINKED = "COALESCE(resourceId, '') = ''";

function olderThan(days: number): { sql: string; args: string[] } {
  const { sql, args } = createdBefore(days);
  return { sql: `createdAt <> '' AND ${sql}`, args };
}

/**
 * States that nobody needs any more. An agent's run is stored only while it waits for an answer; the index tells of
 * the others. Its table comes with the first run.
 */
function unneeded(database: Database): { sql: string; args: string[] } {
  const sql = "SELECT id FROM workflow_run_index WHERE status IN ('running', 'suspended')";
  const ids = rowsIfThere<{ id: string }>(database, sql).map(({ id }) => id);
  return {
    sql: `workflow_name <> '${AGENT_LOOP_WORKFLOW}' AND run_id NOT IN (SELECT value FROM json_each(?))`,
    args: [JSON.stringify(ids)],
  };
}

/** The id of the project when the resource begins with a UUID, which has four hyphens in 36 characters. */
const BEGINNING = 'substr(resourceId, 1, 36)';
const PROJECT_ID = `CASE WHEN ${UNLINKED} THEN ''
  WHEN length(${BEGINNING}) - length(replace(${BEGINNING}, '-', '')) >= 4 THEN ${BEGINNING} ELSE resourceId END`;

/** The size of the whole database, and of all else that was measured in it: the rest are snapshots. */
interface SizeHint {
  memoryDbFileBytes: number;
  otherTrackedBytes: number;
}

/**
 * Counts the stored states of workflow runs. Their texts are read only without a hint. What a part of them takes is
 * its share by number.
 */
export function computeWorkflowSnapshotStats(database: Database, hint?: SizeHint): WorkflowSnapshotStats {
  const free = unneeded(database);
  const count = ({ sql, args = [] }: { sql: string; args?: string[] }) =>
    measureRows(database, `${snapshots} WHERE ${free.sql} AND ${sql}`, [], [...free.args, ...args]).count;
  const { count: totalCount } = measureRows(database, snapshots);
  const measure = () =>
    hint
      ? Math.max(0, hint.memoryDbFileBytes - hint.otherTrackedBytes)
      : measureRows(database, snapshots, ['snapshot', 'state']).sizeBytes;
  const totalBytes = totalCount > 0 ? measure() : 0;
  const share = (part: number) => estimateShareBytes(totalBytes, part, totalCount);
  const unlinkedCount = count({ sql: UNLINKED });
  const staleCount = count(olderThan(STALE_SNAPSHOT_DAYS));
  return {
    scannedAt: new Date().toISOString(),
    totalCount,
    totalBytes,
    unlinkedCount,
    unlinkedBytes: share(unlinkedCount),
    staleCount,
    staleBytes: share(staleCount),
    topWorkflows: largestGroups(database, 'workflow_name', 5, { sql: `NOT (${UNLINKED})` }).map(
      ({ name, count }) => ({
        workflowName: name,
        count,
        sizeBytes: share(count),
      }),
    ),
    topProjects: largestGroups(database, PROJECT_ID, 8, free)
      .filter(({ name }) => name !== '')
      .map(({ name, count }) => ({ projectId: name, count, sizeBytes: share(count) })),
    hasSnapshots: totalCount > 0,
    estimated: totalCount > 0 && hint !== undefined,
  };
}

function largestGroups(
  database: Database,
  by: string,
  limit: number,
  { sql, args }: SqlStatement,
): { name: string; count: number }[] {
  return rowsIfThere(database, {
    sql: `SELECT ${by} AS name, COUNT(*) AS count FROM ${snapshots} WHERE ${sql}
      GROUP BY 1 ORDER BY count DESC LIMIT ${limit}`,
    args,
  });
}

function estimateShareBytes(total: number, part: number, count: number): number {
  return count > 0 ? Math.round((total * part) / count) : 0;
}

/**
 * Deletes the snapshots that the request names, and gives their room back to the disk unless told not to. Only "all"
 * takes those of runs that work or wait; whoever asks for it has given these up. Runs that began to wait after
 * `askedAt` keep theirs all the same.
 */
export async function deleteWorkflowSnapshots(
  database: Database,
  memoryDbPath: string,
  request: WorkflowSnapshotCleanupRequest,
  before = computeWorkflowSnapshotStats(database),
  reclaimSpace = true,
  askedAt = new Date().toISOString(),
): Promise<WorkflowSnapshotCleanupResult> {
  const file = reclaimSpace ? memoryDbPath : undefined;
  const { deleted, reclaimedFileBytes } = await deleteAndCompact(
    database,
    snapshots,
    snapshotsOf(database, request, askedAt),
    file,
  );
  return {
    deletedCount: deleted,
    deletedBytes: estimateShareBytes(before.totalBytes, deleted, before.totalCount),
    reclaimedFileBytes,
    before,
    after: computeWorkflowSnapshotStats(database),
  };
}

function snapshotsOf(
  database: Database,
  request: WorkflowSnapshotCleanupRequest,
  askedAt: string,
): SqlStatement {
  const free = unneeded(database);
  if (request.scope === 'all')
    return { sql: `updatedAt < ? OR (${free.sql})`, args: [askedAt, ...free.args] };
  const { sql, args = [] } = scopeOf(request);
  return { sql: `(${sql}) AND ${free.sql}`, args: [...args, ...free.args] };
}

function scopeOf({
  scope,
  olderThanDays = STALE_SNAPSHOT_DAYS,
  projectId,
}: WorkflowSnapshotCleanupRequest): SqlStatement {
  if (scope === 'unlinked') return { sql: UNLINKED };
  if (scope === 'olderThan') return olderThan(olderThanDays);
  if (scope === 'project' && projectId) return { sql: PROJECT_RESOURCE_MATCH, args: projectArgs(projectId) };
  return { sql: 'FALSE' };
}
