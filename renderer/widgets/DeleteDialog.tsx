import type { ReactNode } from 'react';
import { t } from '../language';
import { Button } from './Button';
import { Dialog } from './Dialog';

/** Asks once more before something is gone. */
export function DeleteDialog(props: {
  title: string;
  children?: ReactNode;
  /** What the press does, where it is not called "Delete". */
  action?: string;
  /** Enter deletes at once: there is a way back. */
  isUndoable?: boolean;
  onClose: () => void;
  /** The dialog has closed by then. */
  onDelete: () => void;
}) {
  const { title, children, action = t('common.delete'), isUndoable, onClose, onDelete } = props;
  return (
    <Dialog
      title={title}
      onClose={onClose}
      width={380}
      footer={
        <>
          <Button
            tone="danger"
            data-first={isUndoable}
            onClick={() => {
              onClose();
              onDelete();
            }}
          >
            {action}
          </Button>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
        </>
      }
    >
      {children && <p className="tl-dialog__text">{children}</p>}
    </Dialog>
  );
}
