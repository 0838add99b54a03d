import picomatch from 'picomatch';
import { toSlashes } from '../../../common/paths';
import { pathIsDirectory } from '../../../platform/files';
import { resolveToolPath } from '../context/guardPath';

/** The files that a search is limited to. */
export interface WantedFiles {
  /** Where all of them lie, from the project's folder: others are not even read. */
  folder: string;
  /** What their names look like, as far as grep can tell. */
  name?: string;
  /** By its path from the project's folder. */
  isWanted(file: string): boolean;
}

/** "*.md" means files of that name in any folder, "episodes/ep-002/*.md" those of one, "episodes/ep-002" all in it. */
export async function findWantedFiles(projectId: string, include = ''): Promise<WantedFiles> {
  const pattern = toSlashes(include.trim()).replace(/^(?:\.?\/)+|\/+$/g, '');
  if (!pattern || pattern === '.') return { folder: '.', isWanted: () => true };
  const isFolder = (path: string) => pathIsDirectory(resolveToolPath(projectId, path));
  if (await isFolder(pattern)) return { folder: pattern, isWanted: () => true };
  const parts = pattern.split('/');
  const name = parts.pop() ?? '';
  const firstPattern = parts.findIndex((part) => /[*?[\]{}()!]/.test(part));
  const folder = (firstPattern < 0 ? parts : parts.slice(0, firstPattern)).join('/');
  return {
    folder: folder && (await isFolder(folder)) ? folder : '.',
    // grep knows no "{md,json}".
    name: /[{}()!]/.test(name) ? undefined : name,
    // Models leave out folders at the start, too.
    isWanted: picomatch(`**/${pattern}`, { dot: true }),
  };
}
