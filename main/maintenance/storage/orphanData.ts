import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { OrphanDataStats, OrphanPurgeResult } from '../../../bridge';
import { parseJson, textOf } from '../../../common/json';
import { AGENT_TABLES } from '../../../platform/agents';
import { type Database, deleteRows, giveBackSpace } from '../../../platform/database';
import { readRegularTextSync } from '../../../platform/files';
import {
  DELETED_MARKER,
  isRemovedFolder,
  LONGEST_RECORD,
  listSeenFolders,
  PROJECT_FILE_NAME,
} from '../../projects';
import { clearProject, deleteProjectChatData } from './deleteProjectData';
import { measureRows, rowsIfThere } from './measureRows';
import { possibleProjectsOf, projectIdFromResourceId } from './projectResources';

const { threads, messages, observations, snapshots } = AGENT_TABLES;
const AMONG = 'IN (SELECT value FROM json_each(?))';
const NOTES = ['activeObservations', 'bufferedReflection'];
const DETACHED = `threadId <> '' AND NOT EXISTS (SELECT 1 FROM ${threads} WHERE id = threadId)`;

/** Measures the rows of projects that are in the bin or gone. Fails when the projects folder cannot be read. */
export async function scanOrphanData(database: Database, projectsDir: string): Promise<OrphanDataStats> {
  const scannedAt = new Date().toISOString();
  const resources = listResources(database);
  const { gone } = await sortProjects(database, projectsDir);
  const projectIds = [...gone.keys()].sort();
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
    ['snapshot', 'state'],
    [theirs, JSON.stringify(runIds.map(({ id }) => id))],
  );
  const detached = measureRows(database, `${observations} WHERE ${DETACHED}`).count;
  return {
    scannedAt,
    projectCount: projectIds.length,
    folders: [...new Set(gone.values())],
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

/** Deletes those rows. Where one project cannot be deleted, the others go all the same before this fails. */
export async function purgeOrphanData(
  database: Database,
  projectsDir: string,
  beforeStats?: OrphanDataStats,
): Promise<OrphanPurgeResult> {
  const before = beforeStats ?? (await scanOrphanData(database, projectsDir));
  const result = { deletedProjects: 0, deletedWorkflowSnapshots: 0, deletedDetachedObservationalMemory: 0 };
  const { gone } = await sortProjects(database, projectsDir);
  let failure: unknown;
  for (const projectId of gone.keys()) {
    try {
      const { deletedWorkflowSnapshots } = await deleteProjectChatData(database, projectId);
      result.deletedWorkflowSnapshots += deletedWorkflowSnapshots;
      result.deletedProjects++;
    } catch (error) {
      console.error(`[Maintenance] Rows of project ${projectId} stay:`, error);
      failure ??= error;
    }
  }
  try {
    const detached = await deleteRows(database, observations, { sql: DETACHED });
    result.deletedDetachedObservationalMemory = detached;
  } catch (error) {
    console.error('[Maintenance] Observations without a thread stay:', error);
  }
  await giveBackSpace(database);
  if (failure) throw failure;
  return { ...result, before };
}

/**
 * Which of the projects that the database knows are gone, each with the folder in which it should be, and which are
 * not. A project is gone when the folder in which it was seen last holds others, but not this one: an empty folder may
 * be that of a drive that is away.
 */
async function sortProjects(
  database: Database,
  projectsDir: string,
): Promise<{ gone: Map<string, string>; there: string[] }> {
  const ids = new Set([
    ...readColumn(database, 'chat_sessions', 'project_id'),
    ...readColumn(database, 'workflow_run_index', 'project_id'),
    ...listResources(database).map(projectIdFromResourceId),
  ]);
  const seen = listSeenFolders(database);
  // Only now: a project that is made meanwhile has its folder before its rows.
  const folders = new Map([[projectsDir, await listLiveProjects(projectsDir)]]);
  for (const folder of new Set(seen.values())) {
    if (!folders.has(folder)) folders.set(folder, await listLiveProjects(folder).catch(() => NOTHING));
  }
  const live = new Set([...folders.values()].flatMap(({ names }) => names));
  // Some ids are part of others, and so their rows look alike: "trip" is not gone while there is "trip-2".
  const partsOfLive = new Set([...live].flatMap(possibleProjectsOf));
  const gone = new Map<string, string>();
  for (const id of ids) {
    const possible = possibleProjectsOf(id);
    const folder = possible.flatMap((project) => seen.get(project) ?? []).at(-1) ?? projectsDir;
    const isThere = partsOfLive.has(id) || possible.some((project) => live.has(project));
    if (id && !isThere && folders.get(folder)?.hasProjects) gone.set(id, folder);
  }
  const { names } = folders.get(projectsDir)!;
  return { gone, there: [...new Set([...names, ...ids])].filter((id) => id && !gone.has(id)) };
}

/** Every project that is not gone, those of other folders included when the database knows of them. */
export async function listProjectIds(
  database: Database,
  { projectsDir }: { projectsDir: string },
): Promise<string[]> {
  return (await sortProjects(database, projectsDir)).there;
}

/** Deletes what a project that is gone has left. Does nothing, and answers nothing, for one that is not. */
export async function clearGoneProject(
  database: Database,
  projectsDir: string,
  projectId: string,
): Promise<{ deletedThreads: number; deletedSessions: number } | undefined> {
  const there = await listProjectIds(database, { projectsDir });
  return there.includes(projectId) ? undefined : clearProject(database, projectId);
}

function listResources(database: Database): string[] {
  return [threads, observations, snapshots].flatMap((table) => readColumn(database, table, 'resourceId'));
}

function readColumn(database: Database, table: string, column: string): string[] {
  const sql = `SELECT DISTINCT ${column} AS value FROM ${table} WHERE ${column} <> ''`;
  return rowsIfThere<{ value: string }>(database, sql).map(({ value }) => value);
}

interface LiveProjects {
  /** Of their folders, and their ids: a folder may have been given another name. */
  names: string[];
  hasProjects: boolean;
}

const NOTHING: LiveProjects = { names: [], hasProjects: false };

async function listLiveProjects(projectsDir: string): Promise<LiveProjects> {
  const entries = await readdir(projectsDir, { withFileTypes: true });
  // A link may lead to a drive that is away.
  const folders = entries
    .filter((entry) => entry.isDirectory() || entry.isSymbolicLink())
    .map(({ name }) => name)
    .filter((name) => !isRemovedFolder(name) && !existsSync(join(projectsDir, name, DELETED_MARKER)));
  const ids = folders.flatMap((name) => readProjectId(projectsDir, name) ?? []);
  return { names: [...folders, ...ids], hasProjects: ids.length > 0 };
}

/** Synchronous on purpose: through the thread pool, a thousand small files take ten times as long. */
function readProjectId(projectsDir: string, folder: string): string | undefined {
  try {
    const record = parseJson(
      readRegularTextSync(join(projectsDir, folder, PROJECT_FILE_NAME), LONGEST_RECORD),
    );
    return textOf(record.id) || folder;
  } catch {
    return undefined;
  }
}
