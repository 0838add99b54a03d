import type { ProjectRecord } from '../../common/project';
import type { Database } from '../../platform/database';
import { getProjectsDir } from '../folders';
import { listProjects } from './listProjects';

/** Lists the projects of the present folder, and remembers that they are there. */
export async function seeProjects(database: Database): Promise<ProjectRecord[]> {
  const folder = getProjectsDir();
  const projects = await listProjects();
  const ids = projects.map(({ id }) => id);
  try {
    // The user may have chosen another one meanwhile.
    if (folder === getProjectsDir()) noteSeenProjects(database, folder, ids);
  } catch (error) {
    console.error('[Projects] Not remembered where the projects lie:', error);
  }
  return projects;
}

/**
 * Remembers in which folder these projects are: when the user works in another one, or its drive is away, they are
 * not gone.
 */
export function noteSeenProjects(database: Database, folder: string, projectIds: readonly string[]): void {
  const known = listSeenFolders(database);
  const moved = projectIds.filter((id) => known.get(id) !== folder);
  if (moved.length === 0) return;
  const sql = `INSERT OR REPLACE INTO project_folders (project_id, folder) SELECT value, ? FROM json_each(?)`;
  database.execute({ sql, args: [folder, JSON.stringify(moved)] });
}

/** The folder in which each project was seen last. */
export function listSeenFolders(database: Database): Map<string, string> {
  const { rows } = database.execute<{ id: string; folder: string }>(
    'SELECT project_id AS id, folder FROM project_folders',
  );
  return new Map(rows.map(({ id, folder }) => [id, folder]));
}
