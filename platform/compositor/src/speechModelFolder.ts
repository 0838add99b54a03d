import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expandHome, homeFolder } from '../../files/homeFolder';

/** The folder that the studio's settings name. */
export async function speechModelFolder(): Promise<string> {
  const home = join(homeFolder(), '.tessaloom');
  try {
    const text = await readFile(join(home, 'settings.json'), 'utf8');
    // The sign with which some editors begin a file.
    const settings = JSON.parse(text.replace(/^\uFEFF/, ''));
    const path = settings.localAsr?.modelPath;
    if (typeof path === 'string' && path.trim()) return expandHome(path);
  } catch {
    // No settings yet.
  }
  return join(home, 'models');
}
