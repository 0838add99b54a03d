import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { cp, readdir, rename, rm, rmdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProjectRecord } from '../../common/project';
import type { EpisodeSummary } from '../../common/series';
import { resolveProjectAspectRatio } from '../../common/visualSpec';
import {
  findFreePlace,
  makeFolder,
  renameWhenFree,
  replaceFolder,
  resolveInside,
} from '../../platform/files';
import {
  getProjectDir,
  resolveInWorkspace,
  scaffoldEpisodeWorkspace,
  type WorkspaceFiles,
} from '../projects';

/**
 * Lies in a workspace while the record that lists or drops it is being written. When the program is killed meanwhile,
 * it stays and shows that an unlisted workspace may be deleted. Any other unlisted folder is the user's.
 */
const UNSETTLED = '.unsettled';

let endWork: (projectId: string, episodeIds: readonly string[]) => void = () => {};

/**
 * `end` ends what still works for episodes, right after a list without them is stored: the next one that is added may have
 * the name of one of them, and so it is called for that one, too. Nobody waits for it, since that work may want the
 * project's lock itself.
 */
export function whenEpisodesAreDropped(end: typeof endWork): void {
  endWork = end;
}

/** The folder that an episode's record names; nothing when that lies outside the project's episodes. */
export function episodeFolder(projectId: string, episode: EpisodeSummary): string | undefined {
  const project = getProjectDir(projectId);
  const episodes = join(project, 'episodes');
  // The folder of all episodes may itself be a link.
  const isOwn = resolveInside(project, episodes) !== undefined;
  const folder = isOwn ? resolveInside(episodes, join(project, episode.workspacePath)) : undefined;
  return folder === episodes ? undefined : folder;
}

/**
 * Makes the workspaces of new episodes, lets `save` write the record that lists them, and deletes those of dropped
 * ones. After a failure the folders are as they were; what a killed program leaves, the next change clears away.
 * The caller holds the project's lock.
 */
export async function changeEpisodeFolders(
  project: ProjectRecord,
  { added, dropped = [] }: { added: EpisodeSummary[]; dropped?: EpisodeSummary[] },
  { now, files }: { now: string; files: WorkspaceFiles },
  save: () => Promise<void>,
): Promise<void> {
  const home = resolveInWorkspace(getProjectDir(project.id), 'episodes');
  await clearLeftovers(home, project);
  const staging = join(home, `.staging-${randomUUID()}`);
  const aspectRatio = resolveProjectAspectRatio(project);
  const oldFolders = dropped.flatMap((episode) => episodeFolder(project.id, episode) ?? []);
  const newFolders: string[] = [];
  const setAside = new Map<string, string>();
  try {
    for (const episode of added) {
      const folder = join(staging, episode.id);
      await scaffoldEpisodeWorkspace(folder, episode, aspectRatio, now, files);
      await writeFile(join(folder, UNSETTLED), '');
    }
    for (const { id } of added) {
      const folder = resolveInWorkspace(getProjectDir(project.id), 'episodes', id);
      // What was still being made for a dropped episode has brought its folder back. It may be paid for.
      const other = await moveAside(folder);
      if (other) setAside.set(folder, other);
      await renameWhenFree(join(staging, id), folder);
      newFolders.push(folder);
    }
    // One that is gone already needs no mark.
    for (const folder of oldFolders) {
      await writeFile(join(folder, UNSETTLED), '', { flag: 'wx' }).catch(() => undefined);
    }
    await save();
  } catch (error) {
    for (const folder of newFolders) await remove(folder);
    for (const [folder, other] of setAside) await moveFolder(other, folder).catch(() => undefined);
    for (const folder of oldFolders) await remove(join(folder, UNSETTLED));
    throw error;
  } finally {
    await remove(staging);
  }
  endWork(
    project.id,
    [...dropped, ...added].map(({ id }) => id),
  );
  for (const folder of newFolders) await remove(join(folder, UNSETTLED));
  if (oldFolders.length > 0) await removeTogether(home, oldFolders);
}

/** Gives what lies at a place another name there, and answers it. */
async function moveAside(folder: string): Promise<string | undefined> {
  await rmdir(folder).catch(() => undefined); // an empty one
  const other = findFreePlace(folder);
  if (other === folder) return undefined;
  await moveFolder(folder, other);
  return other;
}

/** The open project is watched, and Windows moves no folder with a watched one in it; it can be copied and deleted. */
async function moveFolder(from: string, to: string): Promise<void> {
  try {
    await renameWhenFree(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EBUSY') throw error;
    await replaceFolder(to, (fresh) => cp(from, fresh, { recursive: true }));
    await rm(from, { recursive: true, force: true, maxRetries: 5 });
  }
}

async function clearLeftovers(home: string, project: ProjectRecord): Promise<void> {
  const listed = (project.episodes ?? []).map((episode) => episodeFolder(project.id, episode));
  for (const name of await readdir(home).catch(() => [])) {
    const folder = join(home, name);
    if (/^\.(staging|removed)-/.test(name)) await remove(folder);
    else if (listed.includes(folder)) await remove(join(folder, UNSETTLED));
    else if (existsSync(join(folder, UNSETTLED))) await remove(folder);
  }
}

/**
 * Out of the way at once: their names are free again, however long the deleting takes. Never fails: the change is made
 * by now, and what stays, on a full disk perhaps, is cleared away by the next one.
 */
async function removeTogether(home: string, folders: string[]): Promise<void> {
  const bin = join(home, `.removed-${randomUUID()}`);
  await makeFolder(bin).catch(() => undefined);
  for (const [at, folder] of folders.entries()) {
    // Windows moves no folder while something in it is open or watched.
    await rename(folder, join(bin, String(at))).catch(() => remove(folder));
  }
  await remove(bin);
}

/** What cannot be deleted stays unseen. */
async function remove(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true, maxRetries: 5 }).catch(() => undefined);
}
