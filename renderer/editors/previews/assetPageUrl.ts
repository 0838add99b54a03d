import { type ProjectAsset, projectFilePageUrl, toPageUrl, toProjectAssetUrl } from '../../../common/assets';
import { isExportAsset } from '../../stores';

/**
 * Where the page finds an asset; films lie in a folder of their own. A file that took the place of another has an
 * address of its own, or the window would show the one it has kept.
 */
export function assetPageUrl(projectId: string, asset: ProjectAsset): string {
  const url = isExportAsset(asset)
    ? projectFilePageUrl(projectId, asset.path)
    : toPageUrl(toProjectAssetUrl(projectId, asset));
  return `${url}?v=${encodeURIComponent(asset.createdAt)}-${asset.size}`;
}
