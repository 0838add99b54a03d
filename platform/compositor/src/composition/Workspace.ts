import { existsSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { readRegularText, resolveInside } from '../../../files';

/** The folder of one film. Its place tells the project and the series it belongs to, so no setting is read. */
export interface Workspace {
  root: string;
  page: string;
  /** The series folder of an episode; otherwise the workspace itself. */
  project: string;
  /** The folder of all projects. */
  projects: string;
  /** False for a bare folder that only holds a page, as one made to judge a page by itself. */
  isProject: boolean;
}

export function openWorkspace(folder: string): Workspace {
  const root = resolve(folder);
  const isEpisode = basename(dirname(root)) === 'episodes';
  const project = isEpisode ? dirname(dirname(root)) : root;
  return {
    root,
    page: join(root, 'index.html'),
    project,
    projects: dirname(project),
    isProject: ['project.json', 'episode.json', 'canvas.json'].some((name) => existsSync(join(root, name))),
  };
}

/** The text of one of the workspace's own files. Fails where a link leads out of the project: that is no part of a film. */
export async function readOwnText({ root, project }: Workspace, ...path: string[]): Promise<string> {
  const file = join(root, ...path);
  if (!resolveInside(project, file)) throw new Error('a link leads out of the project');
  return readRegularText(file);
}
