import type { ProjectRecord } from '../../common/project';
import { isSeriesWorkspace } from '../../common/series';
import { readProjectById } from '../projects';

/** The windows have words for both codes. */
export async function requireSeriesProject(projectId: string): Promise<ProjectRecord> {
  const project = await readProjectById(projectId);
  if (!project || !isSeriesWorkspace(project)) throw new Error('notSeriesProject');
  return project;
}

/** A short drama of a single episode counts too. */
export async function requireShortDramaProject(projectId: string): Promise<ProjectRecord> {
  const project = await readProjectById(projectId);
  if (project?.projectType !== 'short-drama') throw new Error('notShortDramaProject');
  return project;
}
