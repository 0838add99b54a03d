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

/**
 * Makes the workspaces of new episodes beside their places and moves them there once all are whole: a program that is
 * killed meanwhile leaves nothing that would be in the way of the next try. Answers the way to take them back.
 */
export async function makeEpisodeFolders(
  project: ProjectRecord,
  episodes: EpisodeSummary[],
  { now, files }: { now: string; files: WorkspaceFiles },
): Promise<() => Promise<void>> {
  const home = join(getProjectDir(project.id), 'episodes');
  const staging = join(home, `.staging-${randomUUID()}`);
  const aspectRatio = resolveProjectAspectRatio(project);
  const inPlace: string[] = [];
  const takeBack = async () => {
    for (const folder of inPlace) await removeFolder(folder);
  };
  try {
    for (const episode of episodes) {
      await scaffoldEpisodeWorkspace(join(staging, episode.id), episode, { aspectRatio, now, files });
    }
    for (const { id } of episodes) {
      await rename(join(staging, id), join(home, id));
      inPlace.push(join(home, id));
    }
  } catch (error) {
    await takeBack();
    throw error;
  } finally {
    await removeFolder(staging);
  }
  return takeBack;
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

async function removeFolder(folder: string): Promise<void> {
  await rm(folder, { recursive: true, force: true }).catch(() => undefined);
}
