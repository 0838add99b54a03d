import {
  type ProjectAsset,
  toProjectAssetUrl,
  toProjectFileUrl,
  toProjectRelativePath,
} from '../../../common/assets';
import { isExportAsset } from '../../stores';

/** The picture or film that stands for a shared canvas. */
export interface ShareCover {
  name: string;
  url: string;
  kind: 'image' | 'video';
}

export function toShareCover(projectId: string, asset: ProjectAsset): ShareCover {
  // Exported films lie beside the assets, in the project or in an episode.
  const path = toProjectRelativePath(projectId, asset.path);
  const url = isExportAsset(asset)
    ? toProjectFileUrl(projectId, path.split('/').map(encodeURIComponent).join('/'))
    : toProjectAssetUrl(projectId, asset);
  return { name: asset.name, url, kind: asset.type === 'video' ? 'video' : 'image' };
}
