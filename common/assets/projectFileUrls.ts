import { toSlashes } from '../paths';
import { toPageUrl } from './assetUrls';

/** The part of an absolute path below the project's folder; other paths stay as they are. */
export function toProjectRelativePath(projectId: string, path: string): string {
  const plain = toSlashes(path.trim());
  const isAbsolute = /^(\/|[a-z]:)/i.test(plain);
  // The projects may have been moved to a folder of another name.
  const usual = `/projects/${projectId}/`;
  const folder = plain.includes(usual) ? usual : `/${projectId}/`;
  const [, ...below] = plain.split(folder);
  return (isAbsolute && below.join(folder)) || plain;
}

export function toProjectFileUrl(projectId: string, path: string): string {
  return `projectfile://${encodeURIComponent(projectId)}/${toProjectRelativePath(projectId, path)}`;
}

/** The stored address of any file of a project, whatever its name. */
export function buildProjectFileUrl(projectId: string, relativePath: string): string {
  return `projectfile://${[projectId, ...relativePath.split('/')].map(encodeURIComponent).join('/')}`;
}

/** Where a page loads any file of a project from, whatever its name; `path` is relative to the project or absolute. */
export function projectFilePageUrl(projectId: string, path: string): string {
  return toPageUrl(buildProjectFileUrl(projectId, toProjectRelativePath(projectId, path)));
}
