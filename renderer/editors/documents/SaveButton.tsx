import { useTranslation } from '../../language';
import { Button } from '../../widgets';
import { isUnsaved, type TextDocument } from './TextDocument';

/** Shows by its tone that there is something to save. */
export function SaveButton({ document, onSave }: { document: TextDocument; onSave: () => void }) {
  const { t } = useTranslation();
  const { isSaving } = document;
  const isDirty = isUnsaved(document);
  return (
    <Button
      tone={isDirty ? 'primary' : 'plain'}
      data-dirty={isDirty || undefined}
      data-saving={isSaving || undefined}
      disabled={isSaving || !isDirty}
      onClick={onSave}
    >
      {t(isSaving ? 'fileEditor.saving' : 'fileEditor.save')}
    </Button>
  );
}
