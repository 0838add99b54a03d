import { toProjectRelativePath } from '../tasks';
import { ASSET_TYPE_DIRS, type ProjectAsset } from './assetFiles';
import { buildAssetUrl, toPageUrl } from './assetUrls';

type Located = Pick<ProjectAsset, 'name' | 'path' | 'type'>;

/** The project an absolute path lies in, and the segments its `asset://` address has; nothing outside any project's assets. */
function parseProjectAssetPath(path: string): { projectId: string; segments: string[] } | undefined {
  const [, projectId, episodeId, inAssets] =
    /\/projects\/([^/]+)\/(?:episodes\/([^/]+)\/)?assets\/(.+)$/s.exec(path.replaceAll('\\', '/')) ?? [];
  if (!projectId || !inAssets) return undefined;
  return { projectId, segments: [...(episodeId ? ['episodes', episodeId] : []), ...inAssets.split('/')] };
}

/** The address to store for an asset; "" without a project or a name. */
export function toProjectAssetUrl(projectId: string, asset: Located): string {
  if (!projectId || !asset.name) return '';
  const place = parseProjectAssetPath(asset.path);
  const isOwn = place?.projectId === projectId;
  return buildAssetUrl(projectId, isOwn ? place.segments : [ASSET_TYPE_DIRS[asset.type], asset.name]);
}

/** The same for two records of one file. */
export function assetIdentityKey({ path }: Pick<ProjectAsset, 'path'>): string {
  const place = parseProjectAssetPath(path);
  return place ? [place.projectId, ...place.segments].join('/') : path.replaceAll('\\', '/');
}

/** One record a file: `first` wins over `second`, whose files come first. */
export function mergeAssetLists<Asset extends Pick<ProjectAsset, 'path'>>(
  first: readonly Asset[],
  second: readonly Asset[],
): Asset[] {
  return [...new Map([...second, ...first].map((asset) => [assetIdentityKey(asset), asset])).values()];
}

/** Where a page loads any file of a project from, whatever its name; `path` is relative to the project or absolute. */
export function projectFilePageUrl(projectId: string, path: string): string {
  const segments = toProjectRelativePath(projectId, path).split('/');
  return toPageUrl(`projectfile://${[projectId, ...segments].map(encodeURIComponent).join('/')}`);
}
