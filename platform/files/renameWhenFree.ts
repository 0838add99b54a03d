import { randomUUID } from 'node:crypto';
import { rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** What Windows answers while somebody has one of the two open: a player, a virus scanner, the search index. */
const IN_USE = ['EPERM', 'EACCES', 'EBUSY'];
/** As a rule they let go at once; a second and a half is no passing look any more. */
const PAUSES_MS = [10, 20, 40, 80, 160, 320, 640];

/** Renames a file or folder, a file also in the place of another. Waits for a moment where the system says "in use". */
export async function renameWhenFree(
  from: string,
  to: string,
  { platform = process.platform, move = rename } = {},
): Promise<void> {
  if (platform !== 'win32') return move(from, to);
  for (let attempt = 0; ; attempt++) {
    try {
      return await move(from, to);
    } catch (error) {
      if (!IN_USE.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
      const pause = PAUSES_MS[attempt];
      if (pause) await sleep(pause);
      else if (await replaceOpenFile(from, to, move)) return;
      // The code alone would say that the user lacks a right.
      else throw Object.assign(error as Error, { code: 'EBUSY' });
    }
  }
}

/**
 * A film that one of our windows shows stays open as long as the window does. Windows lets no other file take its
 * place, but lets it be renamed. Answers whether that has helped; if not, all is as before.
 */
async function replaceOpenFile(from: string, to: string, move: typeof rename): Promise<boolean> {
  const aside = join(dirname(to), `.${randomUUID()}.tmp`);
  try {
    if (!(await stat(to)).isFile()) return false;
    await move(to, aside);
  } catch {
    return false;
  }
  try {
    await move(from, to);
  } catch {
    await move(aside, to);
    return false;
  }
  await rm(aside, { force: true }).catch(() => undefined); // else it goes with the other leftovers
  return true;
}
