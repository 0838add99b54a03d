import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** As `putInPlace` names its temporary files, and as media are called while they are made: `.<id>.mp4`. */
const TEMPORARY_FILE = /^\.[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\.\w+$/;
/** A younger one may still be written. */
const OLD_MS = 3_600_000;

/** Deletes the temporary files that killed programs have left below a folder. Never fails. */
export async function removeLeftovers(folder: string, now = Date.now()): Promise<void> {
  const names = await readdir(folder, { recursive: true }).catch(() => []);
  for (const name of names.filter((path) => TEMPORARY_FILE.test(path.split(/[/\\]/).at(-1)!))) {
    const file = join(folder, name);
    const age = await stat(file).then(
      ({ mtimeMs }) => now - mtimeMs,
      () => 0,
    );
    if (age > OLD_MS) await rm(file, { force: true }).catch(() => undefined);
  }
}
