import { realpathSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';

/** Whether `path` is `root` or lies below it, compared by whole segments (no links followed). */
export function isInside(root: string, path: string): boolean {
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
  if (path.includes('\0') || !isInside(resolve(root), target)) return undefined;
  return isInside(followLinks(resolve(root)), followLinks(target)) ? target : undefined;
}

function followLinks(path: string): string {
  try {
    return realpathSync(path);
  } catch {
    const parent = dirname(path);
    return parent === path ? path : join(followLinks(parent), basename(path));
  }
}
