// Projects for tests, on a disk of their own.
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { ProjectRecord } from '../common/project';
import { buildEpisodeSummaries } from '../common/series';
import { getProjectDir, type WorkspaceFiles, writeProjectJson } from '../main/projects';

/** A home folder of the test's own. */
export function useFreshHome(): string {
  process.env.HOME = mkdtempSync(join(tmpdir(), 'home-'));
  return process.env.HOME;
}

/** What the compositions put into a new workspace, as little as possible: index.html holds nothing but its frame. */
export const plainWorkspaceFiles: WorkspaceFiles = {
  writeComposition: async (folder, { aspectRatio }) => writeFileSync(join(folder, 'index.html'), aspectRatio),
  writeFonts: async (folder) => void mkdirSync(join(folder, 'fonts'), { recursive: true }),
};

/** Writes a project with the given fields; `episodeCount` makes it a series. */
export async function makeProject(
  fields: Partial<ProjectRecord> = {},
  episodeCount = 0,
): Promise<ProjectRecord> {
  const now = '2026-01-01T00:00:00.000Z';
  const project: ProjectRecord = {
    id: 'p1',
    slug: 'a-trip',
    topic: 'A trip',
    projectType: 'general',
    createdAt: now,
    updatedAt: now,
    currentStep: '',
    status: 'idle',
    pipeline: [],
    ...(episodeCount > 0 && { episodes: buildEpisodeSummaries(episodeCount, 'generic', undefined, now) }),
    ...fields,
  };
  await writeProjectJson(project);
  return project;
}

/** Puts a file into a project and gives its absolute path. */
export function putFile(projectId: string, path: string, content: string | Uint8Array = 'x'): string {
  const file = join(getProjectDir(projectId), path);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
  return file;
}

export function readText(projectId: string, path: string): string {
  return readFileSync(join(getProjectDir(projectId), path), 'utf8');
}
