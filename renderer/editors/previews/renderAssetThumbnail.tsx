import { useState } from 'react';
import type { ProjectAsset } from '../../../common/assets';
import type { t as translate } from '../../language';
import { assetTypeBadge } from '../../stores';
import { StaticWaveform } from '../../widgets';
import { assetPageUrl } from './assetPageUrl';
import { VideoThumbnail } from './VideoThumbnail';
import './renderAssetThumbnail.css';

/** An asset in a list: its picture, a still, a wave or the name of its kind. */
export function renderAssetThumbnail(projectId: string, asset: ProjectAsset, t: typeof translate) {
  const url = assetPageUrl(projectId, asset);
  if (asset.type === 'image') return <PictureThumbnail key={url} url={url} />;
  if (asset.type === 'video') {
    return <VideoThumbnail projectId={projectId} asset={asset} src={url} label={t('assets.video')} />;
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
