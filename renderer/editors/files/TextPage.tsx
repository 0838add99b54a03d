/*
 * Shows one text file with its editor, save button, counts and messages, and asks before unsaved
 * text is left. The text itself lives in the shared document store: useSource says where it is
 * read and written, useTextDocument gives its state, and each editor's typing goes back to the
 * store, which renders the page anew. Local state holds only the short word "saved" and whether
 * the leave dialog is open.
 */
import { FileX2 } from 'lucide-react';
import { Suspense, useMemo, useState } from 'react';
import { FRONTMATTER_PATTERN } from '../../../common/pipeline';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import {
  EmptyState,
  later,
  Spinner,
  UnsavedDialog,
  useExpiry,
  useIsMounted,
  useToastStore,
} from '../../widgets';
import { DocumentEditor } from '../documents/DocumentEditor';
import { OtherVersionNotice } from '../documents/OtherVersionNotice';
import { SaveButton } from '../documents/SaveButton';
import { isUnsaved } from '../documents/TextDocument';
import { fileSource } from '../documents/TextSource';
import { useSaveShortcut } from '../documents/useSaveShortcut';
import { useTextDocument } from '../documents/useTextDocument';
import { useTextDocuments } from '../documents/useTextDocuments';
import { FilePage, type FilePlace } from './FilePage';
import { VisualSpecEditor } from './VisualSpecEditor';
import { visualSpecSource } from './visualSpecText';

/**
 * Imported on demand, so CodeMirror's code editor is not needed for markdown or a spec; the
 * Suspense below covers the wait.
 */
const CodeEditor = later(async () => (await import('./CodeEditor')).default);

const SAVED_SHOWN_MS = 1500;

/** A text of the project in the editor of its kind. What is typed there outlives the page. */
export function TextPage(place: FilePlace) {
  const { t } = useTranslation();
  const { projectId, file, onClose } = place;
  const source = useSource(place);
  const document = useTextDocument(projectId, source);
  const { content, isLoading, exists, readError, saveError } = document;
  const revision = useProjectStore((state) => state.visualSpec?.revision);
  const [isSaved, setSaved] = useState(false);
  const [isLeaving, setLeaving] = useState(false);
  const isUnsavedText = isUnsaved(document);
  const isSpec = file.kind === 'visual-spec';
  // The body is the pattern's second group. A text without a header does not match, so body stays
  // undefined and the second count is not shown.
  const [, , body] = FRONTMATTER_PATTERN.exec(content) ?? [];
  const { save, discard, type } = useTextDocuments.getState();
  const isShown = useIsMounted();

  // Saves and reports, and tells its caller whether the text is in the file now. A save can also
  // end in false without an error, when others changed the file and there are two texts to choose
  // from; then there is no toast, as OtherVersionNotice is given the document.
  async function store(): Promise<boolean> {
    setSaved(false);
    const isKept = await save(source);
    // Read anew from the store: the document of this render is from before the save and would show
    // an old error or none.
    const { saveError } = useTextDocuments.getState().documents[source.key] ?? {};
    if (!isKept && saveError) {
      console.error('[FileEditor:handleSave] error:', saveError);
      useToastStore.getState().addToast({ message: saveError });
    }
    setSaved(isKept);
    return isKept;
  }
  // A file that is missing and has no typed text is not saved, or the shortcut would create an
  // empty one.
  useSaveShortcut(() => {
    if (exists || isUnsavedText) void store();
  });
  // The word about a spec stays: it says what is left to do.
  useExpiry(isSaved && !isSpec, SAVED_SHOWN_MS, () => setSaved(false));

  // Ends the dialog in one of two ways. Discarding puts the file's text back and closes; saving
  // closes only if the text got into the file, so after a failure the page stays with the typed
  // text.
  async function leave(how: 'saved' | 'discarded') {
    setLeaving(false);
    if (how === 'discarded') discard(source);
    else if (!(await store())) return;
    // During a slow save its user may have gone on to another page.
    if (isShown.current) onClose?.();
  }

  // For a spec the word also names the revision from the project store, with 0 while none is
  // known.
  const savedText = isSpec ? (
    <>
      <span>{t('fileEditor.visualSpecSaved', { revision: revision ?? 0 })}</span>
      {' · '}
      <span>{t('fileEditor.visualSpecStaleHint')}</span>
    </>
  ) : (
    t('fileEditor.saved')
  );

  return (
    <>
      <FilePage
        {...place}
        onClose={onClose && (() => (isUnsavedText ? setLeaving(true) : onClose()))}
        isScrolling={isSpec}
        head={
          <>
            {saveError ? (
              <span className="editor-page__error" role="alert" title={saveError}>
                {t('fileEditor.saveFailed')}
              </span>
            ) : (
              <span className="editor-page__status" role="status">
                {isSaved && savedText}
              </span>
            )}
            <SaveButton document={document} onSave={() => void store()} />
          </>
        }
        messages={<OtherVersionNotice source={source} document={document} />}
        // The letters of a form are nothing to count.
        foot={
          !isSpec && (
            <>
              {!isLoading && <span>{t('fileEditor.characters', { count: content.length })}</span>}
              {body && <span>{t('fileEditor.withoutHeader', { count: body.trim().length })}</span>}
              {isUnsavedText && <span>{t('fileEditor.unsavedChanges')}</span>}
            </>
          )
        }
      >
        {isLoading ? (
          <Spinner label={t('common.loading')} />
        ) : !exists && !isUnsavedText ? (
          <EmptyState
            icon={<FileX2 size={28} strokeWidth={1.4} />}
            title={readError ?? t('fileEditor.missing')}
          />
        ) : file.kind === 'markdown' ? (
          <DocumentEditor source={source} document={document} />
        ) : isSpec ? (
          <VisualSpecEditor content={content} onChange={(text) => type(source, text)} />
        ) : (
          <Suspense fallback={<Spinner />}>
            <CodeEditor value={content} onChange={(text) => type(source, text)} filePath={file.path} />
          </Suspense>
        )}
      </FilePage>
      {isLeaving && (
        <UnsavedDialog
          title={file.name}
          onClose={() => setLeaving(false)}
          onDiscard={() => void leave('discarded')}
          onSave={() => void leave('saved')}
        />
      )}
    </>
  );
}

/**
 * Depends on the file's single fields, not on the file object: SharedText makes a new object on
 * each render, which would otherwise mean a new source each time. A spec's source takes no
 * episode.
 */
export function useSource({ projectId, file: { path, episodeId, kind } }: FilePlace) {
  return useMemo(
    () =>
      kind === 'visual-spec' ? visualSpecSource(projectId, path) : fileSource({ projectId, path, episodeId }),
    [projectId, path, episodeId, kind],
  );
}
