/*
 * Looks for a file's name in the text of a project's pages, articles, canvases and cast records,
 * and answers one entry for each distinct kind and name that mentions it. The matcher is built
 * once from the spellings of the name and handed to the search of each workspace, while the cast
 * folders are read from the project root. A file or folder that cannot be read counts as empty, so
 * a failed read looks the same as no use.
 */
import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { AssetUse } from '../../../bridge';
import { collectCanvasNodes } from '../../../common/canvas';
import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import { toSlashes } from '../../../common/paths';
import { getProjectDir } from '../record/projectPaths';
import { readInWorkspace } from '../record/readInWorkspace';

/** What names files in a folder of its own. */
const CAST = { characters: 'character', locations: 'place' } as const;

/** What of a project needs this file, by its name: the film's page, articles, nodes of a canvas, people and places. */
export async function findUses(projectId: string, path: string): Promise<AssetUse[]> {
  const root = getProjectDir(projectId);
  const name = basename(toSlashes(path));
  const inPages = (text: string) => text.replaceAll('&', '&amp;');
  const ways = [name, encodeURIComponent(name), encodeURI(name)];
  // For "a b&c.png" this leaves five spellings: as it stands, "a%20b%26c.png", "a%20b&c.png", and
  // the first and last with "&amp;". A plain "cat.png" leaves one.
  const names = [...new Set([...ways, ...ways.map(inPages)])];
  const isNamed = (text: string) => names.some((one) => hasName(text, one));
  // An episode's files are its own business; those of the project may be needed by all.
  const [, episode] = /\/episodes\/([^/]+)\/assets\//.exec(toSlashes(path)) ?? [];
  // The root is searched in both cases; a path inside an episode only keeps the other episodes
  // out.
  const episodes = episode ? [episode] : await list(join(root, 'episodes'));
  const workspaces = [root, ...episodes.map((id) => join(root, 'episodes', id))];
  const found = await Promise.all([
    ...workspaces.map((workspace) => findInWorkspace(workspace, isNamed)),
    ...Object.entries(CAST).map(async ([folder, kind]) => {
      const texts = await readAll(root, folder, /\.json$/);
      return texts.filter(isNamed).map((text): AssetUse => ({ kind, name: nameOf(text) }));
    }),
  ]);
  const uses = found.flat();
  // Film and article entries carry no name, so those of several episodes fall together into one.
  // Nodes with the same label do too.
  return uses.filter(
    (use, at) => uses.findIndex(({ kind, name }) => kind === use.kind && name === use.name) === at,
  );
}

async function findInWorkspace(workspace: string, isNamed: (text: string) => boolean): Promise<AssetUse[]> {
  const [pages, subPages, articles, [canvas = '']] = await Promise.all([
    readAll(workspace, '', /^index\.html$/),
    readAll(workspace, 'compositions', /\.html$/),
    readAll(workspace, '', /^(article|publish).*\.md$/),
    readAll(workspace, '', /^canvas\.json$/),
  ]);
  // Parsing is spared when the raw text lacks the name, which holds for an absent canvas as well.
  const document = isNamed(canvas) ? tryParseJson(canvas) : undefined;
  const nodes = collectCanvasNodes(isPlainObject(document) && document.nodes).filter(({ data }) =>
    isNamed(JSON.stringify(data ?? {})),
  );
  return [
    ...([...pages, ...subPages].some(isNamed) ? [{ kind: 'film' as const }] : []),
    ...(articles.some(isNamed) ? [{ kind: 'article' as const }] : []),
    ...nodes.map(({ id, data }) => ({
      kind: 'node' as const,
      name: textOf(data?.label)?.trim() || String(id),
    })),
  ];
}

/** "cat.png" is no part of "my-cat.png". */
function hasName(text: string, name: string): boolean {
  // The search goes on after a refused hit: in "my-cat.png cat.png" the one at 3 follows "-", the
  // one at 11 follows a space and counts.
  for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + 1)) {
    // Three characters are enough to hold "%2F". What follows the name is not looked at, so
    // "cat.png?v=1" counts.
    const before = text.slice(Math.max(0, at - 3), at);
    if (/(^|[/\\"'(=\s]|%2F)$/i.test(before)) return true;
  }
  return false;
}

const nameOf = (text: string) => {
  const record = tryParseJson(text);
  return isPlainObject(record) ? textOf(record.name) : undefined;
};

const list = (folder: string) => readdir(folder).catch(() => []);

async function readAll(workspace: string, folder: string, wanted: RegExp): Promise<string[]> {
  const names = (await list(join(workspace, folder))).filter((name) => wanted.test(name));
  const texts = names.map((name) => readInWorkspace(workspace, folder, name).catch(() => undefined));
  return (await Promise.all(texts)).map((text) => text ?? '');
}
