import { existsSync } from 'node:fs';
import * as systemPaths from 'node:path';

/** Those of this machine when left out. */
interface Surroundings {
  platform?: NodeJS.Platform;
  exists?: (path: string) => boolean;
  paths?: Pick<typeof systemPaths, 'delimiter' | 'isAbsolute' | 'join'>;
}

/**
 * The full path of a program on the search path. By its bare name, Windows would look for it in the working folder
 * first, and that may hold the files of a stranger.
 */
export function findOnPath(
  name: string,
  search = process.env.PATH ?? '',
  { platform = process.platform, exists = existsSync, paths = systemPaths }: Surroundings = {},
): string | undefined {
  const file = platform === 'win32' && !/\.exe$/i.test(name) ? `${name}.exe` : name;
  // A relative folder would lie in the working folder, too.
  const folders = search
    .split(paths.delimiter)
    .map((folder) => folder.replace(/^"(.*)"$/, '$1'))
    .filter(paths.isAbsolute);
  return folders.map((folder) => paths.join(folder, file)).find(exists);
}
