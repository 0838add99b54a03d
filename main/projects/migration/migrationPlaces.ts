import { lstat, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { makeFolder } from '../../../platform/files';
import { getAppDir } from '../../folders';
import { assertSafeProjectId } from '../record/projectPaths';

export const COMPOSITION_MIGRATION = 'canonical-composition-v1';

// A migration goes scope by scope: the project's own folder, then each episode's.
export const PROJECT_MIGRATION_SCOPE_KEY = 'project';

export function episodeMigrationScopeKey(episodeId: string): string {
  return `episode:${episodeId}`;
}

export function assertMigrationScope(scopeKey: string): void {
  if (scopeKey !== PROJECT_MIGRATION_SCOPE_KEY && !/^episode:[\w.-]+$/.test(scopeKey)) {
    throw new Error(`Invalid migration scope: ${scopeKey}`);
  }
}

/** The id of a project or an episode, which is one folder name; "Invalid projectId: a/b" for anything else. */
export function assertMigrationIdSegment(fieldName: 'projectId' | 'episodeId', value: string): void {
  const segment = String(value).trim();
  if (segment === '' || segment === '.' || /[/\\\0]|\.\./.test(segment)) {
    throw new Error(`Invalid ${fieldName}: ${value}`);
  }
}

export function assertMigrationProjectId(projectId: string): void {
  assertMigrationIdSegment('projectId', projectId);
  assertSafeProjectId(projectId);
}

export function migrationReportPath(projectId: string, migration = COMPOSITION_MIGRATION): string {
  assertMigrationProjectId(projectId);
  return join(getAppDir(), 'migration-reports', projectId, `${migration}.json`);
}

/** Where the earlier files of a scope are kept. Some file systems refuse a colon in a name. */
export function migrationRecoveryPath(
  projectId: string,
  scopeKey: string,
  migration = COMPOSITION_MIGRATION,
): string {
  assertMigrationProjectId(projectId);
  assertMigrationScope(scopeKey);
  return join(getAppDir(), 'migration-recovery', projectId, migration, scopeKey.replace(':', '-'));
}

/** An empty folder for the earlier files; what an older run has left there is deleted. */
export async function makeRecoveryFolder(folder: string): Promise<void> {
  const found = await lstat(folder).catch(() => undefined);
  if (found && !found.isDirectory()) throw new Error(`Backup path is not a directory: ${folder}`);
  await rm(folder, { recursive: true, force: true });
  await makeFolder(folder);
}

/** Saves the earlier files from the next run, which empties their folder: they may be the only copy left. */
export async function keepRecoveryFolder(folder: string): Promise<void> {
  await rename(folder, `${folder}.kept-${Date.now()}`).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT') throw error;
  });
}
