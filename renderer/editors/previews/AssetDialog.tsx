import { FolderOpen } from 'lucide-react';
import type { ProjectAsset } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { decodeText } from '../../../common/text';
import { useTranslation } from '../../language';
import { showInFolder, useLoaded } from '../../stores';
import { Button, Dialog, fetchMediaBytes, Notice } from '../../widgets';
import { assetPageUrl } from './assetPageUrl';
import { parseSrt } from './parseSrt';
import { renderAssetPreview } from './renderAssetPreview';
import './AssetDialog.css';

interface AssetDialogProps {
  projectId: string;
  asset: ProjectAsset;
  onClose: () => void;
}

/** One asset over the window, as large as it allows. */
export function AssetDialog({ projectId, asset, onClose }: AssetDialogProps) {
  const { t } = useTranslation();
  const isLow = asset.type === 'audio' || asset.type === 'srt';
  return (
    <Dialog
      title={asset.name}
      width={isLow ? 600 : 1100}
      onClose={onClose}
      footer={
        <Button tone="quiet" onClick={() => void showInFolder({ projectId, path: asset.path })}>
          <FolderOpen size={14} />
          {t('previews.showInFolder')}
        </Button>
      }
    >
      <div className="asset-dialog" data-low={isLow || undefined}>
        {asset.type === 'srt' ? (
          <Subtitles projectId={projectId} asset={asset} />
        ) : (
          renderAssetPreview(projectId, asset, t)
        )}
      </div>
    </Dialog>
  );
}

function Subtitles({ projectId, asset }: { projectId: string; asset: ProjectAsset }) {
  const { t } = useTranslation();
  const url = assetPageUrl(projectId, asset);
  const file = useLoaded(url, () => fetchMediaBytes(url).then(decodeText));
  if (file.state === 'failed') {
    return <Notice tone="danger">{messageOf(file.error, t('previews.failed'))}</Notice>;
  }
  const entries = file.state === 'ready' ? parseSrt(file.value) : [];
  if (file.state === 'ready' && entries.length === 0) {
    return <pre>{file.value.trim() ? file.value : t('previews.emptyFile')}</pre>;
  }
  return renderAssetPreview(projectId, asset, t, entries);
}
