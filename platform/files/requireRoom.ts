import { statfs } from 'node:fs/promises';

/** Fails as a write would if the disk of a folder has no room for so many bytes. */
export async function requireRoom(folder: string, bytes: number): Promise<void> {
  const disk = await statfs(folder).catch(() => undefined);
  // Some drives do not tell.
  if (!disk?.blocks || disk.bavail * disk.bsize >= bytes) return;
  throw Object.assign(new Error(`ENOSPC: no space left on device, '${folder}'`), { code: 'ENOSPC' });
}
