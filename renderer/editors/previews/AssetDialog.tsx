import { FolderOpen } from 'lucide-react';
import type { ProjectAsset } from '../../../common/assets';
import { useTranslation } from '../../language';
import { showInFolder } from '../../stores';
import { Button, Dialog } from '../../widgets';
import { AssetPreview } from './AssetPreview';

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
        <AssetPreview projectId={projectId} asset={asset} />
      </div>
    </Dialog>
  );
}
