import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { isDiskFull } from '../../platform/database';
import { renameWhenFree } from '../../platform/files';

const REMOVED = /^\.removed-[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

/** Whether a folder among the projects is one that is being deleted for good. */
export const isRemovedFolder = (name: string): boolean => REMOVED.test(name);

/**
 * Takes folders of projects out of their place, all or none: where a file of theirs is in use it fails. Answers where
 * they are now; nothing when the disk has no room for as much as a new name.
 */
export async function setAside(folders: readonly string[]): Promise<string[] | undefined> {
  const moved: { from: string; to: string }[] = [];
  try {
    for (const from of folders) {
      const to = join(dirname(from), `.removed-${randomUUID()}`);
      await renameWhenFree(from, to);
      moved.push({ from, to });
    }
  } catch (error) {
    for (const { from, to } of moved.reverse()) await renameWhenFree(to, from);
    if (isDiskFull(error)) return undefined;
    throw error;
  }
  return moved.map(({ to }) => to);
}

/** Removes a folder with all that is in it. Answers why something of it is left, if so. */
export async function removeWhole(folder: string): Promise<unknown> {
  const remove = () => rm(folder, { recursive: true, force: true });
  // A second try is enough for a virus scanner. `maxRetries` would count anew in each folder of it.
  return remove()
    .catch(async () => {
      await sleep(1000);
      await remove();
    })
    .then(
      () => undefined,
      (error) => error,
    );
}
