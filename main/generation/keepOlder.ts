import { existsSync } from 'node:fs';
import { link, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { messageOf } from '../../common/errors';
import { isDiskFull } from '../../platform/database';
import { copyFileAtomic, fingerprintOf, putBesideOthers, renameWhenFree } from '../../platform/files';

const olderName = (file: string) => `older-${basename(file)}`;
const olderPlace = (file: string) => join(dirname(file), olderName(file));

/**
 * Keeps a paid picture that a new one is about to replace, beside it and beside all that were kept before. Where that fails
 * the new one counts.
 */
export async function keepOlderPicture(file: string): Promise<void> {
  if (!existsSync(file)) return;
  await putBesideOthers(dirname(file), olderName(file), (place) => copyFileAtomic(file, place)).catch(
    noteLoss,
  );
}

/**
 * The same for a film, in place of the one that was kept before: films are large. Takes no room but that of the film. One
 * that is fetched once more, since the program had died over it, replaces nothing.
 */
export async function keepOlderFilm(file: string, newer: string): Promise<void> {
  if (!existsSync(file)) return;
  const older = olderPlace(file);
  const second = join(dirname(file), `.${olderName(file)}.tmp`);
  try {
    if ((await fingerprintOf(file)) === (await fingerprintOf(newer))) return;
    await rm(second, { force: true });
    // A second name for the same film: it is there all the time. Some disks know no such names.
    await link(file, second).catch(() => copyFileAtomic(file, second));
    await renameWhenFree(second, older);
  } catch (error) {
    noteLoss(error);
  } finally {
    // It stays where both names already mean the same film.
    await rm(second, { force: true }).catch(() => undefined);
  }
}

/** Fetches a film to its place. Where it finds no room, the one that was kept before gives way. */
export async function fetchOverOlder(file: string, fetch: () => Promise<void>): Promise<void> {
  try {
    await fetch();
  } catch (error) {
    if (!isDiskFull(error) || !existsSync(olderPlace(file))) throw error;
    await rm(olderPlace(file), { force: true });
    await fetch();
  }
}

function noteLoss(error: unknown): void {
  console.warn('[generation] The older medium is not kept:', messageOf(error));
}
