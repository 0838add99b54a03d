import { readFile } from 'node:fs/promises';

/** The text of a file; nothing when there is none. Any other failure to read it is raised. */
export async function readTextIfThere(file: string): Promise<string | undefined> {
  try {
    return await readFile(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}
