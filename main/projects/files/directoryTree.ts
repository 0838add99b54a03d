import { randomUUID } from 'node:crypto';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { DirectoryEntry, DirectoryTreeNode, MarkdownDocumentList } from '../../../common/project';
import { newestFirst } from './newestFirst';

/** One answer for everybody who asks while a walk of the same folder is running. */
function singleFlight<Answer>(
  walk: (folder: string) => Promise<Answer>,
): (folder: string) => Promise<Answer> {
  const running = new Map<string, Promise<Answer>>();
  return (folder) => {
    const known = running.get(folder);
    if (known) return known;
    const answer = walk(folder).finally(() => running.delete(folder));
    running.set(folder, answer);
    return answer;
  };
}

/** The folder and all below it, without hidden entries; folders first, names in the locale's order. */
export const readDirectoryTree = singleFlight((folder) => buildDirectoryTree(folder, '', 0));

const byName = new Intl.Collator();

async function buildDirectoryTree(root: string, path: string, depth: number): Promise<DirectoryTreeNode[]> {
  const entries = await readdir(join(root, path), { withFileTypes: true });
  const nodes = await Promise.all(
    entries
      .filter(({ name }) => !name.startsWith('.'))
      .map(async (entry): Promise<DirectoryTreeNode[]> => {
        const relativePath = path ? `${path}/${entry.name}` : entry.name;
        const found = await readEntry(join(root, relativePath), entry.name);
        if (!found) return [];
        const node = { id: randomUUID(), ...found, path: relativePath, relativePath, depth };
        if (!found.isDirectory) return [node];
        // A linked folder is shown but not walked: it may lead back up. One that cannot be listed, or has just gone,
        // must not hide all others.
        const children = entry.isSymbolicLink()
          ? []
          : await buildDirectoryTree(root, relativePath, depth + 1).catch(() => []);
        return [{ ...node, children }];
      }),
  );
  return nodes
    .flat()
    .sort(
      (one, other) =>
        Number(other.isDirectory) - Number(one.isDirectory) || byName.compare(one.name, other.name),
    );
}

/** Every entry of the tree as one list, a folder before what it holds. */
export function flattenTree(nodes: DirectoryTreeNode[]): DirectoryEntry[] {
  return nodes.flatMap(({ name, path, isDirectory, size, createdAt, updatedAt, children = [] }) => [
    { name, path, isDirectory, size, createdAt, updatedAt },
    ...flattenTree(children),
  ]);
}

/** The folder's own entries, hidden ones too, the last changed first. */
export async function listDirectory(folder: string): Promise<DirectoryEntry[]> {
  const names = await readdir(folder);
  const entries = await Promise.all(names.map((name) => readEntry(join(folder, name), name)));
  return entries.filter((entry) => entry !== undefined).sort(lastChangedFirst);
}

const lastChangedFirst = newestFirst<{ updatedAt: string }>(({ updatedAt }) => updatedAt);

/** Nothing for an entry that has just gone, or a link that leads nowhere. */
async function readEntry(path: string, name: string): Promise<DirectoryEntry | undefined> {
  const found = await stat(path).catch(() => undefined);
  return (
    found && {
      name,
      path,
      isDirectory: found.isDirectory(),
      size: found.size,
      createdAt: found.birthtime.toISOString(),
      updatedAt: found.mtime.toISOString(),
    }
  );
}

const FOLDERS_WITHOUT_DOCUMENTS = ['assets', 'exports', 'renders', 'compositions'];
const TIMED_FILES = ['visual-spec.json', 'vudezi-brief.json', 'vudezi-report.md'];

/** The documents that people and agents write, those of the episodes too, the last changed first. */
export const listMarkdownDocuments = singleFlight(async (projectFolder): Promise<MarkdownDocumentList> => {
  const documents = await collectMarkdownFiles(projectFolder, '');
  documents.sort(
    (one, other) => lastChangedFirst(one, other) || byName.compare(one.relativePath, other.relativePath),
  );
  const timed = await Promise.all(TIMED_FILES.map((name) => readEntry(join(projectFolder, name), name)));
  const fileTimestamps = timed.flatMap((entry) => (entry ? [[entry.name, entry.updatedAt]] : []));
  return { documents, fileTimestamps: Object.fromEntries(fileTimestamps) };
});

async function collectMarkdownFiles(root: string, path: string): Promise<MarkdownDocumentList['documents']> {
  const entries = await readdir(join(root, path), { withFileTypes: true });
  const found = entries.map(async (entry): Promise<MarkdownDocumentList['documents']> => {
    const relativePath = path ? `${path}/${entry.name}` : entry.name;
    if (entry.name.startsWith('.')) return [];
    if (entry.isDirectory()) {
      if (FOLDERS_WITHOUT_DOCUMENTS.includes(entry.name)) return [];
      return collectMarkdownFiles(root, relativePath).catch(() => []);
    }
    if (!entry.name.toLowerCase().endsWith('.md')) return [];
    const document = await readEntry(join(root, relativePath), entry.name);
    return document && !document.isDirectory ? [{ relativePath, updatedAt: document.updatedAt }] : [];
  });
  return (await Promise.all(found)).flat();
}
