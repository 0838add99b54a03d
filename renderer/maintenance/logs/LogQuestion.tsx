import type { ReactNode } from 'react';
import { useTranslation } from '../../language';
import { useMemoryStore } from '../../stores';
import { Button, Dialog, Notice, Spinner } from '../../widgets';

/** Asks before logs go, and stays until they have gone: a failure is told where it was asked for. */
export function LogQuestion(props: {
  title: string;
  onClose: () => void;
  onConfirm: () => void;
  children: ReactNode;
}) {
  const { t } = useTranslation();
  const { spanCleanupLoading: isRunning, spanCleanupError } = useMemoryStore();
  const { title, onClose, onConfirm, children } = props;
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
      {spanCleanupError && <CleanupFailure reason={spanCleanupError} />}
    </Dialog>
  );
}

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
