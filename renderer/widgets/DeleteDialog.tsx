import type { ReactNode } from 'react';
import { t } from '../language';
import { Button } from './Button';
import { Dialog } from './Dialog';

/** Asks once more before something is gone. */
export function DeleteDialog(props: {
  title: string;
  children: ReactNode;
  onClose: () => void;
  /** The dialog has closed by then. */
  onDelete: () => void;
}) {
  const { title, children, onClose, onDelete } = props;
  return (
    <Dialog
      title={title}
      onClose={onClose}
      width={380}
      footer={
        <>
          <Button
            tone="danger"
            onClick={() => {
              onClose();
              onDelete();
            }}
          >
            {t('common.delete')}
          </Button>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
        </>
      }
    >
      <p className="tl-dialog__text">{children}</p>
    </Dialog>
  );
}
