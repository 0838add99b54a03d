import { isUtf8 } from 'node:buffer';
import { readRegularFile, withKeyedLock, writeFileAtomic } from '../../../platform/files';
import { resolveInWorkspace } from '../../projects';
import { COMPOSITION_FILE } from './WorkspaceSnapshot';

/** The file of a workspace's composition. Every workspace has just one, so no other name is accepted. */
export function resolveCompositionFile(
  workspaceRoot: string,
  compositionPath = COMPOSITION_FILE,
): { normalizedPath: typeof COMPOSITION_FILE; absolutePath: string } {
  if (compositionPath.trim() !== COMPOSITION_FILE) {
    throw new Error(`Invalid ZeravUrarus composition path: ${compositionPath}`);
  }
  return {
    normalizedPath: COMPOSITION_FILE,
    absolutePath: resolveInWorkspace(workspaceRoot, COMPOSITION_FILE),
  };
}

/** Every change of a composition file happens inside this lock, whose key is the file's absolute path. */
export function withCompositionLock<Result>(
  file: string,
  work: () => Promise<Result> | Result,
): Promise<Result> {
  return withKeyedLock(`composition:${file}`, work);
}

/**
 * Replaces the text of a composition file by what `change` makes of it. When that throws, nothing is written; nor is it
 * when the file is not UTF-8 and `change` adds more than plain ASCII.
 */
export function changeCompositionFile(file: string, change: (html: string) => string): Promise<void> {
  return withCompositionLock(file, async () => {
    const bytes = await readRegularFile(file);
    // Some editors save Chinese in an encoding of their own: read byte by byte, such a text comes back whole.
    const encoding = isUtf8(bytes) ? 'utf8' : 'latin1';
    const html = bytes.toString(encoding);
    const changed = change(html);
    const written = Buffer.from(changed, encoding);
    if (written.toString(encoding) !== changed) throw new Error('Save the composition as UTF-8 first');
    if (changed !== html) await writeFileAtomic(file, written);
  });
}
