import { readdir, readFile, stat } from 'node:fs/promises';
import { join, relative } from 'node:path';
import picomatch from 'picomatch';
import { baseNameOf, toSlashes } from '../../../common/paths';

/** Longer texts are none that people and agents write. Films are not read through. */
const LARGEST_TEXT = 5 * 1024 ** 2;

/** What grep would say, on a system that has none, as Windows: "file\0line:content" for each line that is found. */
export async function searchWithoutGrep(
  root: string,
  search: { pattern: string; include?: string; maxResults: number; useRegex: boolean },
  signal: AbortSignal,
): Promise<string> {
  const { pattern, include, maxResults, useRegex } = search;
  const expression = useRegex ? new RegExp(pattern) : undefined;
  const isWanted = include ? picomatch(baseNameOf(include), { dot: true }) : () => true;
  const found: string[] = [];
  for (const entry of await readdir(root, { recursive: true, withFileTypes: true })) {
    signal.throwIfAborted();
    if (found.length >= maxResults) break;
    if (!entry.isFile() || !isWanted(entry.name)) continue;
    const file = join(entry.parentPath, entry.name);
    for (const [at, line] of (await readLines(file)).entries()) {
      const isFound = expression ? expression.test(line) : line.includes(pattern);
      if (isFound) found.push(`${toSlashes(relative(root, file))}\0${at + 1}:${line}`);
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
