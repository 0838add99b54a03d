import { randomUUID } from 'node:crypto';
import { mkdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProjectRecord } from '../../common/project';
import type { EpisodeSummary } from '../../common/series';
import { resolveProjectAspectRatio } from '../../common/visual-spec';
import { resolveInside } from '../../platform/files';
import { getProjectDir, scaffoldEpisodeWorkspace, type WorkspaceFiles } from '../projects';

/** The folder that an episode's record names; nothing when that lies outside the project's episodes. */
export function episodeFolder(projectId: string, episode: EpisodeSummary): string | undefined {
  const episodes = join(getProjectDir(projectId), 'episodes');
  const folder = resolveInside(episodes, join(getProjectDir(projectId), episode.workspacePath));
  return folder === episodes ? undefined : folder;
}

/** Makes the workspace of a new episode beside its place and then moves it there: it is whole or not there at all. */
export async function makeEpisodeFolder(
  project: ProjectRecord,
  episode: EpisodeSummary,
  { now, files }: { now: string; files: WorkspaceFiles },
): Promise<string> {
  const folder = join(getProjectDir(project.id), 'episodes', episode.id);
  const staging = join(getProjectDir(project.id), 'episodes', `.staging-${randomUUID()}`);
  const aspectRatio = resolveProjectAspectRatio(project);
  try {
    await scaffoldEpisodeWorkspace(staging, episode, { aspectRatio, now, files });
    await rename(staging, folder);
    return folder;
  } catch (error) {
    await removeFolder(staging);
    throw error;
  }
}

/** Deletes the workspaces of episodes that the project no longer lists. What cannot be deleted stays unseen. */
export async function removeEpisodeFolders(projectId: string, episodes: EpisodeSummary[]): Promise<void> {
  const folders = episodes.flatMap((episode) => episodeFolder(projectId, episode) ?? []);
  if (folders.length === 0) return;
  // Out of the way at once: their names are free again, however long the deleting takes.
  const bin = join(getProjectDir(projectId), 'episodes', `.removed-${randomUUID()}`);
  await mkdir(bin, { recursive: true });
  for (const [at, folder] of folders.entries()) {
    await rename(folder, join(bin, String(at))).catch(() => undefined);
  }
  await removeFolder(bin);
}

export async function removeFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true }).catch(() => undefined);
}
