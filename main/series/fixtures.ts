// Helpers of this folder's tests.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { CreateProjectRequest, ProjectRecord } from '../../common/project';
import { createProject, getProjectDir, type WorkspaceFiles } from '../projects';

/** What the compositions put into a workspace, as one file. */
export const files: WorkspaceFiles = {
  writeComposition: async (folder, { aspectRatio }) => writeFileSync(join(folder, 'index.html'), aspectRatio),
  writeFonts: async () => undefined,
};

export function makeShortDrama(
  episodeCount: number,
  fields: Partial<CreateProjectRequest> = {},
): Promise<ProjectRecord> {
  return createProject({ topic: 'Drama', projectType: 'short-drama', episodeCount, ...fields }, files);
}

/** The files of one project, by their path in it. */
export function filesOf(projectId: string) {
  const at = (path: string) => join(getProjectDir(projectId), path);
  return {
    has: (path: string) => existsSync(at(path)),
    read: (path: string) => readFileSync(at(path), 'utf8'),
    readJson: (path: string) => JSON.parse(readFileSync(at(path), 'utf8')),
    write(path: string, content: string | Uint8Array | object): string {
      mkdirSync(dirname(at(path)), { recursive: true });
      const isData = typeof content === 'string' || content instanceof Uint8Array;
      writeFileSync(at(path), isData ? content : JSON.stringify(content));
      return at(path);
    },
  };
}
