import { existsSync } from 'node:fs';
import { readdir, rm, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ProjectRecord } from '../../common/project';
import { type Database, deleteRows } from '../../platform/database';
import { readRegularText } from '../../platform/files';
import { getProjectsDir } from '../folders';
import { explainFailure, translateMain } from '../requests';
import { noteAutoApproval } from './autoApproval';
import type { ProjectServices } from './ProjectServices';
import { assertSafeProjectId, getProjectDir, LONGEST_RECORD, PROJECT_FILE_NAME } from './record/projectPaths';
import {
  DELETED_MARKER,
  parseProjectRecord,
  readNormalizedProject,
  readProjectById,
  withBumpedUpdatedAt,
  withProjectLock,
  writeProjectJson,
} from './record/projectRecord';
import { isRemovedFolder, removeWhole, setAside } from './removedFolders';
import { exportSync, fileWatcher } from './watching/watchers';

/** Lays the given values over the record. Who a project is and when it began never changes. */
export async function updateProject({
  id,
  projectId,
  updates,
}: {
  id?: string;
  projectId: string;
  updates: Partial<ProjectRecord>;
}): Promise<ProjectRecord> {
  const known = (id && (await readProjectById(id))) || (await readNormalizedProject(projectId));
  if ('autoApprove' in updates) await noteAutoApproval(known.id, updates.autoApprove === true);
  return withProjectLock(known.id, async () => {
    const project = await readNormalizedProject(known.id);
    const { slug, createdAt } = project;
    const changed = withBumpedUpdatedAt({ ...project, ...updates, id: project.id, slug, createdAt });
    await writeProjectJson(changed);
    return changed;
  });
}

/**
 * Puts a project into the bin, or removes its folder. Its chats, runs and agents' memory go at once.
 * The window names it by its record's id and by another name, which may be its slug. `warning` says why some files of a
 * project that is gone are still there.
 */
export async function deleteProject(
  request: { id?: string; projectId?: string; permanent?: boolean },
  services: Pick<ProjectServices, 'database' | 'forgetAgentWork' | 'closeStudios' | 'deleteRenderWorkDirs'>,
): Promise<{ projectId: string; warning?: string }> {
  const names = [request.id, request.projectId].filter((name) => name !== undefined);
  if (names.length === 0) names.push('');
  names.forEach(assertSafeProjectId);
  const records = await Promise.all(names.map(readProjectById));
  const projectId = records[0]?.id ?? names[0]!;
  assertSafeProjectId(projectId);
  // The second name counts only when it leads to the same project: a slug can be another project's folder.
  const known = new Set([projectId, ...names.filter((_, at) => records[at]?.id === projectId)]);
  const followed = [...known].filter((folder) => fileWatcher.isWatching(folder));
  for (const folder of known) {
    fileWatcher.stopWatching(folder);
    exportSync.stop(folder);
  }

  // Nothing is forgotten before the project is sure to leave the list.
  let removed: string[] | undefined;
  if (request.permanent) {
    const folders = [...known].map((folder) => getProjectDir(folder)).filter((folder) => existsSync(folder));
    await closeStudios(projectId, services);
    try {
      // Under the lock: a change that is still being written would bring the folder back.
      removed = await withProjectLock(projectId, () => setAside(folders));
    } catch (error) {
      for (const folder of followed) {
        void fileWatcher.startWatching(folder, getProjectDir(folder));
        await exportSync.start(folder, getProjectDir(folder), services.deleteRenderWorkDirs);
      }
      throw error;
    }
    // Marked, so that a folder that cannot be removed whole does not come back.
    if (!removed) await markDeleted(projectId);
    removed ??= folders;
  } else {
    await markDeleted(projectId);
    await closeStudios(projectId, services);
  }
  await forgetProject(projectId, services);

  const problems = await Promise.all((removed ?? []).map(removeWhole));
  const problem = problems.find((found) => found !== undefined);
  if (!problem) return { projectId };
  console.error(`[Projects] could not remove ${projectId} whole:`, problem);
  return { projectId, warning: translateMain('projects.partlyRemoved', { reason: explainFailure(problem) }) };
}

type Rows = Pick<ProjectServices, 'database' | 'forgetAgentWork'>;

async function forgetProject(projectId: string, { database, forgetAgentWork }: Rows): Promise<void> {
  // First the snapshots: part of them is found through the run index.
  await forgetAgentWork(projectId).catch((error) => console.error('[Projects] agent work:', error));
  // On a full disk no row can go. The window asks for them once more when the files have made room.
  await deleteProjectRows(database(), projectId).catch((error) => console.error('[Projects] rows:', error));
}

/**
 * To be called at the start: a program that was killed, or a file in use, has left something of a deleted project. Its
 * record goes with the files, which are the last to go: where it is still there, so may be the chats.
 */
export async function finishRemovals(services: Rows): Promise<void> {
  const names = await readdir(getProjectsDir()).catch(() => []);
  for (const name of names.filter(isRemovedFolder)) {
    const folder = join(getProjectsDir(), name);
    const projectId = await readIdIn(folder).catch(() => undefined);
    // A copy of it may have taken its place.
    if (projectId && !existsSync(getProjectDir(projectId))) await forgetProject(projectId, services);
    const problem = await removeWhole(folder);
    if (problem) console.warn(`[Projects] ${name} cannot be removed whole:`, problem);
  }
}

async function readIdIn(folder: string): Promise<string> {
  const text = await readRegularText(join(folder, PROJECT_FILE_NAME), LONGEST_RECORD);
  const { id } = parseProjectRecord(text, basename(folder));
  assertSafeProjectId(id);
  return id;
}

async function closeStudios(projectId: string, services: Pick<ProjectServices, 'closeStudios'>) {
  await services.closeStudios(projectId).catch((error) => console.error('[Projects] previews:', error));
}

/** On a full disk the marker is there without its content, which is enough. */
async function markDeleted(projectId: string): Promise<void> {
  const marker = join(getProjectDir(projectId), DELETED_MARKER);
  // In a project of somebody else it may be a link to a file of the user's.
  await rm(marker, { force: true }).catch(() => undefined);
  await writeFile(marker, JSON.stringify({ deletedAt: new Date().toISOString() }), { flag: 'wx' }).catch(
    (error) => {
      if (!existsSync(marker)) throw error;
    },
  );
}

/**
 * Deletes the chats and workflow runs of a project, and its tasks that nobody sees. Some tables appear with the first use of
 * their subsystem.
 */
export async function deleteProjectRows(database: Database, projectId: string): Promise<void> {
  const tables = {
    // Before the chats, which would take thousands of them along at once and so hold up the program.
    chat_messages: 'session_id IN (SELECT id FROM chat_sessions WHERE project_id = ?)',
    chat_sessions: 'project_id = ?',
    supervisor_run_steps: 'project_id = ?',
    workflow_run_index: 'project_id = ?',
    // Those that the user has deleted, and that were kept for the next order.
    background_tasks: `instr(result, '"isDeleted":true') AND instr(args, '"projectId":' || json_quote(?))`,
  };
  const there = database.execute<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table'",
  ).rows;
  for (const [table, sql] of Object.entries(tables)) {
    if (there.some(({ name }) => name === table)) {
      await deleteRows(database, table, { sql, args: [projectId] });
    }
  }
}
