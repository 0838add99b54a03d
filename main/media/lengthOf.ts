import { stat } from 'node:fs/promises';
import { getDuration } from './probeMedia';

const measured = new Map<string, Promise<number>>();

/** Seconds; 0 when the file does not tell. Each file is measured once, for those who ask again and again. */
export async function lengthOf(path: string): Promise<number> {
  const found = await stat(path).catch(() => undefined);
  if (!found) return 0;
  const key = [path, found.size, found.mtimeMs, found.ctimeMs].join('\n');
  const known = measured.get(key) ?? getDuration(path).catch(() => 0);
  measured.set(key, known);
  return known;
}
