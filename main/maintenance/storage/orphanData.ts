import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { OrphanDataStats, OrphanPurgeResult } from '../../../bridge';
import { AGENT_TABLES } from '../../../platform/agents';
import { type Database, deleteRows } from '../../../platform/database';
import { DELETED_MARKER } from '../../projects';
import { deleteProjectChatData } from './deleteProjectData';
import { measureRows, rowsIfThere } from './measureRows';
import { possibleProjectsOf, projectIdFromResourceId } from './projectResources';

const { threads, messages, observations, snapshots } = AGENT_TABLES;
const AMONG = 'IN (SELECT value FROM json_each(?))';
const NOTES = ['activeObservations', 'bufferedReflection'];
const DETACHED = `threadId <> '' AND threadId NOT IN (SELECT id FROM ${threads})`;

/** Measures the rows of projects that are in the bin or gone. Fails when the projects folder cannot be read. */
export async function scanOrphanData(database: Database, projectsDir: string): Promise<OrphanDataStats> {
  const scannedAt = new Date().toISOString();
  const resources = listResources(database);
  const projectIds = (await listOrphanProjectIds(database, projectsDir)).sort();
  const orphans = new Set(projectIds);
  const isOrphaned = (resource: string) => possibleProjectsOf(resource).some((id) => orphans.has(id));

  const ids = JSON.stringify(projectIds);
  const theirs = JSON.stringify(resources.filter(isOrphaned));
  const sessions = `chat_sessions WHERE project_id ${AMONG}`;
  const runs = `workflow_run_index WHERE project_id ${AMONG}`;
  const runIds = rowsIfThere<{ id: string }>(database, { sql: `SELECT id FROM ${runs}`, args: [ids] });

  const chatMessages = measureRows(
    database,
    `chat_messages WHERE session_id IN (SELECT id FROM ${sessions})`,
    ['content', 'parts_json'],
    [ids],
  );
  const memoryMessages = measureRows(
    database,
    `${messages} WHERE thread_id IN (SELECT id FROM ${threads} WHERE resourceId ${AMONG})`,
    ['content'],
    [theirs],
  );
  const notes = measureRows(database, `${observations} WHERE resourceId ${AMONG} OR (${DETACHED})`, NOTES, [
    theirs,
  ]);
  const states = measureRows(
    database,
    `${snapshots} WHERE resourceId ${AMONG} OR run_id ${AMONG}`,
    ['snapshot'],
    [theirs, JSON.stringify(runIds.map(({ id }) => id))],
  );
  const detached = measureRows(database, `${observations} WHERE ${DETACHED}`).count;
  return {
    scannedAt,
    projectCount: projectIds.length,
    projectIds: projectIds.slice(0, 20),
    chatSessions: measureRows(database, sessions, [], [ids]).count,
    chatMessages: chatMessages.count,
    memoryThreads: measureRows(database, `${threads} WHERE resourceId ${AMONG}`, [], [theirs]).count,
    memoryMessages: memoryMessages.count,
    observationalMemory: notes.count,
    workflowRuns: runIds.length,
    workflowSnapshots: states.count,
    detachedObservationalMemory: detached,
    estimatedBytes: chatMessages.sizeBytes + memoryMessages.sizeBytes + notes.sizeBytes + states.sizeBytes,
    hasOrphans: projectIds.length > 0 || detached > 0,
  };
}

/** Deletes those rows. Where one project cannot be deleted, the others go all the same. */
export async function purgeOrphanData(
  database: Database,
  projectsDir: string,
  beforeStats?: OrphanDataStats,
): Promise<OrphanPurgeResult> {
  const before = beforeStats ?? (await scanOrphanData(database, projectsDir));
  const result = { deletedProjects: 0, deletedWorkflowSnapshots: 0, deletedDetachedObservationalMemory: 0 };
  for (const projectId of await listOrphanProjectIds(database, projectsDir)) {
    try {
      const { deletedWorkflowSnapshots } = await deleteProjectChatData(database, projectId);
      result.deletedWorkflowSnapshots += deletedWorkflowSnapshots;
      result.deletedProjects++;
    } catch (error) {
      console.error(`[Maintenance] Rows of project ${projectId} stay:`, error);
    }
  }
  try {
    const detached = await deleteRows(database, observations, { sql: DETACHED });
    result.deletedDetachedObservationalMemory = detached;
  } catch (error) {
    console.error('[Maintenance] Observations without a thread stay:', error);
  }
  return { ...result, before };
}

async function listOrphanProjectIds(database: Database, projectsDir: string): Promise<string[]> {
  const ids = new Set([
    ...readColumn(database, 'chat_sessions', 'project_id'),
    ...readColumn(database, 'workflow_run_index', 'project_id'),
    ...listResources(database).map(projectIdFromResourceId),
  ]);
  // Only now: a project that is made meanwhile has its folder before its rows.
  const live = new Set(await listLiveProjects(projectsDir));
  // Some ids are part of others, and so their rows look alike: "trip" is not gone while there is "trip-2".
  const partsOfLive = new Set([...live].flatMap(possibleProjectsOf));
  return [...ids].filter(
    (id) => id && !partsOfLive.has(id) && !possibleProjectsOf(id).some((project) => live.has(project)),
  );
}

function listResources(database: Database): string[] {
  return [threads, observations, snapshots].flatMap((table) => readColumn(database, table, 'resourceId'));
}

function readColumn(database: Database, table: string, column: string): string[] {
  const sql = `SELECT DISTINCT ${column} AS value FROM ${table} WHERE ${column} <> ''`;
  return rowsIfThere<{ value: string }>(database, sql).map(({ value }) => value);
}

async function listLiveProjects(projectsDir: string): Promise<string[]> {
  const entries = await readdir(projectsDir, { withFileTypes: true });
  return entries
    .filter((entry) => entry.isDirectory() && !existsSync(join(projectsDir, entry.name, DELETED_MARKER)))
    .map(({ name }) => name);
}
