import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** The folder that the studio's settings name. */
export async function speechModelFolder(): Promise<string> {
  const user = process.env.HOME || homedir();
  const home = join(user, '.tessaloom');
  try {
    const text = await readFile(join(home, 'settings.json'), 'utf8');
    // The sign with which some editors begin a file.
    const settings = JSON.parse(text.replace(/^\uFEFF/, ''));
    const path = settings.localAsr?.modelPath;
    if (typeof path === 'string' && path.trim()) return path.replace(/^~(?=[/\\]|$)/, () => user);
  } catch {
    // No settings yet.
  }
  return join(home, 'models');
}
