import { join, relative } from 'node:path';
import { toSlashes } from '../../../common/paths';
import { getProjectDir } from '../../projects';

/** Where a file lies, seen from the project's "assets" folder, as compositions name their media. */
export function toAssetsPath(projectId: string, file: string): string {
  return toSlashes(relative(join(getProjectDir(projectId), 'assets'), file));
}
