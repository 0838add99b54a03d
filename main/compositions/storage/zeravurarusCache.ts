/*
 * Measures and deletes what rendering leaves in project folders: the `.zeravurarus` cache and the
 * `work-` folders under `renders`. A scan measures one project after another and sums up those
 * that hold any bytes. A cleanup starts from an earlier scan, deletes project by project and scans
 * again, so its result shows the state before and after. Deletion relies on the same helpers as
 * measuring, so a path they refuse is not deleted either.
 */
import { readdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type {
  ProjectZeravurarusCacheStats,
  ZeravurarusCacheCleanupRequest,
  ZeravurarusCacheCleanupResult,
  ZeravurarusCacheStats,
} from '../../../bridge';
import { succeeds } from '../../../common/errors';
import { parseJson } from '../../../common/json';
import {
  getDirectorySize,
  listFiles,
  listFolders,
  readRegularText,
  resolveInside,
  sumOf,
} from '../../../platform/files';
import { LONGEST_RECORD } from '../../projects';

const ZERAVURARUS_CACHE_DIR_NAME = '.zeravurarus';
const PREPARED_ASSETS_DIR_NAME = 'prepared-assets';
const BACKUP_DIR_NAME = 'backup';
const RENDERS_DIR_NAME = 'renders';
const TEMP_FILE_MARKER = '.tmp-';
const RENDER_WORK_DIR_PREFIX = 'work-';

/** What the renderer keeps in every project folder, its episodes left out. Never fails: what cannot be read counts 0. */
export async function scanZeravurarusCache(projectsDir: string): Promise<ZeravurarusCacheStats> {
  const projects: ProjectZeravurarusCacheStats[] = [];
  for (const projectId of await listFolders(projectsDir)) {
    const stats = await measureProjectZeravurarusCache(join(projectsDir, projectId), projectId);
    if (stats) projects.push(stats);
  }
  return summarizeZeravurarusCache(projects);
}

export function summarizeZeravurarusCache(
  projectsWithCache: readonly ProjectZeravurarusCacheStats[],
): ZeravurarusCacheStats {
  // Sorts a copy, so the caller's array keeps its order: largest first, equal sizes by topic in
  // Chinese collation.
  const projects = projectsWithCache.toSorted(
    (one, other) => other.totalBytes - one.totalBytes || one.topic.localeCompare(other.topic, 'zh-CN'),
  );
  const total = (
    field: 'totalBytes' | 'tempBytes' | 'tempFileCount' | 'renderWorkBytes' | 'renderWorkDirCount',
  ) => sumOf(projects.map((project) => project[field]));
  return {
    scannedAt: new Date().toISOString(),
    totalBytes: total('totalBytes'),
    tempBytes: total('tempBytes'),
    tempFileCount: total('tempFileCount'),
    renderWorkBytes: total('renderWorkBytes'),
    renderWorkDirCount: total('renderWorkDirCount'),
    projectCount: projects.length,
    projects,
    hasCache: projects.length > 0,
  };
}

/** Undefined for a project without a cache. */
export async function measureProjectZeravurarusCache(
  folder: string,
  projectId: string,
): Promise<ProjectZeravurarusCacheStats | undefined> {
  // Temporary files, prepared assets and backups lie inside the cache, so cacheBytes already
  // includes them. Only the work of renders is added to the total.
  const [cacheBytes, tempFiles, preparedAssetsBytes, backupBytes, works] = await Promise.all([
    measureCache(folder),
    listTempFiles(folder),
    measureCache(folder, PREPARED_ASSETS_DIR_NAME),
    measureCache(folder, BACKUP_DIR_NAME),
    listRenderWorks(join(folder, RENDERS_DIR_NAME)),
  ]);
  // Empty work folders are left out: works of 300 and 0 bytes give a count of 1.
  const full = works.filter(({ bytes }) => bytes > 0);
  const renderWorkBytes = sumOf(full.map(({ bytes }) => bytes));
  const totalBytes = cacheBytes + renderWorkBytes;
  // A cache folder without any bytes counts as no cache. The project then stays out of the list,
  // and so out of a cleanup that names no projects.
  if (totalBytes === 0) return undefined;
  // otherBytes is the rest of the cache: 1000 bytes with 600 of assets and 100 of backup leave
  // 300. Temporary files are not subtracted. The parts are measured separately, so a cache that
  // changes meanwhile could give a negative rest; Math.max keeps it at 0.
  return {
    projectId,
    topic: await readProjectTopicFromDir(folder, projectId),
    totalBytes,
    tempBytes: sumOf(tempFiles.map(({ bytes }) => bytes)),
    tempFileCount: tempFiles.length,
    preparedAssetsBytes,
    backupBytes,
    otherBytes: Math.max(0, cacheBytes - preparedAssetsBytes - backupBytes),
    renderWorkBytes,
    renderWorkDirCount: full.length,
  };
}

// A project can come from anybody: where a link leads out of it, nothing is the renderer's.

async function measureCache(folder: string, part = ''): Promise<number> {
  // With an empty part, join yields the cache folder itself, so the whole cache is measured.
  const cache = resolveInside(folder, join(ZERAVURARUS_CACHE_DIR_NAME, part));
  return cache ? getDirectorySize(cache) : 0;
}

async function listTempFiles(folder: string) {
  const cache = resolveInside(folder, ZERAVURARUS_CACHE_DIR_NAME);
  return cache ? listFiles(cache, TEMP_FILE_MARKER) : [];
}

async function listRenderWorks(renders: string): Promise<{ path: string; bytes: number }[]> {
  // Checked against the folder above, so a `renders` that leads out of it yields no works, and
  // therefore nothing to delete.
  if (!resolveInside(dirname(renders), renders)) return [];
  const entries = await readdir(renders, { withFileTypes: true }).catch(() => []);
  // A symbolic link is not a directory in these entries, so a link named "work-1" is neither
  // measured nor deleted.
  const works = entries.filter(
    (entry) => entry.isDirectory() && entry.name.startsWith(RENDER_WORK_DIR_PREFIX),
  );
  return Promise.all(
    works.map(async ({ name }) => {
      const path = join(renders, name);
      return { path, bytes: await getDirectorySize(path) };
    }),
  );
}

export async function readProjectTopicFromDir(folder: string, fallback: string): Promise<string> {
  try {
    // A topic that is missing or not a string throws at trim and ends in the catch, like a file
    // that cannot be read. A blank topic takes the fallback here.
    const { topic } = parseJson(await readRegularText(join(folder, 'project.json'), LONGEST_RECORD));
    return topic.trim() || fallback;
  } catch {
    return fallback;
  }
}

/** Deletes temporary files, or with the scope "all" whole caches and the work of renders. */
export async function cleanupZeravurarusCache(
  projectsDir: string,
  { scope, projectIds = [] }: ZeravurarusCacheCleanupRequest,
  before: ZeravurarusCacheStats,
): Promise<ZeravurarusCacheCleanupResult> {
  // An empty list means the same as none: the projects of the earlier scan.
  const asked = projectIds.length > 0 ? projectIds : before.projects.map(({ projectId }) => projectId);
  // Only folders directly inside the projects folder.
  const ids = new Set(asked.filter((id) => id && id !== '.' && !/[/\\]|\.\./.test(id)));
  const done = { deletedBytes: 0, deletedFileCount: 0, affectedProjectCount: 0 };
  for (const id of ids) {
    const folder = join(projectsDir, id);
    const deleted = scope === 'all' ? await deleteAll(folder) : await deleteTempFiles(folder);
    done.deletedBytes += deleted.deletedBytes;
    done.deletedFileCount += deleted.deletedFileCount;
    if (deleted.isAffected) done.affectedProjectCount++;
  }
  return { ...done, before, after: await scanZeravurarusCache(projectsDir) };
}

interface Deleted {
  deletedBytes: number;
  /** Temporary files only. */
  deletedFileCount: number;
  /** Whether anything was deleted. */
  isAffected: boolean;
}

async function deleteAll(folder: string): Promise<Deleted> {
  // Size and files are taken first, as nothing is left to measure after the deletion. A cache path
  // that was refused measures 0, and then rm is not reached.
  const bytes = await measureCache(folder);
  const tempFiles = await listTempFiles(folder);
  const cache = join(folder, ZERAVURARUS_CACHE_DIR_NAME);
  // A cache in use stays; the work of renders goes all the same.
  const isCacheDeleted = bytes > 0 && (await succeeds(rm(cache, { recursive: true })));
  const works = await deleteRenderWorkDirs(join(folder, RENDERS_DIR_NAME));
  return {
    deletedBytes: (isCacheDeleted ? bytes : 0) + works.deletedBytes,
    deletedFileCount: isCacheDeleted ? tempFiles.length : 0,
    isAffected: isCacheDeleted || works.deletedDirCount > 0,
  };
}

async function deleteTempFiles(folder: string): Promise<Deleted> {
  const files = await listTempFiles(folder);
  // With force, a file that has vanished since it was listed is no error.
  for (const { path } of files) await rm(path, { force: true });
  return {
    deletedBytes: sumOf(files.map(({ bytes }) => bytes)),
    deletedFileCount: files.length,
    isAffected: files.length > 0,
  };
}

/** Deletes what renders left in a workspace's `renders` while they worked. */
export async function deleteRenderWorkDirs(
  renders: string,
): Promise<{ deletedBytes: number; deletedDirCount: number }> {
  // Empty work folders are included here, unlike in the scan: works of 300 and 0 bytes give 300
  // deleted bytes and 2 folders.
  const works = await listRenderWorks(renders);
  for (const { path } of works) await rm(path, { recursive: true, force: true });
  return { deletedBytes: sumOf(works.map(({ bytes }) => bytes)), deletedDirCount: works.length };
}
