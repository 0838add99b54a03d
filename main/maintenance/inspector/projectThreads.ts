/*
 * Lists the projects that have a folder in the projects directory and gathers figures for each
 * from the chat sessions table, the memory store and the folder's own times. The folders decide
 * which projects appear, so sessions of a project without a folder are counted but not shown.
 */
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { MemoryProject, MemoryThreadEntry } from '../../../bridge';
import { listFolders } from '../../../platform/files';
import { getProjectsDir } from '../../folders';
import { memory, memoryDbClient } from '../../memory';

/** What is remembered of each project, the one worked on last first. */
export async function listProjects(): Promise<MemoryProject[]> {
  const { rows } = memoryDbClient.execute<{ id: string; count: number }>(
    'SELECT project_id AS id, COUNT(*) AS count FROM chat_sessions GROUP BY project_id',
  );
  const sessions = new Map(rows.map(({ id, count }) => [id, count]));
  const projects = (await listFolders(getProjectsDir())).map(async (id) => {
    // A project whose threads or folder cannot be read stays in the list, with no threads or
    // without the folder's time.
    const threads = await listThreads(id).catch(() => []);
    const folder = await stat(join(getProjectsDir(), id)).catch(() => undefined);
    // An empty string sorts before every other text, so it is the last activity only when there is
    // neither a folder time nor a thread.
    const times = [folder?.mtime.toISOString() ?? '', ...threads.map(({ updatedAt }) => updatedAt)];
    return {
      id,
      projectId: id,
      threadCount: threads.length,
      sessionCount: sessions.get(id) ?? 0,
      diskBytes: 0,
      lastActivity: times.sort().at(-1)!,
    };
  });
  return (await Promise.all(projects)).sort((one, other) => (one.lastActivity < other.lastActivity ? 1 : -1));
}

export async function listThreads(projectId: string): Promise<MemoryThreadEntry[]> {
  const threads = await memory.listThreads({ resourceId: projectId });
  return threads.map((thread) => ({ ...thread, messageCount: 0 }));
}
