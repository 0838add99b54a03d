import { useTranslation } from '../../language';
import { Button } from '../../widgets';
import { isUnsaved, type TextDocument } from './TextDocument';

interface SaveButtonProps {
  document: TextDocument;
  onSave: () => void;
  /** Saving says something even when nothing was typed. */
  savesUnchanged?: boolean;
}

/** Shows by its tone that there is something to save. */
export function SaveButton({ document, onSave, savesUnchanged = false }: SaveButtonProps) {
  const { t } = useTranslation();
  const { isSaving, otherContent } = document;
  const isDirty = isUnsaved(document);
  return (
    <Button
      tone={isDirty || savesUnchanged ? 'primary' : 'plain'}
      data-dirty={isDirty || undefined}
      data-saving={isSaving || undefined}
      // Between two texts the user chooses first.
      disabled={isSaving || otherContent !== undefined || !(isDirty || savesUnchanged)}
      // Who saves goes on writing.
      onMouseDown={(event) => event.preventDefault()}
      onClick={onSave}
    >
      {t(isSaving ? 'fileEditor.saving' : 'fileEditor.save')}
    </Button>
  );
}
