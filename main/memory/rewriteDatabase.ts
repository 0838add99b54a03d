import { existsSync } from 'node:fs';
import { open, rm, statfs } from 'node:fs/promises';
import { dirname } from 'node:path';
import { renameWhenFree } from '../../platform/files';
import { runProcess } from '../../platform/workers';

const JOB = {
  script: new URL('./rewrite.worker.ts', import.meta.url),
  texts: { failed: 'Rewriting failed', exited: 'Rewriting ended' },
};

const copyOf = (file: string) => `${file}.compact`;

/**
 * Gives the disk back what a database of an older version holds free. For the last moment of the program, when nobody
 * uses it: at any other time the whole program would wait. Whatever breaks it off, the file is as before or complete.
 */
export async function rewriteDatabase(file: string, newSize: number, signal: AbortSignal): Promise<void> {
  const copy = copyOf(file);
  try {
    // Nobody else's work may end on a full disk for it.
    const { bavail, bsize } = await statfs(dirname(file));
    if (bavail * bsize < newSize * 2) return;
    // Also its journal: SQLite would play it back into the new copy.
    await removeHalfCopy(file);
    // A process can be ended at any moment, which a thread inside the database cannot.
    await runProcess(JOB, { file, copy }, signal);
    // Another program has it open, and may have written since.
    if (existsSync(`${file}-wal`)) return;
    const handle = await open(copy, 'r+');
    await handle.sync().finally(() => handle.close());
    await renameWhenFree(copy, file);
  } catch (error) {
    if (!signal.aborted) console.warn('[memory] The database keeps its size:', error);
  } finally {
    await removeHalfCopy(file);
  }
}

/** What is left of a rewriting that was killed. */
export async function removeHalfCopy(file: string): Promise<void> {
  for (const end of ['', '-journal']) await rm(copyOf(file) + end, { force: true }).catch(() => undefined);
}
