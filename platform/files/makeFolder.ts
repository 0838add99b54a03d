import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pathIsDirectory } from './folderSize';

/**
 * Makes a folder with those above it. The `recursive` way of Node.js never ends where the system creates no folders,
 * such as below the places where it mounts drives on demand.
 */
export async function makeFolder(folder: string): Promise<void> {
  try {
    await makeOne(folder);
  } catch (error) {
    const parent = dirname(folder);
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT' || parent === folder) throw error;
    await makeFolder(parent);
    await makeOne(folder);
  }
}

async function makeOne(folder: string): Promise<void> {
  try {
    await mkdir(folder);
  } catch (error) {
    if (!(await pathIsDirectory(folder))) throw error;
  }
}
