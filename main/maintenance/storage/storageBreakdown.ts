/*
 * Measures the app folder, the projects and the memory database, and joins the figures into one
 * breakdown. The folders are measured side by side; the size of the database files is taken first,
 * because both the list of categories and the division by tables build on it. The total is the sum
 * of the categories, so no file may belong to two of them.
 */
import { join, relative } from 'node:path';
import type { AppCategory, StorageBreakdown } from '../../../bridge';
import type { Database } from '../../../platform/database';
import {
  fileSizeOrZero,
  getDirectorySize,
  getDirectorySizeExcluding,
  listFiles,
  listFolders,
  sumOf,
} from '../../../platform/files';
import { measureMemoryDb } from './memoryDbCategories';
import { memoryDbFilesSize } from './memoryDbFiles';
import { scanProjectFolders } from './scanProjectFolders';

/**
 * Counted together as settings and, through the list below, kept out of `other`.
 */
const SETTINGS_FILE_NAMES = [
  ...['settings.json', 'secrets.enc'],
  ...['browser-control-secrets.json', 'browser-control-choice.json'],
];
/** Entries of the app folder that have a category of their own. */
const NAMED_ENTRIES = [
  ...['projects', 'skills', 'models', 'output', 'chats', 'memory.db', 'memory.db-wal', 'memory.db-shm'],
  ...SETTINGS_FILE_NAMES,
];

/** Where the disk space of the studio goes. What cannot be read counts 0. */
export async function computeStorageBreakdown(
  appDir: string,
  memoryDbPath: string,
  projectsDir: string,
  database: Database,
): Promise<StorageBreakdown> {
  const scannedAt = new Date().toISOString();
  const inAppDir = (name: string) => join(appDir, name);
  // One measurement serves both places, so the category and its details agree.
  const fileBytes = await memoryDbFilesSize(memoryDbPath);
  const [projects, skills, models, output, chats, settings, other] = await Promise.all([
    scanProjectFolders(projectsDir),
    measureSkills(inAppDir('skills')),
    measureFiles(inAppDir('models')),
    measureFiles(inAppDir('output')),
    measureFiles(inAppDir('chats')),
    Promise.all(SETTINGS_FILE_NAMES.map((name) => fileSizeOrZero(inAppDir(name)))),
    // The user may have moved the projects to another folder in here.
    getDirectorySizeExcluding(appDir, [...NAMED_ENTRIES, relative(appDir, projectsDir)]),
  ]);
  const { projectAssets, zeravurarusCache } = projects;
  const appCategories: AppCategory[] = [
    {
      id: 'projects',
      sizeBytes: sumOf(projectAssets.map(({ sizeBytes }) => sizeBytes)),
      count: projectAssets.length,
    },
    { id: 'memoryDb', sizeBytes: fileBytes },
    { id: 'skills', ...skills },
    { id: 'models', ...models },
    { id: 'settings', sizeBytes: sumOf(settings), count: settings.filter((size) => size > 0).length },
    { id: 'output', ...output },
    { id: 'legacyChats', ...chats, deprecated: true },
    { id: 'other', sizeBytes: other },
  ];
  // Divides the given file size among the contents of the database, instead of measuring the files
  // again.
  const { categories, workflowSnapshots } = measureMemoryDb(database, fileBytes);
  return {
    appDir,
    totalBytes: sumOf(appCategories.map(({ sizeBytes }) => sizeBytes)),
    scannedAt,
    appCategories,
    projectAssets,
    zeravurarusCache,
    workflowSnapshots,
    memoryDb: { path: memoryDbPath, fileBytes, categories },
  };
}

/**
 * The size covers everything in the folder, but the count only its direct subfolders, one for each
 * skill.
 */
async function measureSkills(folder: string) {
  return { sizeBytes: await getDirectorySize(folder), count: (await listFolders(folder)).length };
}

/**
 * Nested files count too: `models/deep/a` with two bytes gives size 2 and count 1.
 */
async function measureFiles(folder: string) {
  const files = await listFiles(folder);
  return { sizeBytes: sumOf(files.map(({ bytes }) => bytes)), count: files.length };
}
