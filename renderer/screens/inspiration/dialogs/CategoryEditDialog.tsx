/*
 * Asks for the title of a new category or a new title for an existing one. The mode changes only
 * the labels; checks and saving are the same for both, and the dialog closes only after a
 * successful save.
 */
import { useState } from 'react';
import type { IpcResult } from '../../../../bridge';
import { useTranslation } from '../../../language';
import { Button, Dialog, TextField } from '../../../widgets';
import { onEnter } from './onEnter';
import { useSave } from './useSave';

interface CategoryEditDialogProps {
  mode: 'create' | 'edit';
  /**
   * Without one the field starts empty.
   */
  initialTitle?: string;
  /** Of the other categories. */
  existingTitles?: string[];
  onConfirm: (title: string) => Promise<IpcResult<unknown>>;
  onClose: () => void;
}

/** Names a category. */
export function CategoryEditDialog(props: CategoryEditDialogProps) {
  const { mode, initialTitle = '', existingTitles = [], onConfirm, onClose } = props;
  const { t } = useTranslation();
  const [title, setTitle] = useState(initialTitle);
  const { isSaving, error, setError, save } = useSave();
  // Checks and `onConfirm` use this form, while the field keeps the spaces as typed.
  const trimmed = title.trim();

  async function confirm() {
    // Enter also leads here, even while the button is disabled.
    if (isSaving) return;
    if (!trimmed) return setError(t('inspiration.categoryError.empty'));
    // Case does not count: " news " is refused when "News" exists. The category's own title must
    // not be in the list, or saving it unchanged or with other capitals would fail.
    if (existingTitles.some((known) => known.toLowerCase() === trimmed.toLowerCase()))
      return setError(t('inspiration.categoryError.duplicate'));
    if (await save(() => onConfirm(trimmed), 'common.saveFailed')) onClose();
  }

  return (
    <Dialog
      title={t(mode === 'create' ? 'inspiration.createCategory' : 'inspiration.renameCategory')}
      mustAnswer={title !== initialTitle}
      onClose={onClose}
      footer={
        <>
          <Button disabled={isSaving} onClick={onClose}>
            {t('inspiration.cancel')}
          </Button>
          <Button tone="primary" disabled={isSaving || !trimmed} onClick={confirm}>
            {t(
              isSaving ? 'inspiration.saving' : mode === 'create' ? 'inspiration.create' : 'inspiration.save',
            )}
          </Button>
        </>
      }
    >
      <TextField
        label={t('inspiration.categoryName')}
        placeholder={t('inspiration.categoryNamePlaceholder')}
        error={error}
        value={title}
        onChange={(text) => {
          setTitle(text);
          // The message was about the former text.
          setError(undefined);
        }}
        onKeyDown={onEnter(confirm)}
      />
    </Dialog>
  );
}
