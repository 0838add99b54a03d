/*
 * Imports a sound from the listed cache files in two steps within one dialog: pick a file, then
 * describe it in `UserSfxForm`. `chosen` decides which step is shown: undefined means the list, a
 * file means the form. The files are loaded when the dialog mounts, and can be heard before one is
 * chosen. A successful import reports through `onImported` and closes; a failed one leaves the
 * form open with the reason above it.
 */
import { ChevronLeft, Pause, Play } from 'lucide-react';
import { useState } from 'react';
import { messageOf } from '../../../../common/errors';
import type { JianyingCacheFile, UserSfxMetadata } from '../../../../common/sounds';
import { useTranslation } from '../../../language';
import { useSoundPreview } from '../../../panels';
import { importUserSfxFromJianying, listJianyingSfxCache, useLoaded } from '../../../stores';
import {
  Badge,
  Button,
  Dialog,
  EmptyState,
  IconButton,
  Notice,
  RowsInSight,
  Spinner,
} from '../../../widgets';
import { UserSfxForm } from './UserSfxForm';

interface JianyingSfxImportDialogProps {
  open: boolean;
  onClose: () => void;
  onImported: () => void;
}

/** Takes a sound that an editing program keeps on this computer into the user's own library. */
export function JianyingSfxImportDialog({ open, ...rest }: JianyingSfxImportDialogProps) {
  // The inner dialog exists just while `open` is true. Closing it unmounts it, so the chosen file,
  // the failure and the flag start afresh at the next opening.
  return open && <ImportDialog {...rest} />;
}

function ImportDialog({ onClose, onImported }: Omit<JianyingSfxImportDialogProps, 'open'>) {
  const { t } = useTranslation();
  const [chosen, setChosen] = useState<JianyingCacheFile>();
  const [isImporting, setImporting] = useState(false);
  const [failure, setFailure] = useState<string>();
  const preview = useSoundPreview();
  // An answer without success is thrown so that it ends in the 'failed' state, the same as a call
  // that rejects. Below, `list.error` then covers both.
  const list = useLoaded('cache', async () => {
    const answer = await listJianyingSfxCache();
    if (!answer.success) throw new Error(answer.error);
    return answer.files;
  });

  // Sends the path and app of the chosen file together with what the form collected. Without a
  // chosen file it does nothing.
  async function importChosen(metadata: UserSfxMetadata): Promise<void> {
    if (!chosen) return;
    const { absolutePath: sourcePath, sourceApp } = chosen;
    setImporting(true);
    setFailure(undefined);
    try {
      const answer = await importUserSfxFromJianying({ sourcePath, sourceApp, metadata });
      if (answer.success) {
        // The parent is told first, so it can reload, and then the dialog closes. The `return`
        // skips the reset at the end, which is meant for the failures.
        onImported();
        return onClose();
      }
      // One code has a text of its own. Any other refusal shows the error it came with, or the
      // general text if that is empty.
      setFailure(
        answer.code === 'ALREADY_IMPORTED'
          ? t('assets.sfx.errors.alreadyImported')
          : answer.error || t('assets.loadFailed'),
      );
    } catch (error) {
      setFailure(messageOf(error, t('assets.loadFailed')));
    }
    // Reached after a refusal and after an exception alike, so the form can be submitted again.
    setImporting(false);
  }
  // Serves both directions: a file leads to the form, undefined leads back to the list. The
  // preview is stopped because the list with its pause button disappears, and an old failure is
  // cleared because it belonged to the previous choice.
  function choose(file: JianyingCacheFile | undefined) {
    preview.stop();
    setFailure(undefined);
    setChosen(file);
  }

  // A failed import takes precedence over a failed listing; both share the one notice.
  const reason =
    failure ?? (list.state === 'failed' ? messageOf(list.error, t('assets.loadFailed')) : undefined);
  // `mustAnswer` is set once a file is chosen, that is, while the form with its input is on show.
  // The list may be left without it.
  return (
    <Dialog
      title={t('assets.sfx.jianyingDialogTitle')}
      subtitle={chosen?.fileName}
      width={560}
      mustAnswer={chosen !== undefined}
      onClose={onClose}
    >
      {reason && <Notice tone="danger">{reason}</Notice>}
      {chosen ? (
        <>
          <Button tone="quiet" className="sfx-import__back" onClick={() => choose(undefined)}>
            <ChevronLeft size={16} />
            {t('common.back')}
          </Button>
          <UserSfxForm
            mode="create"
            sourcePath={chosen.absolutePath}
            submitting={isImporting}
            onCancel={onClose}
            onSubmit={(metadata) => void importChosen(metadata)}
          />
        </>
      ) : (
        <div className="sfx-import__list">
          {list.state === 'loading' && <Spinner label={t('common.loading')} />}
          {list.state === 'ready' && list.value.length === 0 && (
            <EmptyState
              title={t('assets.sfx.jianyingDialogEmpty')}
              text={t('assets.sfx.jianyingDialogEmptyHint')}
            />
          )}
          <RowsInSight
            rows={list.state === 'ready' ? list.value : []}
            keyOf={({ absolutePath }) => absolutePath}
            height={38}
          >
            {(file) => {
              // The absolute path is the identity throughout: as row key, as the id given to the
              // preview, and when looking up failed previews.
              const isPlaying = preview.playingId === file.absolutePath;
              return (
                <div className="sfx-import__row">
                  <IconButton
                    label={t(isPlaying ? 'player.pause' : 'player.play')}
                    onClick={() => preview.toggle(file.absolutePath, file.previewUrl)}
                  >
                    {isPlaying ? <Pause size={16} /> : <Play size={16} />}
                  </IconButton>
                  <span className="tl-one-line" title={file.fileName}>
                    {file.fileName}
                  </span>
                  {preview.failedIds.includes(file.absolutePath) && (
                    <Badge tone="danger">{t('assets.sfx.previewFailed')}</Badge>
                  )}
                  {file.alreadyImported && <Badge>{t('assets.sfx.jianyingAlreadyImported')}</Badge>}
                  <Button disabled={file.alreadyImported} onClick={() => choose(file)}>
                    {t('assets.sfx.jianyingImportAction')}
                  </Button>
                </div>
              );
            }}
          </RowsInSight>
        </div>
      )}
    </Dialog>
  );
}
