import { existsSync } from 'node:fs';
import { readdir, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { setImmediate as yieldToOthers } from 'node:timers/promises';
import type { ProjectRecord } from '../../common/project';
import { readRegularTextSync } from '../../platform/files';
import { ensureProjectDirs, getProjectsDir } from '../folders';
import { findForeignApprovals, withOwnApprovals } from './autoApproval';
import { newestFirst } from './files/newestFirst';
import {
  assertSafePathSegment,
  getProjectDir,
  LONGEST_RECORD,
  resolveProjectJson,
} from './record/projectPaths';
import {
  DELETED_MARKER,
  parseProjectRecord,
  readProjectById,
  readProjectIfNotDeleted,
  withProjectLock,
  writeProjectJson,
} from './record/projectRecord';
import { withShortTexts } from './record/withShortTexts';
import { isRemovedFolder } from './removedFolders';

/** Folders read in one go, before anything else gets its turn. */
const BATCH = 50;

/** Every project that is not in the bin, newest first. Folders without a readable record are left out. */
export async function listProjects(): Promise<ProjectRecord[]> {
  await ensureProjectDirs();
  const entries = await readdir(getProjectsDir(), { withFileTypes: true });
  const folders = entries
    .filter((entry) => entry.isDirectory() && !isRemovedFolder(entry.name))
    .map(({ name }) => name);
  // A copied folder holds the id of its original.
  const byId = new Map<string, ProjectRecord>();
  for (let at = 0; at < folders.length; at += BATCH) {
    const batch = folders.slice(at, at + BATCH).map((folder) => [folder, readAtOnce(folder)] as const);
    for (const [folder, stored] of batch) {
      const project = stored && (await bringUpToDate(folder, stored));
      if (project) byId.set(project.id, project);
    }
    await yieldToOthers();
  }
  await endForeignApprovals([...byId.values()]);
  const projects = (await withOwnApprovals([...byId.values()])).map(withShortTexts);
  return projects.sort(newestFirst(({ updatedAt, createdAt }) => updatedAt || createdAt || ''));
}

/** Synchronous on purpose: through the thread pool, a thousand small files take ten times as long. */
function readAtOnce(folder: string): ProjectRecord | null {
  try {
    if (existsSync(join(getProjectDir(folder), DELETED_MARKER))) return null;
    return parseProjectRecord(readRegularTextSync(resolveProjectJson(folder), LONGEST_RECORD), folder);
  } catch {
    return null;
  }
}

async function bringUpToDate(folder: string, stored: ProjectRecord): Promise<ProjectRecord | null> {
  const project = stored.id === folder ? stored : await reconcileProjectFolderName(folder, stored);
  if (!project || project.projectType) return project;
  // On a disk that cannot be written neither type nor folder name changes, and the project is listed all the same.
  const typed = await ensureProjectType(project.id).catch(() => null);
  return typed ?? { ...project, projectType: 'general' };
}

/** Folders of older projects are named after their title: they are moved to the id, the name that all else expects. */
async function reconcileProjectFolderName(
  folder: string,
  project: ProjectRecord,
): Promise<ProjectRecord | null> {
  try {
    assertSafePathSegment(project.id, 'projectId');
  } catch {
    return null;
  }
  if (await readProjectById(project.id)) return readProjectIfNotDeleted(project.id);
  await rename(getProjectDir(folder), getProjectDir(project.id)).catch(() => undefined);
  return project;
}

/**
 * A project from somewhere else asks before it acts, as a new one does, until the user tells it not to. Its file says so
 * as well, for an installation that does not know it yet.
 */
async function endForeignApprovals(projects: readonly ProjectRecord[]): Promise<void> {
  const foreign = await findForeignApprovals(projects).catch((error) => {
    console.error('[Projects] Not known which projects may approve by themselves:', error);
    return [];
  });
  for (const { id } of foreign) {
    await withProjectLock(id, async () => {
      const asking = await readProjectById(id);
      if (asking) await writeProjectJson(asking);
    }).catch((error) => console.error(`[Projects] ${id} still says that it approves by itself:`, error));
  }
}

function ensureProjectType(projectId: string): Promise<ProjectRecord | null> {
  return withProjectLock(projectId, async () => {
    const project = await readProjectById(projectId);
    if (!project || project.projectType) return project;
    const typed: ProjectRecord = { ...project, projectType: 'general' };
    await writeProjectJson(typed);
    return typed;
  });
}
