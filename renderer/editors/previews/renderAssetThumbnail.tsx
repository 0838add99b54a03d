import { Captions, FileText, ImageOff, type LucideIcon, Presentation } from 'lucide-react';
import type { AssetType, ProjectAsset } from '../../../common/assets';
import type { t as translate } from '../../language';
import { assetTypeBadge } from '../../stores';
import { StaticWaveform, Thumbnail } from '../../widgets';
import { AssetTile } from './AssetTile';
import './AssetTile.css';
import { assetPageUrl } from './assetPageUrl';
import { VideoThumbnail } from './VideoThumbnail';

/** How wide assets are drawn in lists, at most about. */
export const THUMBNAIL_PIXELS = 240;

const ICONS: Partial<Record<AssetType, LucideIcon>> = { ppt: Presentation, srt: Captions };

/** An asset in a list: its picture, a still, a wave or the sign of its kind. */
export function renderAssetThumbnail(projectId: string, asset: ProjectAsset, t: typeof translate) {
  const url = assetPageUrl(projectId, asset);
  if (asset.type === 'image') {
    return (
      <Thumbnail key={url} url={url} width={THUMBNAIL_PIXELS} whole>
        <AssetTile Icon={ImageOff} text={t('player.noPreview')} />
      </Thumbnail>
    );
  }
  if (asset.type === 'video') return <VideoThumbnail projectId={projectId} asset={asset} src={url} />;
  if (asset.type === 'audio') {
    return (
      <span className="asset-tile asset-tile--sound">
        <StaticWaveform />
      </span>
    );
  }
  return <AssetTile Icon={ICONS[asset.type] ?? FileText} text={assetTypeBadge(asset.type)} />;
}
