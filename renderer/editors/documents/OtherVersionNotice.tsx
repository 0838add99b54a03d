/*
 * Appears when a document carries a second version of its text, and opens a comparison of the two.
 * The decision goes to the text store, either for the typed text, with changes taken over from the
 * file, or for the file.
 */
import { FileDiff } from 'lucide-react';
import { lazy, Suspense, useState } from 'react';
import { useTranslation } from '../../language';
import { Button, Dialog, Notice, Spinner } from '../../widgets';
import type { TextDocument } from './TextDocument';
import type { TextSource } from './TextSource';
import { useTextDocuments } from './useTextDocuments';

/**
 * Loaded when a comparison is first opened, so the merge editor doesn't weigh on pages that merely
 * show the notice.
 */
const TextComparison = lazy(() => import('./TextComparison'));

/** For the messages over a text. Tells that a file changed under unsaved typing, and lets its user choose between the two texts. */
export function OtherVersionNotice({ source, document }: { source: TextSource; document: TextDocument }) {
  const { t } = useTranslation();
  const [isComparing, setComparing] = useState(false);
  const { content, otherContent } = document;
  // Compares with undefined because an empty file is also another version.
  if (otherContent === undefined) return null;
  const choose = (choice: 'typed' | 'file') => {
    setComparing(false);
    useTextDocuments.getState().choose(source, choice);
  };
  return (
    <>
      <Notice tone="warning">
        <span>{t('fileEditor.otherVersion.notice')}</span>
        <Button onClick={() => setComparing(true)}>
          <FileDiff size={16} />
          {t('fileEditor.otherVersion.compare')}
        </Button>
      </Notice>
      {isComparing && (
        <Dialog
          title={t('fileEditor.otherVersion.title')}
          subtitle={t('fileEditor.otherVersion.subtitle')}
          width={980}
          onClose={() => setComparing(false)}
        >
          <Suspense fallback={<Spinner />}>
            <TextComparison
              typed={content}
              file={otherContent}
              onKeepTyped={(text) => {
                // The text from the comparison may differ from what was typed, so it goes into the
                // store before the choice. In the other order, 'typed' would be settled on the
                // text without the changes taken over.
                useTextDocuments.getState().type(source, text);
                choose('typed');
              }}
              onTakeFile={() => choose('file')}
            />
          </Suspense>
        </Dialog>
      )}
    </>
  );
}
