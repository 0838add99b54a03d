import { closeSync, existsSync, openSync, readSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';

/**
 * Renders in every format are written to one place. Where the finished film stands there, an MP4 that everybody can
 * play, and a ProRes, a WebM or pictures come, it stays beside them under this name. Nothing where no such film stands.
 */
export function placeForEarlierFilm(output: string, format: string): string | undefined {
  if (format === 'mp4' || !isMp4(output)) return undefined;
  for (let count = 1; ; count++) {
    const place = join(dirname(output), count === 1 ? 'film.mp4' : `film ${count}.mp4`);
    if (!existsSync(place)) return place;
  }
}

/** By its content, since its name says nothing. */
function isMp4(file: string): boolean {
  if (!existsSync(file) || !statSync(file).isFile()) return false;
  const beginning = Buffer.alloc(12);
  const descriptor = openSync(file, 'r');
  try {
    readSync(descriptor, beginning);
  } finally {
    closeSync(descriptor);
  }
  const [type, brand] = [beginning.toString('latin1', 4, 8), beginning.toString('latin1', 8, 12)];
  return type === 'ftyp' && brand !== 'qt  ';
}
