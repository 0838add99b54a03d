import { isPlainObject, tryParseJson } from '../../../common/json';
import { readRegularText } from '../../../platform/files';
import { getProjectJsonPath } from '../../projects';

/** Whether the project answers all questions itself. Any doubt means no. */
export async function readProjectAutoApprove(projectId: string): Promise<boolean> {
  try {
    const project = tryParseJson(await readRegularText(getProjectJsonPath(projectId)));
    return isPlainObject(project) && project.autoApprove === true;
  } catch {
    return false;
  }
}
