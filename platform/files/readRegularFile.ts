import { readFileSync, type Stats, statSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';

// What somebody else has packed can hold pipes, whose reader waits for ever and soon blocks all others, and links to
// devices, which never end.

/** The bytes of an ordinary file; fails for anything else, and for one that is longer than `longest`. */
export async function readRegularFile(file: string, longest = Infinity): Promise<Buffer> {
  assertRegular(file, await stat(file), longest);
  return readFile(file);
}

export async function readRegularText(file: string, longest?: number): Promise<string> {
  return (await readRegularFile(file, longest)).toString();
}

export function readRegularTextSync(file: string, longest = Infinity): string {
  assertRegular(file, statSync(file), longest);
  return readFileSync(file, 'utf8');
}

export function assertRegular(file: string, found: Stats, longest = Infinity): void {
  // The system itself refuses to read a folder, in words that all know.
  if (!found.isFile() && !found.isDirectory()) throw new Error(`${file} is no ordinary file`);
  if (found.isFile() && found.size > longest) throw new Error(`${file} is too large: ${found.size} bytes`);
}
