import { isAbsolute, join, relative, resolve } from 'node:path';
import type { CollectDestination } from '../../../common/collectors';
import { toSlashes } from '../../../common/paths';
import { isPathInside, makeFolder, pathIsDirectory } from '../../../platform/files';
import { getProjectsDir } from '../../folders';
import { resolveInWorkspace } from '../../projects';

/** The folder of an existing project. */
export async function resolveDownloadProjectDir(projectId: string): Promise<string> {
  if (!/^[a-z\d][\w-]{0,127}$/i.test(projectId)) throw new Error(`Invalid projectId: ${projectId}`);
  const folder = resolve(getProjectsDir(), projectId);
  if (!isPathInside(getProjectsDir(), folder)) throw new Error('Path traversal detected');
  if (!(await pathIsDirectory(folder))) throw new Error(`Project not found: ${projectId}`);
  return folder;
}

/** The folder that the user has chosen; it is made when it is missing. */
export async function resolveUserDownloadDir(directory: unknown): Promise<string> {
  if (typeof directory !== 'string' || !directory || directory.includes('\0')) {
    throw new Error('Invalid directory');
  }
  if (!isAbsolute(directory)) throw new Error('Directory must be absolute');
  const folder = resolve(directory);
  await makeFolder(folder).catch(() => undefined);
  if (!(await pathIsDirectory(folder))) throw new Error(`Directory not accessible: ${directory}`);
  return folder;
}

export function toProjectRelativePath(projectDir: string, file: string): string {
  return toSlashes(relative(projectDir, file));
}

/** Where the files of a job go, and how its result names them. */
export interface DownloadPlace {
  /** For a project, a path below its folder; for the user's folder a name in it. */
  plan(inProject: string, inUserDirectory: string): string;
  nameOf(file: string): string;
}

export async function openDownloadPlace(destination: CollectDestination): Promise<DownloadPlace> {
  if (destination.type === 'project') {
    const folder = await resolveDownloadProjectDir(destination.projectId);
    return {
      plan: (inProject) => resolveInWorkspace(folder, inProject),
      nameOf: (file) => toProjectRelativePath(folder, file),
    };
  }
  const folder = await resolveUserDownloadDir(destination.directory);
  return { plan: (_, inUserDirectory) => join(folder, inUserDirectory), nameOf: (file) => file };
}
