import { existsSync, renameSync } from 'node:fs';
import { lstat, readdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { placeForEarlierFilm } from '../../../media';
import { isAlive, isTemporary } from '../running';

/** Where the film grows until it is whole. The studio's file watcher passes over names that end so. */
export function unfinishedName(output: string): string {
  return isTemporary(join(dirname(output), `${stemOf(output)}.${process.pid}.tmp`));
}

function stemOf(output: string): string {
  return basename(output, extname(output));
}

/** Puts the finished film, a file or a folder of pictures, in the place of whatever stands there. */
export async function publish(finished: string, output: string, format = 'mp4'): Promise<void> {
  const kept = placeForEarlierFilm(output, format);
  const aside = kept ?? join(dirname(output), `${stemOf(output)}.${process.pid}.old.tmp`);
  const deadline = Date.now() + 1000;
  for (;;) {
    try {
      const [fresh, old] = await Promise.all([lstat(finished), lstat(output).catch(() => undefined)]);
      if (kept || fresh.isDirectory() || old?.isDirectory()) swap(finished, output, aside);
      else await rename(finished, output);
      break;
    } catch (error) {
      // On some systems a film that is open in a player cannot be replaced at once.
      if (Date.now() > deadline) throw error;
      await new Promise((done) => setTimeout(done, 100));
    }
  }
  // Only now: should the swap fail half-way, this is the earlier film.
  if (!kept) await rm(isTemporary(aside), { recursive: true, force: true });
}

/**
 * A folder cannot be renamed over another thing, so the old one steps aside first. Both steps are taken at a stretch:
 * a stop in between would leave no film.
 */
function swap(finished: string, output: string, aside: string): void {
  const hadOld = existsSync(output);
  if (hadOld) renameSync(output, aside);
  try {
    renameSync(finished, output);
  } catch (error) {
    if (hadOld) renameSync(aside, output);
    throw error;
  }
}

/**
 * Removes what renders that were killed left beside the output, and what bears the name that this one will write to: an
 * earlier process may have had its number, and a stranger's project may hold a link there.
 */
export async function removeLeftovers(output: string): Promise<void> {
  const folder = dirname(output);
  const names = await readdir(folder).catch(() => []);
  for (const name of names) {
    const rest = name.startsWith(`${stemOf(output)}.`) ? name.slice(stemOf(output).length) : '';
    const [, pid, old] = /^\.(\d+)(\.old)?\.tmp$/.exec(rest) ?? [];
    if (!pid || (Number(pid) !== process.pid && isAlive(Number(pid)))) continue;
    // Killed in the midst of a swap: the earlier film is still here.
    const isLost = old && !(await lstat(output).catch(() => undefined));
    if (isLost) await rename(join(folder, name), output);
    else await rm(join(folder, name), { recursive: true, force: true });
  }
}
