import { accessSync, existsSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { messageOf } from '../../../common/errors';
import { fitForWindows, toSlashes } from '../../../common/paths';
import { episodeOf, type Place, placeOf } from '../../../common/project';
import { isSeriesWorkspace, type SeriesFields } from '../../../common/series';
import { isPathInside, resolveInside } from '../../../platform/files';
import { getProjectsDir } from '../../folders';
import { translateMain } from '../../requests';

export const PROJECT_FILE_NAME = 'project.json';
/** In bytes. All projects are read for the home page. */
export const LONGEST_RECORD = 50e6;

export function getProjectDir(projectId: string): string {
  return join(getProjectsDir(), projectId);
}

/** The folder that holds the canvas, the composition and the media of a place; throws when a link leads it out. */
export function folderOf(place: Place, projectsDir = getProjectsDir()): string {
  const { projectId } = place;
  if (!projectId || /[/\\]|\.\./.test(projectId)) throw new Error(`Invalid projectId: ${projectId}`);
  const episodeId = episodeOf(place);
  const folder = join(projectsDir, projectId);
  return episodeId ? insideOrThrow([folder], join('episodes', episodeId)) : folder;
}

export function getProjectJsonPath(projectId: string): string {
  return join(getProjectDir(projectId), PROJECT_FILE_NAME);
}

/** The same for whoever reads it; throws for a link that leads out. */
export function resolveProjectJson(projectId: string): string {
  return resolveInWorkspace(getProjectDir(projectId), PROJECT_FILE_NAME);
}

/** Refuses an id that names the projects folder itself or anything outside it. */
export function assertSafeProjectId(projectId: string): void {
  if (typeof projectId !== 'string' || projectId.trim() === '') throw new Error('Invalid projectId: empty');
  const way = relative(getProjectsDir(), resolve(getProjectsDir(), projectId));
  if (way === '' || way.startsWith('..') || isAbsolute(way) || projectId.includes('\0')) {
    throw new Error(`Invalid projectId: ${projectId}`);
  }
}

/**
 * A name that becomes one part of a path; throws "Invalid <what>" for anything that could be more than that, and for
 * what the system cannot have as a name.
 */
export function assertSafePathSegment(value: unknown, what: string, platform = process.platform): string {
  const segment = typeof value === 'string' ? value.trim() : '';
  const isPossible =
    platform !== 'win32' || (!/[<>:"|?*\p{Cc}]/u.test(segment) && fitForWindows(segment) === segment);
  if (['', '.', '..'].includes(segment) || /[/\\\0]/.test(segment) || !isPossible) {
    throw new Error(`Invalid ${what}`);
  }
  return segment;
}

/**
 * The project-relative form of a path that a window or a model names in one of several ways:
 * script.md, /script.md, <id>/script.md and the absolute path all give script.md.
 */
export function normalizePath(path: string, projectId?: string): string {
  const projectsDir = toSlashes(getProjectsDir()).replace(/\/+$/, '');
  let rest = toSlashes(path);
  if (rest === projectsDir || rest.startsWith(`${projectsDir}/`)) rest = rest.slice(projectsDir.length);
  rest = rest.replace(/^\/+/, '');
  return projectId && rest.startsWith(`${projectId}/`) ? rest.slice(projectId.length + 1) : rest;
}

/** The absolute path of a project's file; throws when it would leave the project, by ".." or by a link. */
export function resolveSafePath(projectId: string, path: string): string {
  assertSafeProjectId(projectId);
  return insideOrThrow([getProjectDir(projectId)], normalizePath(path, projectId), path);
}

/** The same for a path that names its project itself. */
export function resolveInProjects(path: string): string {
  const projects = getProjectsDir();
  const file = insideOrThrow([projects], path);
  const [projectId = ''] = relative(projects, file).split(sep);
  return insideOrThrow([join(projects, projectId)], file, path);
}

/**
 * The same for whoever has only the folder of a project or of one of its episodes, which may share files with its series.
 * A project can come from anybody: ask for the very path that is written, listed, moved or deleted.
 */
export function resolveInWorkspace(workspace: string, ...path: string[]): string {
  const series = dirname(dirname(workspace));
  const isEpisode =
    basename(dirname(workspace)) === 'episodes' && existsSync(join(series, PROJECT_FILE_NAME));
  return insideOrThrow([isEpisode ? series : workspace], resolve(workspace, ...path));
}

export interface ProjectScope extends SeriesFields {
  episodeId?: string;
}

/**
 * The absolute path of a file of an episode. A relative path counts from the episode's folder and may hold no "..";
 * an absolute one may also name a file of the whole series. Without an episode it is `resolveSafePath`.
 */
export function resolveScopedSafePath(projectId: string, path: string, scope: ProjectScope): string {
  assertSafeProjectId(projectId);
  const { episodeId } = scope;
  if (!episodeId || !isSeriesWorkspace(scope)) return resolveSafePath(projectId, path);
  const root = folderOf(placeOf({ ...scope, id: projectId }, episodeId));
  if (isAbsolute(path)) return insideOrThrow([root, getProjectDir(projectId)], path, path);
  const rest = toSlashes(path).replace(/^\/+/, '');
  if (rest.includes('..')) throw new Error(`Path traversal detected: ${path}`);
  return insideOrThrow([root], rest, path);
}

/** Of a path that a link leads out of its project, or to a disk that is away. */
export class LeadsOut extends Error {}

function assertReachable(root: string): void {
  try {
    accessSync(root);
  } catch (error) {
    const projects = getProjectsDir();
    const folder = existsSync(projects) ? root : projects;
    throw new LeadsOut(translateMain('projects.folderMissing', { folder, message: messageOf(error) }));
  }
}

function insideOrThrow(roots: string[], path: string, asGiven = path): string {
  for (const root of roots) {
    const inside = resolveInside(root, path);
    if (inside) return inside;
  }
  const target = resolve(roots[0] ?? sep, path);
  const root = roots.find((one) => isPathInside(one, target));
  // A possible name that stays inside: a link is the reason, which the user could not guess.
  const inProject = root && toSlashes(relative(root, target));
  if (inProject && !/[\0:]/.test(inProject)) {
    assertReachable(root);
    throw new LeadsOut(translateMain('projects.leadsOut', { path: inProject }));
  }
  throw new Error(`Path traversal detected: ${asGiven} → ${target}`);
}
