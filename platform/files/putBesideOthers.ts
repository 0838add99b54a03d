import { join } from 'node:path';
import { findFreePlace } from './findFreePlace';
import { withKeyedLock } from './withKeyedLock';

/** Writes a file under a free name, which it answers. One at a time, so that no two take the same one. */
export function putBesideOthers(
  folder: string,
  fileName: string,
  write: (target: string) => Promise<void>,
): Promise<string> {
  return withKeyedLock(`exports to ${folder}`, async () => {
    const target = findFreePlace(join(folder, fileName));
    await write(target);
    return target;
  });
}
