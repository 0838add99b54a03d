import { readdir, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { AskOf } from '../../../bridge';
import {
  ASSET_DIR_NAMES,
  ASSET_TYPE_DIRS,
  type AssetType,
  assetTypeOfFile,
  LEGACY_VIDEO_DIR,
  type ProjectAsset,
} from '../../../common/assets';
import { copyFileAtomic, pathIsDirectory, resolveInside, writeFileAtomic } from '../../../platform/files';
import { newestFirst } from '../files/newestFirst';
import { assertSafePathSegment, getProjectDir, resolveInWorkspace } from '../record/projectPaths';
import { assertProjectFolder, resolveProjectFilePath } from '../record/projectRecord';
import { missAnchor } from '../workspace/missAnchor';
import { resolveAssetUrlToPath } from './assetUrls';
import { nameByNode } from './nameByNode';
import { deleteThumbnails } from './thumbnails';

const ANCHOR_DIRS = ['anchors/characters', 'anchors/locations'];

function projectFolder(projectId: string): string {
  return getProjectDir(assertSafePathSegment(projectId, 'project slug'));
}

export function projectAssetsDir(projectId: string): string {
  return resolveInWorkspace(projectFolder(projectId), 'assets');
}

export function episodeAssetsDir(projectId: string, episodeId: string): string {
  const episode = assertSafePathSegment(episodeId, 'episode id');
  return resolveInWorkspace(projectFolder(projectId), 'episodes', episode, 'assets');
}

/** The media and documents of an episode, or of the project with all its episodes; newest first. */
export async function listProjectAssets({
  projectId,
  type,
  episodeId,
}: AskOf<'asset:list'>): Promise<ProjectAsset[]> {
  const linked: string[] = [];
  const assets = episodeId
    ? await scanAssetFiles(projectId, episodeAssetsDir(projectId, episodeId), linked)
    : [
        ...(await scanAssetFiles(projectId, projectAssetsDir(projectId), linked)),
        ...(await listDecks(projectId)),
        ...(await listAllEpisodeAssets(projectId, linked)),
      ];
  // Beside others a linked folder is left out. Who sees an empty list would take it for a loss: this throws.
  if (assets.length === 0 && linked[0]) resolveInWorkspace(projectFolder(projectId), linked[0]);
  return assets
    .filter((asset) => !type || type === 'all' || asset.type === type)
    .sort(newestFirst(({ createdAt }) => createdAt));
}

/** The same, each with the name of the node that shows it. */
export async function listNamedAssets(request: AskOf<'asset:list'>): Promise<ProjectAsset[]> {
  const { projectId, episodeId } = request;
  const assets = await listProjectAssets(request);
  const folders = episodeId
    ? [dirname(episodeAssetsDir(projectId, episodeId))]
    : await listCanvasFolders(projectId);
  return nameByNode(projectId, assets, folders);
}

/** The project's own folder, and those of its episodes. */
export async function listCanvasFolders(projectId: string): Promise<string[]> {
  return [projectFolder(projectId), ...(await episodeFolders(projectId))];
}

/** Finished slide decks lie in the project's own folder, not among its assets. */
async function listDecks(projectId: string): Promise<ProjectAsset[]> {
  const folder = projectFolder(projectId);
  const entries = await readdir(folder).catch(() => []);
  const decks = await Promise.all(entries.filter(isDeck).map((name) => readAsset(join(folder, name))));
  return decks.filter((deck) => deck !== undefined);
}

const isDeck = (fileName: string) => assetTypeOfFile(fileName) === 'ppt';

async function listAllEpisodeAssets(projectId: string, linked: string[]): Promise<ProjectAsset[]> {
  const episodes = await episodeFolders(projectId);
  const folders = episodes.flatMap((episode) => ASSET_DIR_NAMES.map((name) => join(episode, 'assets', name)));
  return (await Promise.all(folders.map((folder) => scanAssetFiles(projectId, folder, linked)))).flat();
}

async function episodeFolders(projectId: string): Promise<string[]> {
  const folder = resolveInWorkspace(projectFolder(projectId), 'episodes');
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  // Hidden ones are episodes that are just being made or deleted.
  const episodes = entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'));
  return episodes.map(({ name }) => join(folder, name));
}

/**
 * Every asset in a folder and below it; a folder that cannot be listed has none. Folders that a link leads out of the
 * project are noted in `linked`.
 */
async function scanAssetFiles(projectId: string, folder: string, linked: string[]): Promise<ProjectAsset[]> {
  const project = projectFolder(projectId);
  if (!resolveInside(project, folder)) {
    if (await pathIsDirectory(folder)) linked.push(folder);
    return [];
  }
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  // Hidden are films that are just being written, and the "._a.png" that macOS lays beside "a.png" on many a disk.
  const seen = entries.filter(({ name }) => !name.startsWith('.'));
  const found = seen.map(async (entry) => {
    const path = join(folder, entry.name);
    const isLinkedAway = entry.isSymbolicLink() && !resolveInside(project, path);
    if (entry.isDirectory() || isLinkedAway) return scanAssetFiles(projectId, path, linked);
    const asset = await readAsset(path);
    return asset ? [asset] : [];
  });
  return (await Promise.all(found)).flat();
}

async function readAsset(path: string, name = basename(path)): Promise<ProjectAsset | undefined> {
  const type = assetTypeOfFile(name);
  const found = type && (await stat(path).catch(() => undefined));
  if (!found?.isFile()) return undefined;
  return { name, path, type: type!, size: found.size, createdAt: found.birthtime.toISOString() };
}

/** Which of several files with one name is meant: the one at the path of its list entry, or the one of an episode. */
type Whereabouts = Pick<AskOf<'asset:preview'>, 'path' | 'episodeId'>;

/** The asset of that name; without its whereabouts the first in the usual places. */
export async function getAssetInfo(
  projectId: string,
  fileName: string,
  whereabouts: Whereabouts = {},
): Promise<ProjectAsset | undefined> {
  const name = assertSafePathSegment(fileName, 'file name');
  for (const path of await placesOf(projectId, name, whereabouts)) {
    const asset = await readAsset(resolveInWorkspace(projectFolder(projectId), path), name);
    if (asset) return asset;
  }
  return undefined;
}

/** A file that is not there is deleted already. */
export async function deleteProjectAsset(
  projectId: string,
  fileName: string,
  whereabouts: Whereabouts = {},
): Promise<void> {
  const known = await getAssetInfo(projectId, fileName, whereabouts);
  const isByNameAlone = !whereabouts.path && !whereabouts.episodeId;
  const path =
    known?.path ?? (isByNameAlone ? join(projectAssetsDir(projectId), fileName.trim()) : undefined);
  if (!path) return;
  await rm(path, { force: true });
  await deleteThumbnails(projectId, path);
  await missAnchor(projectId, path);
}

async function placesOf(
  projectId: string,
  name: string,
  { path, episodeId }: Whereabouts,
): Promise<string[]> {
  if (path) return [await assertListedPath(projectId, path)];
  const type = assetTypeOfFile(name);
  if (!type) return [];
  if (episodeId) return placesIn(episodeAssetsDir(projectId, episodeId), type, name);
  const episodes = await episodeFolders(projectId);
  return [
    ...placesIn(projectAssetsDir(projectId), type, name),
    ...(isDeck(name) ? [join(projectFolder(projectId), name)] : []),
    ...episodes.map((episode) => join(episode, 'assets', ASSET_TYPE_DIRS[type], name)),
  ];
}

function placesIn(assets: string, type: AssetType, name: string): string[] {
  const folders = [
    ASSET_TYPE_DIRS[type],
    ...(type === 'image' ? ANCHOR_DIRS : []),
    ...(type === 'video' ? [LEGACY_VIDEO_DIR] : []),
    '',
  ];
  return folders.map((folder) => join(assets, folder, name));
}

/** A path from the list lies in the assets of the project or of one of its episodes, or is that of a slide deck. */
async function assertListedPath(projectId: string, path: string): Promise<string> {
  const folder = projectFolder(projectId);
  if (isDeck(path) && dirname(path) === folder && resolveInside(folder, path)) return path;
  const folders = [projectAssetsDir(projectId)];
  for (const episode of await episodeFolders(projectId)) folders.push(join(episode, 'assets'));
  const file = folders.map((folder) => resolveInside(folder, path)).find((found) => found !== undefined);
  if (!file || folders.includes(file)) throw new Error('Invalid asset path');
  return file;
}

/** Keeps the given bytes, or a copy of a local file, in the folder of its kind; replaces a file of that name. */
export async function uploadProjectAsset(upload: AskOf<'asset:upload'>): Promise<ProjectAsset> {
  const { projectId, data, sourcePath, episodeId } = upload;
  // A Mac writes accents and Korean letters in parts; nobody who types the name would find the file.
  const name = assertSafePathSegment(upload.fileName.normalize(), 'file name');
  const type = assetTypeOfFile(name);
  if (!type) throw new Error(`Unsupported asset type: ${name}`);
  const assets = episodeId ? episodeAssetsDir(projectId, episodeId) : projectAssetsDir(projectId);
  const path = resolveInWorkspace(projectFolder(projectId), assets, ASSET_TYPE_DIRS[type], name);
  await assertProjectFolder(projectId);
  await resolveProjectFilePath(projectId, '', episodeId); // refuses an episode that is gone
  if (data) await writeFileAtomic(path, data instanceof ArrayBuffer ? new Uint8Array(data) : data);
  else if (sourcePath) await copyFileAtomic(await resolveAssetUrlToPath(sourcePath), path);
  else throw new Error('No upload data provided');
  const asset = await readAsset(path);
  if (!asset) throw new Error(`Unsupported asset type: ${name}`);
  return asset;
}
