import { existsSync } from 'node:fs';
import { join, parse } from 'node:path';

/** The path itself, or "final (2).mp4" beside it when "final.mp4" is taken. */
export function findFreePlace(path: string): string {
  const { dir, name, ext } = parse(path);
  for (let count = 2, place = path; ; count++) {
    if (!existsSync(place)) return place;
    place = join(dir, `${name} (${count})${ext}`);
  }
}
