import { useState } from 'react';
import { type ProjectAsset, projectFilePageUrl, toPageUrl, toProjectAssetUrl } from '../../../common/assets';
import type { t as translate } from '../../language';
import { assetTypeBadge, isExportAsset } from '../../stores';
import { StaticWaveform } from '../../widgets';
import { VideoThumbnail } from './VideoThumbnail';
import './renderAssetThumbnail.css';

/** An asset in a list: its picture, a still, a wave or the name of its kind. */
export function renderAssetThumbnail(projectId: string, asset: ProjectAsset, t: typeof translate) {
  if (asset.type === 'image') {
    const url = toPageUrl(toProjectAssetUrl(projectId, asset));
    return <PictureThumbnail key={url} url={url} />;
  }
  if (asset.type === 'video') {
    const src = isExportAsset(asset) ? projectFilePageUrl(projectId, asset.path) : undefined;
    return <VideoThumbnail projectId={projectId} asset={asset} src={src} label={t('assets.video')} />;
  }
  return (
    <span className="asset-thumbnail asset-thumbnail--tile">
      {asset.type === 'audio' ? <StaticWaveform /> : assetTypeBadge(asset.type)}
    </span>
  );
}

function PictureThumbnail({ url }: { url: string }) {
  const [isBroken, setBroken] = useState(false);
  if (isBroken)
    return <span className="asset-thumbnail asset-thumbnail--tile">{assetTypeBadge('image')}</span>;
  return (
    <img
      className="asset-thumbnail"
      loading="lazy"
      decoding="async"
      alt=""
      src={url}
      onError={() => setBroken(true)}
    />
  );
}
