import { toSlashes } from '../paths';
import { ASSET_TYPE_DIRS, type ProjectAsset } from './assetFiles';
import { buildAssetUrl } from './assetUrls';
import { buildProjectFileUrl, toProjectRelativePath } from './projectFileUrls';

type Located = Pick<ProjectAsset, 'name' | 'path' | 'type'>;

/** The address to store for an asset; "" without a project or a name. */
export function toProjectAssetUrl(projectId: string, asset: Located): string {
  if (!projectId || !asset.name) return '';
  const inProject = toProjectRelativePath(projectId, asset.path);
  const [, episodeId, inAssets] = /^(?:episodes\/([^/]+)\/)?assets\/(.+)$/s.exec(inProject) ?? [];
  if (!inAssets) {
    // Films and slide decks lie elsewhere in the project.
    const isInProject = inProject !== toSlashes(asset.path.trim());
    return isInProject
      ? buildProjectFileUrl(projectId, inProject)
      : buildAssetUrl(projectId, [ASSET_TYPE_DIRS[asset.type], asset.name]);
  }
  return buildAssetUrl(projectId, [...(episodeId ? ['episodes', episodeId] : []), ...inAssets.split('/')]);
}

/** What people know a file by: its node first, where there is one. */
export function assetTitle({ name, nodeName }: Pick<ProjectAsset, 'name' | 'nodeName'>): string {
  // A node that was made from a file bears the file's name.
  return nodeName && nodeName !== name ? `${nodeName} · ${name}` : name;
}

/** The same for two records of one file: what its path says from the project's folder on, wherever that lies. */
export function assetIdentityKey({ path }: Pick<ProjectAsset, 'path'>): string {
  const parts = toSlashes(path).split('/');
  const assets = parts.lastIndexOf('assets');
  const folder = parts[assets - 2] === 'episodes' ? assets - 3 : assets - 1;
  return parts.slice(Math.max(folder, 0)).join('/');
}

/** One record a file: `first` wins over `second`, whose files come first. */
export function mergeAssetLists<Asset extends Pick<ProjectAsset, 'path'>>(
  first: readonly Asset[],
  second: readonly Asset[],
): Asset[] {
  return [...new Map([...second, ...first].map((asset) => [assetIdentityKey(asset), asset])).values()];
}
