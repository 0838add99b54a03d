import { toSlashes } from '../../../common/paths';

// A stored snapshot is read as text, on any system: these rules never look at the disk.

export function isAbsoluteWorkspacePath(path: string): boolean {
  return /^(\/|[a-z]:\/)/i.test(toSlashes(path));
}

/** With "/" alone, and without ".", ".." and empty parts as far as they can be resolved. */
export function normalizeWorkspacePath(path: string): string {
  const isRooted = toSlashes(path).startsWith('/');
  const kept: string[] = [];
  for (const part of toSlashes(path).split('/')) {
    if (part === '' || part === '.') continue;
    if (part !== '..') kept.push(part);
    else if (kept.length > 0 && kept.at(-1) !== '..') kept.pop();
    else if (!isRooted) kept.push(part);
  }
  return (isRooted ? '/' : '') + kept.join('/');
}

/** Whoever expects links resolves them first. */
export function assertInsideWorkspace(root: string, path: string): void {
  const [folder, target] = [root, path].map(normalizeWorkspacePath);
  if (target !== folder && !target!.startsWith(`${folder}/`)) {
    throw new Error(`Path escapes workspace: ${path}`);
  }
}
