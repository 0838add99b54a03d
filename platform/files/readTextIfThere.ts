import { readRegularText } from './readRegularFile';

/** The text of an ordinary file; nothing when there is none. Any other failure to read it is raised. */
export async function readTextIfThere(file: string): Promise<string | undefined> {
  try {
    return await readRegularText(file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw error;
  }
}
