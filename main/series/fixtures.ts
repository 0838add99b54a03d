// Helpers of this folder's tests.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { CreateProjectRequest } from '../../common/createProject';
import type { ProjectRecord } from '../../common/project';
import { plainWorkspaceFiles, putFile, readText } from '../../tests/projects';
import { createProject, getProjectDir } from '../projects';

/**
 * `fields` is spread last, so a test can override the topic, the type or even the count.
 */
export function makeShortDrama(
  episodeCount: number,
  fields: Partial<CreateProjectRequest> = {},
): Promise<ProjectRecord> {
  const request = { topic: 'Drama', projectType: 'short-drama', episodeCount, ...fields } as const;
  return createProject(request, plainWorkspaceFiles);
}

/** The files of one project, by their path in it. */
export function filesOf(projectId: string) {
  // Paths are relative to the project's folder, with forward slashes as in
  // 'episodes/ep-001/script.md'.
  return {
    has: (path: string) => existsSync(join(getProjectDir(projectId), path)),
    read: (path: string) => readText(projectId, path),
    // Throws when the file is not valid JSON.
    readJson: (path: string) => JSON.parse(readText(projectId, path)),
    write(path: string, content: string | Uint8Array | object): string {
      // Text and bytes are written as they are, which lets a test store broken JSON; any other
      // object is turned into JSON first.
      const isData = typeof content === 'string' || content instanceof Uint8Array;
      return putFile(projectId, path, isData ? content : JSON.stringify(content));
    },
  };
}
