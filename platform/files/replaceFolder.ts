import { readdir, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { makeFolder } from './makeFolder';
import { renameWhenFree } from './renameWhenFree';
import { withKeyedLock } from './withKeyedLock';

/** Fills a new folder and puts it in the place of `target` when it is complete; else `target` stays as it was. */
export function replaceFolder(target: string, fill: (folder: string) => Promise<void>): Promise<void> {
  const { fresh, old } = besides(target);
  return withKeyedLock(`folder:${target}`, async () => {
    await settle(target);
    try {
      await makeFolder(fresh);
      await fill(fresh);
      const hadOld = await exists(target);
      if (hadOld) await renameWhenFree(target, old);
      await renameWhenFree(fresh, target).catch(async (error) => {
        if (hadOld) await rename(old, target);
        throw error;
      });
    } finally {
      await settle(target).catch(() => undefined);
    }
  });
}

/** Removes a folder, if there is one. A program that is killed meanwhile leaves all of it in its place, or nothing. */
export function removeFolder(target: string): Promise<void> {
  const { fresh } = besides(target);
  return withKeyedLock(`folder:${target}`, async () => {
    await settle(target);
    await renameWhenFree(target, fresh).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error;
    });
    await rm(fresh, { recursive: true, force: true, maxRetries: 5 });
  });
}

/**
 * To be called at the start, for a folder whose folders are replaced: a program that was killed between taking one away
 * and putting the new one there has left nothing in its place. Never fails.
 */
export async function putBackFolders(parent: string): Promise<void> {
  const names = await readdir(parent).catch(() => []);
  const left = new Set(names.flatMap((name) => /^\.(.+)\.(?:new|old)$/.exec(name)?.[1] ?? []));
  for (const name of left) {
    const target = join(parent, name);
    await withKeyedLock(`folder:${target}`, () => settle(target)).catch((error) =>
      console.warn('[files] A folder cannot be put back:', error),
    );
  }
}

/** Of what a try has left beside a folder, the older one takes its place again where there is none. */
async function settle(target: string): Promise<void> {
  const { fresh, old } = besides(target);
  if ((await exists(old)) && !(await exists(target))) await renameWhenFree(old, target);
  await Promise.all([fresh, old].map((folder) => rm(folder, { recursive: true, force: true })));
}

function besides(target: string): { fresh: string; old: string } {
  const beside = join(dirname(target), `.${basename(target)}`);
  return { fresh: `${beside}.new`, old: `${beside}.old` };
}

function exists(path: string): Promise<boolean> {
  return stat(path).then(
    () => true,
    () => false,
  );
}
