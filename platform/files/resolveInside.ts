import { readlinkSync, realpathSync } from 'node:fs';
import systemPaths, { basename, dirname, join } from 'node:path';

/** Whether `path` is `root` or lies below it, compared by whole segments (no links followed). */
export function isPathInside(root: string, path: string, paths = systemPaths): boolean {
  const way = paths.relative(root, path);
  // On Windows the way to another drive is an absolute path.
  return way !== '..' && !way.startsWith(`..${paths.sep}`) && !paths.isAbsolute(way);
}

/**
 * The one road from a named path to the disk: resolves `path` against `root`, follows links, and
 * answers undefined when the result leaves `root`. The path need not exist; its nearest existing folder is checked.
 */
export function resolveInside(root: string, path: string, paths = systemPaths): string | undefined {
  const top = paths.resolve(root);
  const target = paths.resolve(top, path);
  if (path.includes('\0') || !isPathInside(top, target, paths)) return undefined;
  // Windows writes "plan: a.md" into a hidden stream of the file "plan", and "a.md::$DATA" is "a.md" itself.
  if (paths.sep === '\\' && paths.relative(top, target).includes(':')) return undefined;
  const [realRoot, realTarget] = [followLinks(top), followLinks(target)];
  return realRoot && realTarget && isPathInside(realRoot, realTarget, paths) ? target : undefined;
}

/** The system's own is several times as fast, and thousands of paths are checked. On Windows it fails on some drives. */
const realPath = process.platform === 'win32' ? realpathSync : realpathSync.native;

/** Nothing for a link whose end is missing: what is written through it appears there, wherever that is. */
function followLinks(path: string): string | undefined {
  try {
    return realPath(path);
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
