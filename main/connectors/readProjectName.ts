import { readProjectById } from '../projects';
import { nameOf } from './messageTexts';

/** How messages call a project; by its id when it is gone. */
export async function readProjectName(projectId: string): Promise<string> {
  const project = await readProjectById(projectId);
  return project ? nameOf(project) : projectId;
}
