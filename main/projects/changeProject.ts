import { existsSync } from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProjectRecord } from '../../common/project';
import { type Database, deleteRows } from '../../platform/database';
import { noteAutoApproval } from './autoApproval';
import type { ProjectServices } from './ProjectServices';
import { assertSafeProjectId, getProjectDir, getProjectJsonPath } from './record/projectPaths';
import {
  DELETED_MARKER,
  readNormalizedProject,
  readProjectById,
  withBumpedUpdatedAt,
  withProjectLock,
  writeProjectJson,
} from './record/projectRecord';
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
 * The window names it by its record's id and by another name, which may be its slug.
 */
export async function deleteProject(
  request: { id?: string; projectId?: string; permanent?: boolean },
  services: Pick<ProjectServices, 'database' | 'forgetAgentWork' | 'closeStudios'>,
): Promise<string> {
  const names = [request.id, request.projectId].filter((name) => name !== undefined);
  if (names.length === 0) names.push('');
  names.forEach(assertSafeProjectId);
  const records = await Promise.all(names.map(readProjectById));
  const projectId = records[0]?.id ?? names[0]!;
  assertSafeProjectId(projectId);
  // The second name counts only when it leads to the same project: a slug can be another project's folder.
  const folders = new Set([projectId, ...names.filter((_, at) => records[at]?.id === projectId)]);
  for (const folder of folders) {
    fileWatcher.stopWatching(folder);
    exportSync.stop(folder);
  }

  // Nothing is forgotten before the project is sure to leave the list. Marked in either case, so that a folder that
  // cannot be removed whole does not come back.
  if (!request.permanent || existsSync(getProjectDir(projectId))) await markDeleted(projectId);
  await services.closeStudios(projectId).catch((error) => console.error('[Projects] previews:', error));
  // First the snapshots: part of them is found through the run index.
  await services.forgetAgentWork(projectId).catch((error) => console.error('[Projects] agent work:', error));
  await deleteProjectRows(services.database(), projectId);
  if (!request.permanent) return projectId;

  // Under the lock: a change that is still being written would bring the folder back.
  await withProjectLock(projectId, async () => {
    for (const folder of folders) {
      // The record first: what a deletion leaves that is cut short is no project.
      await rm(getProjectJsonPath(folder), { force: true })
        .then(() => rm(getProjectDir(folder), { recursive: true, force: true, maxRetries: 5 }))
        .catch((error) => console.error(`[Projects] could not remove ${folder}:`, error));
    }
  });
  return projectId;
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
