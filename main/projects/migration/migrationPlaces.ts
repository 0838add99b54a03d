import { lstat, mkdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { getAppDir } from '../record/folders';
import { assertSafePathSegment, assertSafeProjectId } from '../record/projectPaths';

export const PROJECT_SCOPE_KEY = 'project';

/** A migration goes scope by scope: the project's own folder, then each episode's. */
export function migrationScopeKey(episodeId?: string): string {
  return episodeId === undefined ? PROJECT_SCOPE_KEY : `episode:${episodeId}`;
}

export function assertMigrationScope(scopeKey: string): void {
  if (scopeKey !== PROJECT_SCOPE_KEY && !/^episode:[\w.-]+$/.test(scopeKey)) {
    throw new Error(`Invalid migration scope: ${scopeKey}`);
  }
}

/** The id of a project or an episode, which is one folder name; "Invalid projectId: a/b" for anything else. */
export function assertMigrationId(what: 'projectId' | 'episodeId', id: string): void {
  try {
    assertSafePathSegment(id, what);
    if (what === 'projectId') assertSafeProjectId(id);
  } catch {
    throw new Error(`Invalid ${what}: ${id}`);
  }
}

export function migrationReportPath(migration: string, projectId: string): string {
  assertMigrationId('projectId', projectId);
  return join(getAppDir(), 'migration-reports', projectId, `${migration}.json`);
}

/** Where the earlier files of a scope are kept. Some file systems refuse a colon in a name. */
export function migrationRecoveryPath(migration: string, projectId: string, scopeKey: string): string {
  assertMigrationId('projectId', projectId);
  assertMigrationScope(scopeKey);
  return join(getAppDir(), 'migration-recovery', projectId, migration, scopeKey.replace(':', '-'));
}

/** An empty folder for the earlier files; what an older run has left there is deleted. */
export async function makeRecoveryFolder(folder: string): Promise<void> {
  const found = await lstat(folder).catch(() => undefined);
  if (found && !found.isDirectory()) throw new Error(`Backup path is not a directory: ${folder}`);
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
}

/** Saves the earlier files from the next run, which empties their folder: they may be the only copy left. */
export async function keepRecoveryFolder(folder: string): Promise<void> {
  await rename(folder, `${folder}.kept-${Date.now()}`).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error;
  });
}
