/*
 * Shows the outcome of an update check, and leads through download and installation when there is
 * a version to offer. The version data comes from the project store, while useUpdateInstall
 * supplies the phase, the progress and the two actions. The phase drives the main button: it
 * starts the download, is locked while work is under way, and installs once the phase is ready.
 */
import { useTranslation } from '../language';
import { openExternal, useProjectStore } from '../stores';
import { Button, Dialog, MarkdownView, Notice, ProgressBar } from '../widgets';
import { useUpdateInstall } from './useUpdateInstall';
import './UpdateDialog.css';

/** Offers the version that the last check found, or tells that there is none. */
export function UpdateDialog() {
  const { t } = useTranslation();
  // Without a selector this subscribes to the whole store, so any change in it redraws the dialog.
  const { updatePolicy, latestVersion, releaseNotes, feedUrl, downloadUrl, portableDownloadUrl } =
    useProjectStore();
  const { phase, progress, error, download, install } = useUpdateInstall(feedUrl);
  const close = () => useProjectStore.getState().setShowUpdateDialog(false);

  if (updatePolicy === 'none') {
    return (
      <Dialog
        title={t('update.upToDateTitle')}
        subtitle={t('update.currentVersion')}
        onClose={close}
        footer={
          <Button tone="primary" onClick={close}>
            {t('common.ok')}
          </Button>
        }
      />
    );
  }

  // A forced update changes the wording, removes the button for later and sets mustAnswer on the
  // dialog.
  const isForced = updatePolicy === 'force';
  // Both phases lock the main button and show the bar, but the button for later is locked only
  // while downloading and can be used again during preparation.
  const isBusy = phase === 'downloading' || phase === 'preparing';
  // The text is looked up by phase, so a new phase needs an entry here. The result also labels the
  // progress bar. Progress counts in percent while the bar takes a share: 40 is written as 40% and
  // passed as 0.4.
  const action = {
    idle: isForced ? 'update.forceUpdate' : 'update.updateNow',
    downloading: 'update.downloading',
    preparing: 'update.preparingInstall',
    ready: 'update.restartInstall',
  }[phase];

  return (
    <Dialog
      title={t(isForced ? 'update.forceTitle' : 'update.title')}
      subtitle={`v${latestVersion}`}
      onClose={close}
      mustAnswer={isForced}
      width={480}
      footer={
        <>
          {portableDownloadUrl && (
            <span className="update-dialog__portable">
              {t('update.portableHint')}
              <Button tone="quiet" onClick={() => openExternal(portableDownloadUrl)}>
                {t('update.portableDownload')}
              </Button>
            </span>
          )}
          {!isForced && (
            <Button
              disabled={phase === 'downloading'}
              onClick={() => {
                // Closing alone only hides the dialog; putting the update off is a separate step
                // in the store.
                useProjectStore.getState().dismissUpdate();
                close();
              }}
            >
              {t('update.remindLater')}
            </Button>
          )}
          <Button tone="primary" disabled={isBusy} onClick={phase === 'ready' ? install : download}>
            {t(action)}
          </Button>
        </>
      }
    >
      {releaseNotes.trim() && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
        <div className="update-dialog__notes" tabIndex={0}>
          <MarkdownView content={releaseNotes} />
        </div>
      )}
      {isBusy && (
        <div className="update-dialog__progress">
          <ProgressBar label={t(action)} share={progress / 100} />
          <span>{phase === 'preparing' ? t('update.preparingInstall') : `${progress}%`}</span>
        </div>
      )}
      {error && (
        <Notice tone="danger">
          <span className="update-dialog__error">{error}</span>
          <Button onClick={() => openExternal(downloadUrl)}>{t('update.manualDownload')}</Button>
        </Notice>
      )}
    </Dialog>
  );
}
