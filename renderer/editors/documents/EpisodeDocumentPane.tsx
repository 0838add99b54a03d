/*
 * Shows one document of an episode in whichever state it is: loading, unreadable, not begun or
 * open in the editor. The document comes in through props, while typing and saving go to the
 * shared store by its source, so the caller has to pass the updated document back in.
 */
import { FilePlus2 } from 'lucide-react';
import { useTranslation } from '../../language';
import { getDocumentDisplayName, newDocumentContent } from '../../stores';
import { Button, EmptyState, Notice, Spinner } from '../../widgets';
import { DocumentEditor } from './DocumentEditor';
import { OtherVersionNotice } from './OtherVersionNotice';
import { SaveButton } from './SaveButton';
import { isUnsaved, type TextDocument } from './TextDocument';
import type { TextSource } from './TextSource';
import { useTextDocuments } from './useTextDocuments';
import './EditorPage.css';

interface EpisodeDocumentPaneProps {
  source: TextSource;
  document: TextDocument;
  fileName: string;
  labelKey: string;
}

/** One planning document of an episode, or the way to begin it. */
export function EpisodeDocumentPane({ source, document, fileName, labelKey }: EpisodeDocumentPaneProps) {
  const { t } = useTranslation();
  const { type, save } = useTextDocuments.getState();
  const { isLoading, exists, isSaving, readError, saveError } = document;
  const error = saveError ?? readError;
  // Unsaved typing counts as text, so a document that has no file yet still gets its editor.
  const hasText = exists || isUnsaved(document);

  if (isLoading) return <Spinner label={t('common.loading')} />;
  // Comes before the offer of a blank document: a file that merely couldn't be read must not look
  // like one that doesn't exist, or a blank text could be saved in its place. With text at hand,
  // the error shows in the toolbar instead.
  if (!hasText && error) return <Notice tone="danger">{error}</Notice>;
  if (!hasText) {
    return (
      <EmptyState
        icon={<FilePlus2 size={28} strokeWidth={1.4} />}
        title={t('episodeWorkspace.noDocTitle', { name: t(labelKey) })}
        text={t('episodeWorkspace.noDocDesc')}
        action={
          <Button
            tone="primary"
            disabled={isSaving}
            onClick={() => {
              // The text has to be in the store first, since `save` is given the source and no
              // content.
              type(source, newDocumentContent(t(labelKey)));
              void save(source);
            }}
          >
            {t('episodeWorkspace.createBlankDoc')}
          </Button>
        }
      />
    );
  }
  const name = getDocumentDisplayName({ relativePath: fileName, translate: t });
  return (
    <section className="editor-page" aria-label={name}>
      <DocumentEditor source={source} document={document}>
        {error && (
          <span className="editor-page__error" role="alert" title={error}>
            {error}
          </span>
        )}
        <SaveButton document={document} onSave={() => void save(source)} />
      </DocumentEditor>
      <div className="editor-page__messages">
        <OtherVersionNotice source={source} document={document} />
      </div>
    </section>
  );
}
