import type { ReactNode } from 'react';
import { useTranslation } from '../language';
import { Button, Dialog } from '../widgets';

/** Names what will go before it goes. Enter leaves everything as it is. */
export function CleanupDialog(props: {
  /** What the press does; it is the question's title, too. */
  action: string;
  onClose: () => void;
  /** The dialog has closed by then. */
  onConfirm: () => void;
  children: ReactNode;
}) {
  const { t } = useTranslation();
  const { action, onClose, onConfirm, children } = props;
  return (
    <Dialog
      title={action}
      onClose={onClose}
      footer={
        <>
          <Button
            tone="danger"
            onClick={() => {
              onClose();
              onConfirm();
            }}
          >
            {action}
          </Button>
          <Button data-first onClick={onClose}>
            {t('common.cancel')}
          </Button>
        </>
      }
    >
      {children}
    </Dialog>
  );
}
