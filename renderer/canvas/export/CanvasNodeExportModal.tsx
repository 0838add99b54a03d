/*
 * Runs one export and shows its course in a dialog. The loader starts the export for the chosen
 * folder, progress reports go into state, and the loader's state decides whether a progress bar,
 * an error or the finished archive is shown. The dialog can't be closed until the export has
 * ended, in success or in failure.
 */
import { useState } from 'react';
import type { AssetExportProgress } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { exportNodeAssets, showInFolder, useLoaded } from '../../stores';
import { Button, Dialog, Notice, ProgressBar } from '../../widgets';
import './CanvasNodeExportModal.css';

interface CanvasNodeExportModalProps {
  outputDirectory: string;
  projectTitle: string;
  onClose: () => void;
}

/** Exports the files of the open canvas while it is shown, and tells where they are. */
export function CanvasNodeExportModal({ onClose, ...target }: CanvasNodeExportModalProps) {
  const { t } = useTranslation();
  const [progress, setProgress] = useState<AssetExportProgress>();
  // The folder serves as the key of the load, and setProgress is handed over as the receiver of
  // the reports. Target holds the folder and the title but not onClose, which was split off above.
  const exported = useLoaded(target.outputDirectory, () => exportNodeAssets(target, setProgress));
  // A failure counts as over too; otherwise the dialog could not be closed after one.
  const isOver = exported.state !== 'loading';
  const result = exported.state === 'ready' ? exported.value : undefined;

  return (
    <Dialog
      title={t('canvas.tree.exportModal.title')}
      width={440}
      onClose={isOver ? onClose : undefined}
      footer={
        <>
          <Button disabled={!isOver} onClick={onClose}>
            {t('common.close')}
          </Button>
          {result && (
            <Button tone="primary" onClick={() => void showInFolder({ path: result.zipPath })}>
              {t('canvas.tree.exportModal.reveal')}
            </Button>
          )}
        </>
      }
    >
      {exported.state === 'loading' && <Progress progress={progress} />}
      {exported.state === 'failed' && (
        <Notice tone="danger">{messageOf(exported.error, t('canvas.tree.exportModal.error'))}</Notice>
      )}
      {result && (
        <div className="canvas-export">
          <Notice tone="success">{t('canvas.tree.exportModal.done', { count: result.exportedCount })}</Notice>
          {result.skippedCount > 0 && (
            <Notice tone="warning">
              {t('canvas.tree.exportModal.skipped', { count: result.skippedCount })}
            </Notice>
          )}
          <code className="tl-well canvas-export__path">{result.zipPath}</code>
        </div>
      )}
    </Dialog>
  );
}

/**
 * Before the first report, and in phases other than copying, there are no numbers to show, so the
 * bar gets no share. While copying, file 2 of 3 gives (2 - 1) / 3, a third, and the last file two
 * thirds, so the bar is never full before the result arrives.
 */
function Progress({ progress }: { progress: AssetExportProgress | undefined }) {
  const { t } = useTranslation();
  if (progress?.phase !== 'copying') {
    const text = t('canvas.tree.exportModal.preparing');
    return (
      <div className="canvas-export">
        <ProgressBar label={text} />
        <p role="status">{text}</p>
      </div>
    );
  }
  const { current, total, fileName } = progress;
  const text = t('canvas.tree.exportModal.copying', { current, total });
  return (
    <div className="canvas-export">
      {/* The file of this number is still on its way. */}
      <ProgressBar label={text} share={(current - 1) / total} />
      <p className="tl-figures">{text}</p>
      <p className="tl-one-line canvas-export__file">{fileName}</p>
    </div>
  );
}
