import { existsSync } from 'node:fs';
import { access } from 'node:fs/promises';
import { join } from 'node:path';
import { isPlainObject, isTooDeep, parseJson } from '../../../common/json';
import {
  normalizeComplianceList,
  normalizePublishPlatforms,
  type ProjectRecord,
} from '../../../common/project';
import { completeEpisodes, findEpisode, inferSeriesMode } from '../../../common/series';
import { readRegularText, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import { translateMain } from '../../requests';
import { withOwnApprovals } from '../autoApproval';
import {
  assertSafeProjectId,
  getProjectDir,
  getProjectJsonPath,
  LONGEST_RECORD,
  resolveProjectJson,
  resolveSafePath,
  resolveScopedSafePath,
} from './projectPaths';

/** Lies in the folder of a project that the user has put into the bin. */
export const DELETED_MARKER = '.deleted';

/** Agents and users write the file, too: a number or a list in place of one of these would end every window. */
const SHOWN_TEXTS = [
  'projectType',
  'description',
  'aspectRatio',
  'visualSpecAspectRatio',
  'createdAt',
  'updatedAt',
] as const;

/** The record as every reader sees it; fields this function does not name stay as stored, in their order. */
function normalizeProjectRecord(written: ProjectRecord): ProjectRecord {
  const stored = written.episodes ? { ...written, episodes: completeEpisodes(written.episodes) } : written;
  const texts = SHOWN_TEXTS.map((key) => [key, toText(stored[key])] as const);
  const project: ProjectRecord = {
    ...stored,
    ...Object.fromEntries(texts),
    topic: toText(stored.topic) || stored.id,
    seriesMode: inferSeriesMode(stored),
    activeEpisodeId: findEpisode(stored, stored.activeEpisodeId)?.id,
    publishPlatform: normalizePublishPlatforms(stored.publishPlatform),
    tvcCompliance: normalizeComplianceList(stored.tvcCompliance),
  };
  for (const key of [...SHOWN_TEXTS, 'activeEpisodeId', 'publishPlatform', 'tvcCompliance'] as const) {
    if (project[key] === undefined) delete (project as Partial<ProjectRecord>)[key];
  }
  return project;
}

/** Drops nothing: the record is written back as it was read. */
function toText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : JSON.stringify(value ?? undefined);
}

/** Reads project.json; a missing or damaged file throws. */
export async function readNormalizedProject(projectId: string): Promise<ProjectRecord> {
  assertSafeProjectId(projectId);
  const text = await readRegularText(resolveProjectJson(projectId), LONGEST_RECORD);
  const [project] = await withOwnApprovals([parseProjectRecord(text, projectId)]);
  return project!;
}

export function parseProjectRecord(text: string, projectId: string): ProjectRecord {
  const stored: unknown = parseJson(text);
  if (!isPlainObject(stored) || !Array.isArray(stored.episodes ?? [])) {
    throw new Error(`project.json of ${projectId} holds no project`);
  }
  if (isTooDeep(stored)) throw new Error(`project.json of ${projectId} is nested too deep`);
  return normalizeProjectRecord(stored as unknown as ProjectRecord);
}

/** Reads project.json; null when there is none to be read. */
export async function readProjectById(projectId: string): Promise<ProjectRecord | null> {
  return readNormalizedProject(projectId).catch(() => null);
}

export async function readProjectIfNotDeleted(projectId: string): Promise<ProjectRecord | null> {
  return existsSync(join(getProjectDir(projectId), DELETED_MARKER)) ? null : readProjectById(projectId);
}

/** For whoever writes late: a file must not bring the folder of a deleted project back. */
export function assertProjectFolder(projectId: string): Promise<void> {
  return assertFolder(getProjectDir(projectId));
}

/** The same for the folder of a project or an episode. */
export async function assertFolder(folder: string): Promise<void> {
  await access(folder).catch(() => {
    throw new Error(translateMain('projects.gone'));
  });
}

/**
 * Writes project.json. Whoever read the record to change it holds `withProjectLock` from the reading to here,
 * else a change made meanwhile is lost.
 */
export async function writeProjectJson(project: ProjectRecord): Promise<void> {
  assertSafeProjectId(project.id);
  await writeJsonAtomic(getProjectJsonPath(project.id), project);
}

export function withBumpedUpdatedAt(project: ProjectRecord, now = new Date().toISOString()): ProjectRecord {
  return { ...project, updatedAt: now };
}

/** Runs changes of one project one after the other. Not re-entrant: never ask for it inside itself. */
export function withProjectLock<Result>(
  projectId: string,
  work: () => Promise<Result> | Result,
): Promise<Result> {
  return withKeyedLock(`project:${projectId}`, work);
}

/**
 * The absolute path of a file that a request names. Without an episode it counts from the project's own folder, as the
 * lists of documents and addresses stored long ago do; windows have to say so (`NamedPlace`).
 */
export async function resolveProjectFilePath(
  projectId: string,
  path: string,
  episodeId?: string,
): Promise<string> {
  if (!episodeId) return resolveSafePath(projectId, path);
  return resolveScopedSafePath(projectId, path, { ...(await readNormalizedProject(projectId)), episodeId });
}
