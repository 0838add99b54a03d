import { createHash } from 'node:crypto';
import { chmod, link, readdir, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { copyFileAtomic } from '../../../platform/files';
import { getUserFontsDir } from './userFonts';

// Every project and every episode has all fonts that ship with the program. Their files are links to one copy in the
// user's folder, so that a series of 24 episodes takes no more room than one film.

const sharedFolder = () => join(getUserFontsDir(), '.shared');

/** Puts a font file into a workspace, replacing an older one. Whoever is reading that one still gets all of it. */
export async function placeFont(source: string, target: string): Promise<void> {
  const beside = `${target}.${process.pid}.tmp`;
  try {
    await link(await shareFont(source), beside);
    await rename(beside, target);
  } catch {
    // Not every file system has links, and none reach to another disk.
    await copyFileAtomic(source, target);
  } finally {
    // Renaming a link onto another one to the same file does nothing, and leaves this one.
    await rm(beside, { force: true });
  }
}

/** The copy that workspaces link to, made when it is missing. */
async function shareFont(source: string): Promise<string> {
  const { size, mtimeMs } = await stat(source);
  const name = createHash('sha256').update(`${source}\n${size}\n${mtimeMs}`).digest('hex');
  const shared = join(sharedFolder(), `${name}.woff2`);
  if (await stat(shared).catch(() => undefined)) return shared;
  await copyFileAtomic(source, shared);
  // What is written into the file of one workspace would show in all of them. Replacing the file is fine, but
  // Windows refuses that too for files that are read-only.
  if (process.platform !== 'win32') await chmod(shared, 0o444);
  return shared;
}

/** Deletes the copies that no workspace links to any more. */
export async function forgetUnusedFonts(): Promise<void> {
  const names = await readdir(sharedFolder()).catch(() => []);
  for (const name of names) {
    const file = join(sharedFolder(), name);
    if ((await stat(file)).nlink === 1) await rm(file);
  }
}
