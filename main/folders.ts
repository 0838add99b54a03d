import { chmodSync, mkdirSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { homeFolder, makeFolder } from '../platform/files';
import { translateMain } from './requests';

let chosenProjectsDir: string | undefined;

/** The user folder. HOME is read at each call, so that a test can point the program somewhere else. */
export function getAppDir(): string {
  return join(homeFolder(), '.tessaloom');
}

/** Chats, settings and logins lie in it: nobody else on this machine may look inside. */
export function ensureAppDirSync(): void {
  const folder = getAppDir();
  mkdirSync(folder, { recursive: true });
  try {
    chmodSync(folder, 0o700);
  } catch (error) {
    // A disk without rights, or a folder that somebody else lends.
    console.warn('[Main] Others may read the user folder:', error);
  }
}

export function getProjectsDir(): string {
  return chosenProjectsDir ?? join(getAppDir(), 'projects');
}

/** Moves the projects folder for the rest of the run; the settings call it for a `projectDir` that is not empty. */
export function setProjectsDir(folder: string): void {
  chosenProjectsDir = folder;
}

/** Fails in words for the user: the projects folder may lie on a disk that is away. */
export async function ensureProjectDirs(): Promise<void> {
  const folder = getProjectsDir();
  await makeFolder(folder).catch(({ message }) => {
    throw new Error(translateMain('projects.folderMissing', { folder, message }));
  });
  await makeFolder(join(getAppDir(), 'output'));
}

/** Work with a new folder that other users of this machine cannot read. It is gone afterwards, whatever comes of the work. */
export async function inScratchFolder<Result>(
  name: string,
  work: (folder: string) => Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), name));
  try {
    return await work(folder);
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => undefined);
  }
}
