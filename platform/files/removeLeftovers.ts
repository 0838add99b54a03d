import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** As `putInPlace` names its temporary files, and as media are called while they are made: `.<id>.mp4`. */
const TEMPORARY_FILE = /^\.[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\.\w+$/;
/** A younger one may still be written. */
const OLD_MS = 3_600_000;

/** Deletes the temporary files that killed programs have left below a folder, links not followed. Never fails. */
export async function removeLeftovers(folder: string, now = Date.now()): Promise<void> {
  // Only with types, the walk leaves links alone.
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  for (const { name, parentPath } of entries.filter((entry) => TEMPORARY_FILE.test(entry.name))) {
    const file = join(parentPath, name);
    const age = await stat(file).then(
      ({ mtimeMs }) => now - mtimeMs,
      () => 0,
    );
    if (age > OLD_MS) await rm(file, { force: true }).catch(() => undefined);
  }
}
