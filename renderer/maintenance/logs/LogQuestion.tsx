/*
 * Holds the confirmation dialog that both clean-up cards use, and the failure notice that appears
 * in it or on the cards. The dialog never closes itself after a confirmation: its owner does that
 * once the clean-up has brought a result.
 */
import type { ReactNode } from 'react';
import { useTranslation } from '../../language';
import { useMemoryStore } from '../../stores';
import { Button, Dialog, Notice, Spinner } from '../../widgets';

/** Asks before logs go, and stays until they have gone: a failure is told where it was asked for. */
export function LogQuestion(props: {
  title: string;
  onClose: () => void;
  /**
   * Starts the clean-up without closing the dialog, unlike in `CleanupDialog`, where closing comes
   * first.
   */
  onConfirm: () => void;
  /** Why its last try has failed. */
  problem: string | null;
  children: ReactNode;
}) {
  const { t } = useTranslation();
  // True for a clean-up from either card, so a second one can't be confirmed meanwhile. The cancel
  // button stays enabled; it closes the question but doesn't call off the deletion.
  const isRunning = useMemoryStore((state) => state.spanCleanupLoading);
  const { title, onClose, onConfirm, problem, children } = props;
  return (
    <Dialog
      title={title}
      onClose={onClose}
      footer={
        <>
          <Button tone="danger" disabled={isRunning} onClick={onConfirm}>
            {isRunning && <Spinner />}
            {t(`settings.memory.spans.${isRunning ? 'timeCleanup.cleanupRunning' : 'confirmAction'}`)}
          </Button>
          <Button data-first onClick={onClose}>
            {t('settings.memory.spans.cancel')}
          </Button>
        </>
      }
    >
      <p className="tl-dialog__text">{children}</p>
      {problem && <CleanupFailure reason={problem} />}
    </Dialog>
  );
}

/**
 * Also used by the cards themselves, for a failure whose question has been closed.
 */
export function CleanupFailure({ reason }: { reason: string }) {
  const { t } = useTranslation();
  return (
    <Notice tone="danger">
      <span>
        {t('settings.memory.spans.errors.cleanup')}: {reason}
      </span>
    </Notice>
  );
}
