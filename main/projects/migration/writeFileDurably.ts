import { randomBytes } from 'node:crypto';
import { mkdir, open, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

/** An atomic write that is on the disk when it returns, so that it outlives a loss of power. */
export async function writeFileDurably(file: string, text: string): Promise<void> {
  const folder = dirname(file);
  await mkdir(folder, { recursive: true });
  const temporary = join(folder, `.${basename(file)}.${process.pid}.${randomBytes(4).toString('hex')}.tmp`);
  try {
    const handle = await open(temporary, 'w');
    try {
      await handle.writeFile(text);
      await handle.sync();
    } finally {
      await handle.close();
    }
    await rename(temporary, file);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => undefined);
    throw error;
  }
  await syncFolder(folder);
}

export function writeJsonDurably(file: string, value: unknown): Promise<void> {
  return writeFileDurably(file, `${JSON.stringify(value, null, 2)}\n`);
}

/** Makes the rename itself last. Some systems cannot sync a folder, which is no failure. */
async function syncFolder(folder: string): Promise<void> {
  const ignored = [
    'EINVAL',
    'ENOTSUP',
    ...(process.platform === 'win32' ? ['EPERM', 'EACCES', 'EISDIR'] : []),
  ];
  try {
    const handle = await open(folder, 'r');
    await handle.sync().finally(() => handle.close());
  } catch (error) {
    if (!ignored.includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
  }
}
