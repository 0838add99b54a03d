import { type ProjectAsset, toPageUrl, toProjectAssetUrl } from '../../../common/assets';

/**
 * Where the page finds an asset. A file that took the place of another has an
 * address of its own, or the window would show the one it has kept.
 */
export function assetPageUrl(projectId: string, asset: ProjectAsset): string {
  const url = toPageUrl(toProjectAssetUrl(projectId, asset));
  return `${url}?v=${encodeURIComponent(asset.createdAt)}-${asset.size}`;
}
