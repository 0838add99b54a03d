/*
 * Shows one asset in an `AssetDialog` and supplies its foot: delete, facts or a failure, steps to
 * the neighbours, and download. The asset shown belongs to the parent: stepping calls `onShow`,
 * and the parent answers with another `asset`, while this component stays mounted and keeps its
 * state. Failures of both deletion and download end in one shared state, which replaces the facts
 * in the foot.
 */
import { Download, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { type ProjectAsset, toProjectRelativePath } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { AssetDialog } from '../../editors';
import { useTranslation } from '../../language';
import { assetTypeBadge, downloadResultMedia, formatFileSize, localeOf } from '../../stores';
import { Badge, Button, Steps } from '../../widgets';
import { useDeletion } from './useDeletion';

interface LibraryDialogProps {
  projectId: string;
  asset: ProjectAsset;
  /** Those that the library shows, in its order. */
  assets: readonly ProjectAsset[];
  onShow: (asset: ProjectAsset) => void;
  onDeleted: (asset: ProjectAsset) => void;
  onClose: () => void;
}

/** A file of the library, large, and from there to those beside it. */
export function LibraryDialog({ projectId, asset, assets, onShow, onDeleted, onClose }: LibraryDialogProps) {
  const { t, language } = useTranslation();
  const { path } = asset;
  // The path is kept with the reason because the dialog outlives a step to another asset. The foot
  // shows the reason just while that path is on show: a failure of file A is hidden on file B and
  // seen again on the way back to A.
  const [failed, setFailed] = useState<{ path: string; reason: string }>();
  const [isDownloading, setDownloading] = useState(false);
  // Closes over the `path` of its render, so a download that fails after the user has stepped on
  // is still put down to the file it was started for.
  const fail = (reason: string) => setFailed({ path, reason });
  const { askToDelete, question } = useDeletion(projectId, { onDeleted, onFailed: fail });

  // One flag covers the whole dialog, not one file: the button stays disabled until the running
  // download ends, even if another asset is shown meanwhile.
  async function download() {
    setDownloading(true);
    setFailed(undefined);
    // Both outcomes are turned into a value, a reason or undefined. A rejected call thus does not
    // throw here, and the flag is reset below in either case.
    const failure = await downloadResultMedia(path).then(
      (result) => (result.status === 'error' ? result.error : undefined),
      (error) => messageOf(error, t('assets.downloadFailed')),
    );
    if (failure) fail(t('assets.downloadFailedWhy', { reason: failure }));
    setDownloading(false);
  }

  const date = new Date(asset.createdAt).toLocaleString(localeOf(language), {
    dateStyle: 'short',
    timeStyle: 'short',
  });
  // `Steps` works with positions in `assets`, found by path, and `onStep` turns a position back
  // into an asset. The `!` there relies on positions from 0 to `count - 1`. An asset that is not
  // in the list has position -1.
  const foot = (
    <footer className="library-dialog__foot">
      <Button tone="danger" onClick={() => askToDelete(asset)}>
        <Trash2 size={16} />
        {t('common.delete')}
      </Button>
      {failed?.path === path ? (
        <p className="tl-few-lines" role="alert" title={failed.reason}>
          {failed.reason}
        </p>
      ) : (
        <span className="library-dialog__facts tl-one-line" title={path}>
          <Badge>{assetTypeBadge(asset.type)}</Badge> {formatFileSize(asset.size)} · {date} ·{' '}
          {toProjectRelativePath(projectId, path)}
        </span>
      )}
      <Steps
        position={assets.findIndex((other) => other.path === path)}
        count={assets.length}
        onStep={(position) => onShow(assets[position]!)}
        previousLabel={t('assets.previousAsset')}
        nextLabel={t('assets.nextAsset')}
      />
      <Button disabled={isDownloading} onClick={() => void download()}>
        <Download size={16} />
        {t(isDownloading ? 'assets.downloading' : 'assets.download')}
      </Button>
      {question}
    </footer>
  );
  return <AssetDialog projectId={projectId} asset={asset} onClose={onClose} foot={foot} />;
}
