/*
 * Offers the press that starts the making of media for a place. Normally it first opens a dialog
 * with the question and the warnings, whose primary button calls start; with isFree the outer
 * button calls start at once. Both ways share the same state: neither button can be pressed again
 * while a start is under way, and a failure is shown inside the dialog.
 */
import { useState } from 'react';
import { messageOf } from '../../../common/errors';
import type { Place } from '../../../common/project';
import { useTranslation } from '../../language';
import { showNotification, startAssetGeneration } from '../../stores';
import { Button, Dialog, Notice } from '../../widgets';
import { StorageWarning } from './StorageWarning';
import { WordFilmsWarning } from './WordFilmsWarning';

interface GenerateButtonProps {
  place: Place;
  label: string;
  /** How many media it makes, where others are there already. */
  count?: number;
  /** What follows costs no media: nobody need be asked. */
  isFree?: boolean;
}

/** Has made what a canvas lacks, after the same question as the card under the plan. */
export function GenerateButton({ place, label, count, isFree = false }: GenerateButtonProps) {
  const { t } = useTranslation();
  const [isAsking, setAsking] = useState(false);
  const [isStarting, setStarting] = useState(false);
  const [failure, setFailure] = useState('');

  async function start(): Promise<void> {
    setStarting(true);
    // The reason of the last try goes before the next one begins, or it would stand in the dialog
    // beside a start that may succeed.
    setFailure('');
    try {
      // The message and the closing wait for this to resolve; a rejection skips both and goes to
      // the catch.
      await startAssetGeneration(place);
      showNotification(t('chat.canvasReady.started'));
      setAsking(false);
    } catch (error) {
      setFailure(messageOf(error, t('chat.canvasReady.startFailed')));
      // A free start has opened no dialog, and the notice with the reason is drawn only there, so
      // a failure has to open it. After a question it is usually open already.
      setAsking(true);
    }
    // Reached after success and failure alike, since the catch does not throw again. Without it
    // the buttons would stay disabled.
    setStarting(false);
  }

  return (
    <>
      <Button disabled={isStarting} onClick={() => (isFree ? void start() : setAsking(true))}>
        {label}
      </Button>
      {isAsking && (
        <Dialog
          title={label}
          onClose={() => setAsking(false)}
          width={520}
          footer={
            <>
              <Button onClick={() => setAsking(false)}>{t('common.cancel')}</Button>
              <Button tone="primary" disabled={isStarting} onClick={() => void start()}>
                {t(`chat.canvasReady.${isStarting ? 'starting' : 'confirmStart'}`)}
              </Button>
            </>
          }
        >
          <p>{t(`chat.canvasReady.${count ? 'confirmSome' : 'confirmBody'}`, { count })}</p>
          <StorageWarning place={place} />
          <WordFilmsWarning place={place} />
          {failure && <Notice tone="danger">{failure}</Notice>}
        </Dialog>
      )}
    </>
  );
}
