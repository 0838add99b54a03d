import { existsSync } from 'node:fs';
import { join, parse } from 'node:path';
import { withKeyedLock } from './withKeyedLock';

/** Writes a file under a free name, which it answers. One at a time, so that no two take the same one. */
export function putBesideOthers(
  folder: string,
  fileName: string,
  write: (target: string) => Promise<void>,
): Promise<string> {
  return withKeyedLock(`exports to ${folder}`, async () => {
    const target = findFreePlace(folder, fileName);
    await write(target);
    return target;
  });
}

/** "final.mp4", or "final (2).mp4" when it is taken: the films of all projects have the same name. */
function findFreePlace(folder: string, fileName: string): string {
  const { name, ext } = parse(fileName);
  for (let count = 2, target = join(folder, fileName); ; count++) {
    if (!existsSync(target)) return target;
    target = join(folder, `${name} (${count})${ext}`);
  }
}
