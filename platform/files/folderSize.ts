import { execFile } from 'node:child_process';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';

// The system's own tools count a large folder in one process of their own, and much faster than a walk from here.

const run = promisify(execFile);
const LIMIT_MS = 120_000;
const SMALL = 1024 * 1024;

export async function pathIsDirectory(path: string): Promise<boolean> {
  return stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );
}

/** The bytes of all files below a folder; 0 when there is no such folder. */
export async function getDirectorySize(folder: string): Promise<number> {
  if (!(await pathIsDirectory(folder))) return 0;
  const measure = process.platform === 'win32' ? measureFolderSizeWindows : measureFolderSizeDu;
  return measure(folder).catch(() => walkFolderSize(folder));
}

async function walkFolderSize(folder: string): Promise<number> {
  return sumOf((await listFiles(folder)).map(({ bytes }) => bytes));
}

/** The same without some entries of the folder's top level. */
export async function getDirectorySizeExcluding(folder: string, names: readonly string[]): Promise<number> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const sizes = entries
    .filter(({ name }) => !names.includes(name))
    .map((entry) => {
      const path = join(folder, entry.name);
      return entry.isDirectory() ? getDirectorySize(path) : entry.isFile() ? fileSizeOrZero(path) : 0;
    });
  return sumOf(await Promise.all(sizes));
}

async function measureFolderSizeDu(folder: string): Promise<number> {
  const [options, unit] = process.platform === 'linux' ? [['-sb'], 1] : [['-sk', '-A'], 1024];
  const { stdout } = await run('du', [...options, folder], { timeout: LIMIT_MS });
  const count = Number.parseInt(stdout, 10);
  if (!(count >= 0)) throw new Error('invalid du output');
  // It counts the folders themselves too, so an empty one would seem to hold something.
  return count * unit < SMALL ? walkFolderSize(folder) : count * unit;
}

async function measureFolderSizeWindows(folder: string): Promise<number> {
  const script =
    '$sum = (Get-ChildItem -LiteralPath $env:TESSALOOM_FOLDER -Recurse -File -Force -ErrorAction SilentlyContinue' +
    ' | Measure-Object -Property Length -Sum).Sum; if ($sum) { $sum } else { 0 }';
  const { stdout } = await run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', script], {
    // Passed in this way, no character of the folder's name can become part of the script.
    env: { ...process.env, TESSALOOM_FOLDER: folder },
    timeout: LIMIT_MS,
    windowsHide: true,
  });
  const size = Number(stdout.trim());
  return Number.isFinite(size) && size >= 0 ? size : 0;
}

export interface FoundFile {
  path: string;
  bytes: number;
}

/** Every regular file below a folder whose name holds `part`. Folders that cannot be read count as empty. */
export async function listFiles(folder: string, part = ''): Promise<FoundFile[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const found: FoundFile[] = [];
  for (const entry of entries) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) found.push(...(await listFiles(path, part)));
    else if (entry.isFile() && entry.name.includes(part))
      found.push({ path, bytes: await fileSizeOrZero(path) });
  }
  return found;
}

/** The names of the folders in a folder; none when it cannot be read. */
export async function listFolders(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
}

export async function fileSizeOrZero(path: string): Promise<number> {
  return stat(path).then(
    (found) => (found.isFile() ? found.size : 0),
    () => 0,
  );
}

export const sumOf = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + number, 0);
