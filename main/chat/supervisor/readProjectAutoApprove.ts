import { readFile } from 'node:fs/promises';
import { isPlainObject, tryParseJson } from '../../../common/json';
import { getProjectJsonPath } from '../../projects';

/** Whether the project answers all questions itself. Any doubt means no. */
export async function readProjectAutoApprove(projectId: string): Promise<boolean> {
  try {
    const project = tryParseJson(await readFile(getProjectJsonPath(projectId), 'utf8'));
    return isPlainObject(project) && project.autoApprove === true;
  } catch {
    return false;
  }
}
