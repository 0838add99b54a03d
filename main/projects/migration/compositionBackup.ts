/*
 * Saves the files a composition migration is about to touch and puts them back if it fails. The
 * backup step returns a manifest, and the rollback step works from that manifest alone, so the two
 * must agree on what each entry means. Paths taken from a record are normalized and checked
 * against the workspace before anything is copied. Pages are restored whole, while records are
 * merged under the project lock.
 */
import { copyFile, lstat, readdir, realpath, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { messageOf } from '../../../common/errors';
import { toSlashes } from '../../../common/paths';
import {
  copyFileAtomic,
  isPathInside,
  makeFolder,
  resolveInside,
  writeJsonAtomic,
} from '../../../platform/files';
import { getProjectJsonPath } from '../record/projectPaths';
import { withProjectLock } from '../record/projectRecord';
import { readJsonRecord } from '../record/readJsonRecord';
import { makeRecoveryFolder } from './migrationPlaces';

/** An entry of the `variants` that project.json and episode.json once listed, as far as it is read here. */
export interface LegacyCompositionVariant {
  id: string;
  /**
   * As stored in the record, so it may carry spaces or backslashes; it goes through
   * `normalizeCompositionPath` before it is used as a path.
   */
  compositionPath: string;
  isDefault?: boolean;
}

interface BackedUpFile {
  targetPath: string;
  /**
   * Relative to `backupPath`. Its ending also decides how the entry is restored: `.json` is
   * merged, anything else is copied.
   */
  backupRelativePath: string;
  /**
   * False means that no copy was made, and that a rollback deletes whatever lies at `targetPath`
   * by then.
   */
  existed: boolean;
}

export interface RollbackManifest {
  backupPath: string;
  entries: BackedUpFile[];
}

/** The relative path of an HTML page in a workspace, with forward slashes. */
export function normalizeCompositionPath(path: string): string {
  const normalized = toSlashes(path.trim());
  // Catches `/x.html` as well as `C:/x.html`; backslashes are slashes by now.
  const isAbsolute = /^(\/|[A-Za-z]:)/.test(normalized);
  // `..` counts only as a whole segment: `a/../b.html` is refused, `a..b.html` is not. The ending
  // is compared case-sensitively.
  if (!normalized.endsWith('.html') || isAbsolute || normalized.split('/').includes('..')) {
    throw new Error(`Invalid composition path: ${path}`);
  }
  return normalized;
}

/** A page that lies in the workspace, links followed. */
export function resolveCompositionFile(workspaceRoot: string, path: string): string {
  const file = join(workspaceRoot, normalizeCompositionPath(path));
  if (!isPathInside(workspaceRoot, file)) throw new Error(`Invalid composition path: ${path}`);
  if (!resolveInside(workspaceRoot, file)) throw new Error(`Composition path escapes workspace: ${path}`);
  return file;
}

/** Copies every file that the migration may change, in place of what an earlier run has left. */
export async function backupMigrationFiles(
  workspaceRoot: string,
  backupPath: string,
  projectId: string,
  episodeId: string | undefined,
  variants: Pick<LegacyCompositionVariant, 'compositionPath'>[],
): Promise<RollbackManifest> {
  const listed = variants.map(({ compositionPath }) => normalizeCompositionPath(compositionPath));
  const pages = [...listed, ...(await listPages(workspaceRoot))];
  // Every page must exist before the recovery folder is touched, even a listed variant that was
  // not selected.
  for (const page of pages) await realpath(resolveCompositionFile(workspaceRoot, page));
  // Keyed by absolute path, so a page that is both listed in the record and found in
  // `compositions` is copied once.
  const targets = new Map([
    [join(workspaceRoot, 'index.html'), 'index.html'],
    [getProjectJsonPath(projectId), 'project.json'],
    ...(episodeId ? [[join(workspaceRoot, 'episode.json'), 'episode.json'] as const] : []),
    ...pages.map((page) => [join(workspaceRoot, page), page] as const),
  ]);
  try {
    await makeRecoveryFolder(backupPath);
    const entries: BackedUpFile[] = [];
    for (const [targetPath, backupRelativePath] of targets) {
      const existed = await copyTarget(targetPath, join(backupPath, backupRelativePath));
      entries.push({ targetPath, backupRelativePath, existed });
    }
    const manifest = { backupPath, entries };
    // Written after the loop, so it lists only copies that have finished.
    await writeJsonAtomic(join(backupPath, 'rollback-manifest.json'), manifest);
    return manifest;
  } catch (error) {
    throw new Error(`Backup failed: ${messageOf(error)}`);
  }
}

/**
 * Looks at the direct children of `compositions` only; a missing folder gives an empty list. Links
 * among the entries are left out, because `isFile()` is false for them.
 */
async function listPages(workspaceRoot: string): Promise<string[]> {
  const folder = join(workspaceRoot, 'compositions');
  const found = await lstat(folder).catch(() => undefined);
  if (found?.isSymbolicLink()) throw new Error(`Rollback source directory is a symlink: ${folder}`);
  if (!found) return [];
  const entries = await readdir(folder, { withFileTypes: true });
  const pages = entries.filter((entry) => entry.isFile() && entry.name.endsWith('.html'));
  return pages.map(({ name }) => `compositions/${name}`);
}

/**
 * Uses `lstat`, so a link is refused instead of having the content behind it saved as if it were
 * the page. Returns whether there was anything to copy.
 */
async function copyTarget(target: string, copy: string): Promise<boolean> {
  const found = await lstat(target).catch(() => undefined);
  if (!found) return false;
  if (!found.isFile()) throw new Error(`Rollback target is not a regular file: ${target}`);
  // A page such as `compositions/b.html` needs its subfolder in the backup as well.
  await makeFolder(dirname(copy));
  await copyFile(target, copy);
  return true;
}

/** Puts everything back. Of a record only the `variants`: the rest may have changed while the migration ran. */
export async function rollbackFromManifest(manifest: RollbackManifest, projectId: string): Promise<void> {
  for (const { targetPath, backupRelativePath, existed } of manifest.entries) {
    const backup = join(manifest.backupPath, backupRelativePath);
    if (!existed) {
      // The file was not there before the migration, so going back means removing it; `force`
      // accepts that it may never have been created.
      await rm(targetPath, { recursive: true, force: true });
    } else if (backupRelativePath.endsWith('.json')) {
      // Read and written under the project lock, so that another change to the record is not lost
      // in between.
      await withProjectLock(projectId, () => restoreVariants(targetPath, backup));
    } else {
      await copyFileAtomic(backup, targetPath);
    }
  }
}

/**
 * Example: backup `{topic: 'A', variants: [b]}` and current `{topic: 'B'}` give `{topic: 'B',
 * variants: [b]}`. A record that still has its `variants` is left untouched, and only one that
 * yields nothing when read is replaced by the whole backup.
 */
async function restoreVariants(target: string, backup: string): Promise<void> {
  const earlier = await readJsonRecord(backup);
  const current = await readJsonRecord(target);
  if (!current) await copyFileAtomic(backup, target);
  else if (earlier?.variants !== undefined && current.variants === undefined) {
    await writeJsonAtomic(target, { ...current, variants: earlier.variants });
  }
}
