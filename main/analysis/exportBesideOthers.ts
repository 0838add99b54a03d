import { lstat } from 'node:fs/promises';
import { join, parse } from 'node:path';
import type { Requester } from '../../platform/desktop';
import { makeFolder, withKeyedLock } from '../../platform/files';

interface Written {
  /** What it was made of. */
  source: string;
  modified: number;
}

/** What each window has written, by path. */
const exportsOf = new WeakMap<Requester, Map<string, Written>>();

/**
 * Writes what a window makes of `source`, at `target` or at a free name beside it ("talk_2.srt"), and answers where.
 * A second export replaces the first one, unless somebody has changed it meanwhile; whatever else lies there stays.
 */
export function exportBesideOthers(
  { requester, source, target }: { requester: Requester; source: string; target: string },
  write: (path: string) => Promise<unknown>,
): Promise<string> {
  const written = exportsOf.get(requester) ?? new Map<string, Written>();
  exportsOf.set(requester, written);
  const { dir, name, ext } = parse(target);
  return withKeyedLock(`exports to ${dir}`, async () => {
    await makeFolder(dir);
    for (let count = 1; ; count++) {
      const path = count === 1 ? target : join(dir, `${name}_${count}${ext}`);
      const own = written.get(path);
      const there = await lstat(path).catch(() => undefined);
      if (there && (own?.source !== source || own.modified !== there.mtimeMs)) continue;
      await write(path);
      written.set(path, { source, modified: (await lstat(path)).mtimeMs });
      return path;
    }
  });
}
