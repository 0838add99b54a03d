import { type ProjectAsset, toProjectAssetUrl } from '../../../common/assets';

/** The picture or film that stands for a shared canvas. */
export interface ShareCover {
  name: string;
  url: string;
  kind: 'image' | 'video';
}

export function toShareCover(projectId: string, asset: ProjectAsset): ShareCover {
  const url = toProjectAssetUrl(projectId, asset);
  return { name: asset.name, url, kind: asset.type === 'video' ? 'video' : 'image' };
}
