import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** The folder that the studio's settings name. */
export async function speechModelFolder(): Promise<string> {
  const home = join(homedir(), '.tessaloom');
  try {
    const settings = JSON.parse(await readFile(join(home, 'settings.json'), 'utf8'));
    const path = settings.localAsr?.modelPath;
    if (typeof path === 'string' && path.trim()) return path.replace(/^~(?=[/\\]|$)/, homedir());
  } catch {
    // No settings yet.
  }
  return join(home, 'models');
}
