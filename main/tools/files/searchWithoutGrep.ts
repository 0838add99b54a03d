import { readdir, readFile, stat } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { toSlashes } from '../../../common/paths';
import type { WantedFiles } from './wantedFiles';

/** Longer texts are none that people and agents write. Films are not read through. */
const LARGEST_TEXT = 5 * 1024 ** 2;

/** What grep would say, on a system that has none, as Windows: "file\0line:content" for each line that is found. */
export async function searchWithoutGrep(
  root: string,
  search: { pattern: string; maxResults: number; useRegex: boolean },
  { folder, isWanted }: WantedFiles,
  signal: AbortSignal,
): Promise<string> {
  const { pattern, maxResults, useRegex } = search;
  const expression = useRegex ? new RegExp(pattern) : undefined;
  const found: string[] = [];
  for (const entry of await readdir(join(root, folder), { recursive: true, withFileTypes: true })) {
    signal.throwIfAborted();
    if (found.length >= maxResults) break;
    const file = join(entry.parentPath, entry.name);
    const path = toSlashes(relative(root, file));
    if (!entry.isFile() || !isWanted(path)) continue;
    for (const [at, line] of (await readLines(file)).entries()) {
      const isFound = expression ? expression.test(line) : line.includes(pattern);
      if (isFound) found.push(`${path}\0${at + 1}:${line}`);
    }
  }
  return found.slice(0, maxResults).join('\n');
}

/** None of a file that is no text, or has just gone. */
async function readLines(file: string): Promise<string[]> {
  try {
    if ((await stat(file)).size > LARGEST_TEXT) return [];
    const text = await readFile(file, 'utf8');
    return text.includes('\0') ? [] : text.split(/\r?\n/);
  } catch {
    return [];
  }
}
