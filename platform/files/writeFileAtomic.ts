import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, open, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { makeFolder } from './makeFolder';
import { renameWhenFree } from './renameWhenFree';

export interface AtomicWriteOptions {
  mode?: number;
  /** On the disk when the write returns, so that it outlives a loss of power. Slower. */
  durable?: boolean;
}

/**
 * Writes a file so that a reader sees the old content or the new one, never a part:
 * a temporary file beside the target, then a rename. Folders are made as needed.
 */
export async function writeFileAtomic(
  file: string,
  content: string | Uint8Array,
  { mode, durable = false }: AtomicWriteOptions = {},
): Promise<void> {
  await putInPlace(file, async (temporary) => {
    const handle = await open(temporary, 'w', mode);
    try {
      await handle.writeFile(content);
      if (durable) await handle.sync();
    } finally {
      await handle.close();
    }
  });
  if (durable) await syncFolder(dirname(file));
}

/** JSON with two-space indentation and a closing newline. */
export async function writeJsonAtomic(
  file: string,
  value: unknown,
  options?: AtomicWriteOptions,
): Promise<void> {
  await writeFileAtomic(file, `${JSON.stringify(value, null, 2)}\n`, options);
}

/** Copies a file in the same way: the target is never a part of it. */
export function copyFileAtomic(source: string, target: string): Promise<void> {
  return putInPlace(target, (temporary) => copyFile(source, temporary, constants.COPYFILE_FICLONE));
}

/** Lets `fill` write a temporary file beside the target, which takes its place when it is complete. */
export async function putInPlace(file: string, fill: (temporary: string) => Promise<void>): Promise<void> {
  await makeFolder(dirname(file));
  // Hidden, so that no list shows it. Not made from the target's name, which may be as long as the disk allows.
  const temporary = join(dirname(file), `.${randomUUID()}.tmp`);
  try {
    await fill(temporary);
    await renameWhenFree(temporary, file);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => undefined);
    // Nobody knows the temporary file, least of all the user who reads this.
    if (error instanceof Error) error.message = error.message.replace(temporary, () => file);
    throw error;
  }
}

const IS_WINDOWS = process.platform === 'win32';
const CANNOT_SYNC = ['EINVAL', 'ENOTSUP', ...(IS_WINDOWS ? ['EPERM', 'EACCES', 'EISDIR'] : [])];

/** Makes the rename itself last. Some systems cannot sync a folder, which is no failure. */
async function syncFolder(folder: string): Promise<void> {
  try {
    const handle = await open(folder, 'r');
    await handle.sync().finally(() => handle.close());
  } catch (error) {
    if (!CANNOT_SYNC.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
  }
}
