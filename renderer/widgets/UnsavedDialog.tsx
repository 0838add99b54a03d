/*
 * Offers three ways out: close the question, discard or save. The buttons call only their own
 * callback and not `onClose`, so `onDiscard` and `onSave` must also see to it that the dialog goes
 * away.
 */
import { t } from '../language';
import { Button } from './Button';
import { Dialog } from './Dialog';

/** Asks before something goes that was typed and not saved. */
export function UnsavedDialog(props: {
  title: string;
  /** Back to the text. */
  onClose: () => void;
  onDiscard: () => void;
  onSave: () => void;
}) {
  return (
    <Dialog
      title={props.title}
      onClose={props.onClose}
      footer={
        <>
          <Button tone="danger" onClick={props.onDiscard}>
            {t('fileEditor.discard')}
          </Button>
          <Button tone="primary" onClick={props.onSave}>
            {t('fileEditor.saveAndClose')}
          </Button>
        </>
      }
    >
      <p className="tl-dialog__text">{t('fileEditor.unsavedChangesConfirm')}</p>
    </Dialog>
  );
}
