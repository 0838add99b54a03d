import { readlinkSync, realpathSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';

/** Whether `path` is `root` or lies below it, compared by whole segments (no links followed). */
export function isPathInside(root: string, path: string): boolean {
  const way = relative(root, path);
  // On Windows the way to another drive is an absolute path.
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/**
 * The one road from a named path to the disk: resolves `path` against `root`, follows links, and
 * answers undefined when the result leaves `root`. The path need not exist; its nearest existing folder is checked.
 */
export function resolveInside(root: string, path: string): string | undefined {
  const target = resolve(root, path);
  if (path.includes('\0') || !isPathInside(resolve(root), target)) return undefined;
  const [realRoot, realTarget] = [followLinks(resolve(root)), followLinks(target)];
  return realRoot && realTarget && isPathInside(realRoot, realTarget) ? target : undefined;
}

/** Nothing for a link whose end is missing: what is written through it appears there, wherever that is. */
function followLinks(path: string): string | undefined {
  try {
    return realpathSync(path);
  } catch {
    const parent = dirname(path);
    if (parent === path) return path;
    const folder = isLink(path) ? undefined : followLinks(parent);
    return folder && join(folder, basename(path));
  }
}

function isLink(path: string): boolean {
  try {
    readlinkSync(path);
    return true;
  } catch {
    return false;
  }
}
