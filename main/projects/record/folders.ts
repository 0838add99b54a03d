import { mkdirSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

let chosenProjectsDir: string | undefined;

/** The user folder. HOME is read at each call, so that a test can point the program somewhere else. */
export function getAppDir(): string {
  return join(process.env.HOME || homedir(), '.tessaloom');
}

export function ensureAppDirSync(): void {
  mkdirSync(getAppDir(), { recursive: true });
}

export function getProjectsDir(): string {
  return chosenProjectsDir ?? join(getAppDir(), 'projects');
}

/** Moves the projects folder for the rest of the run; the settings call it for a `projectDir` that is not empty. */
export function setProjectsDir(folder: string): void {
  chosenProjectsDir = folder;
}

export async function ensureProjectDirs(): Promise<void> {
  await mkdir(getProjectsDir(), { recursive: true });
  await mkdir(join(getAppDir(), 'output'), { recursive: true });
}
