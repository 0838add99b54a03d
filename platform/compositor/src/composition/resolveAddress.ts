import { realpathSync, statSync } from 'node:fs';
import { extname, isAbsolute, join, posix } from 'node:path';
import { fileURLToPath } from 'node:url';
import { resolveInside } from '../../../files';
import type { Workspace } from './Workspace';

/** Where the thing is that a page names. */
export type Place =
  | { kind: 'file'; file: string }
  | { kind: 'remote'; url: string }
  /** Carried in the address itself, or no address at all. */
  | { kind: 'inline' }
  | { kind: 'missing'; reason: string };

const PROJECT_ID = /^[A-Za-z0-9][A-Za-z0-9._-]*$/;
const MEDIA =
  /^\.(png|jpe?g|webp|gif|svg|avif|bmp|mp4|m4v|mov|webm|mkv|avi|mp3|wav|flac|m4a|aac|ogg|oga|opus|aiff?)$/;

/** The one reading of addresses, for lint, info, render and preview alike. */
export function resolveAddress(workspace: Workspace, address: string): Place {
  const text = address.trim();
  const scheme = /^([a-z][a-z0-9+.-]+):/i.exec(text)?.[1]?.toLowerCase();
  if (!text || text.startsWith('#')) return { kind: 'inline' };
  switch (scheme) {
    case undefined:
      return text.startsWith('//') ? { kind: 'remote', url: `https:${text}` } : localPlace(workspace, text);
    case 'data':
    case 'blob':
    case 'about':
    case 'javascript':
      return { kind: 'inline' };
    case 'http':
    case 'https':
      return webPlace(text);
    case 'file':
      return mediaFile(attempt(() => fileURLToPath(text)) ?? text);
    case 'asset':
    case 'projectfile':
      return projectPlace(workspace, text, scheme);
    default:
      return { kind: 'missing', reason: `addresses that begin with "${scheme}:" cannot be read` };
  }
}

export function isWebAddress(address: string): boolean {
  return /^\s*(https?:)?\/\//i.test(address);
}

/** A path within the workspace; an episode also reaches the files of its series. */
export function findInWorkspace(workspace: Workspace, path: string): string | undefined {
  // As in a browser, "../" stops at the root.
  const inside = posix.normalize(`/${path.replaceAll('\\', '/')}`).slice(1);
  for (const root of new Set([workspace.root, workspace.project])) {
    const file = resolveInside(root, inside);
    if (file && isFile(file)) return file;
  }
  return undefined;
}

function localPlace(workspace: Workspace, text: string): Place {
  const plain = text.replace(/[?#].*$/s, '');
  const decoded = attempt(() => decodeURIComponent(plain)) ?? plain;
  for (const path of new Set([decoded, plain, text])) {
    const file = findInWorkspace(workspace, path);
    if (file) return { kind: 'file', file };
  }
  if (isAbsolute(decoded)) return mediaFile(decoded);
  return { kind: 'missing', reason: 'there is no such file' };
}

/** A file outside the workspace: only pictures, sounds and videos, whatever else the disk holds and a link calls one. */
function mediaFile(path: string): Place {
  const file = attempt(() => realpathSync(path)) ?? path;
  if (!MEDIA.test(extname(file).toLowerCase())) {
    return { kind: 'missing', reason: 'outside the workspace only media files can be used' };
  }
  return isFile(path) ? { kind: 'file', file: path } : { kind: 'missing', reason: 'there is no such file' };
}

function webPlace(text: string): Place {
  const url = attempt(() => new URL(text));
  if (!url) return { kind: 'missing', reason: 'the address cannot be read' };
  // The studio's own server of local files, which has a name below "localhost" too: read the file itself.
  const path = url.searchParams.get('path');
  if (/^(127\.0\.0\.1|(.+\.)?localhost)$/.test(url.hostname) && path) return mediaFile(path);
  return { kind: 'remote', url: url.href };
}

function projectPlace(workspace: Workspace, text: string, scheme: 'asset' | 'projectfile'): Place {
  const url = attempt(() => new URL(text));
  const id = url && attempt(() => decodeURIComponent(url.host));
  const segments = url && attempt(() => url.pathname.split('/').filter(Boolean).map(decodeURIComponent));
  if (!id || !PROJECT_ID.test(id) || !segments?.length) {
    return { kind: 'missing', reason: 'the address cannot be read' };
  }
  if (segments.some((segment) => segment === '.' || segment === '..' || /[/\\]/.test(segment))) {
    return { kind: 'missing', reason: 'the address leaves its project' };
  }
  const path = pathInProject(scheme, segments);
  const project = join(workspace.projects, id);
  const file = path && resolveInside(project, path);
  // Another project is a place outside like any other.
  if (file && project !== workspace.project) return mediaFile(file);
  return file && isFile(file) ? { kind: 'file', file } : { kind: 'missing', reason: 'there is no such file' };
}

function pathInProject(scheme: 'asset' | 'projectfile', segments: string[]): string | undefined {
  if (scheme === 'projectfile') return join(...segments);
  const [first, episode = '', ...rest] = segments;
  if (first !== 'episodes') return join('assets', ...segments);
  // An episode's address names the kind of file too: "episodes/ep-001/images/a.png".
  return rest.length > 1 ? join('episodes', episode, 'assets', ...rest) : undefined;
}

function isFile(path: string): boolean {
  return attempt(() => statSync(path).isFile()) ?? false;
}

function attempt<Result>(work: () => Result): Result | undefined {
  try {
    return work();
  } catch {
    return undefined;
  }
}
