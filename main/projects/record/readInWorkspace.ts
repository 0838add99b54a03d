import { readTextIfThere } from '../../../platform/files';
import { resolveInWorkspace } from './projectPaths';

/**
 * The text of a file in the folder of a project or an episode; nothing when there is none. Fails where a link leads out
 * of the project, which can come from anybody: what is read there would be copied into it, or reach an agent.
 */
export async function readInWorkspace(workspace: string, ...path: string[]): Promise<string | undefined> {
  return readTextIfThere(resolveInWorkspace(workspace, ...path));
}
