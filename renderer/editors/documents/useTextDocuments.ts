import { create } from 'zustand';
import { t } from '../../language';
import { messageOf } from '../../stores';
import { keepDraft, readDraft } from './keptDrafts';
import {
  isSameText,
  isUnsaved,
  NEW_DOCUMENT,
  type TextDocument,
  withChosenText,
  withFileText,
  withoutTyping,
  withWrittenText,
} from './TextDocument';
import type { TextSource } from './TextSource';

interface TextDocuments {
  /** By the key of their source. */
  documents: Record<string, TextDocument>;
  /** Reads the file, at first and whenever it may have changed. */
  read(source: TextSource): Promise<void>;
  type(source: TextSource, content: string): void;
  /** False when the text is not in the file now: the document says why, or holds two texts to choose from. */
  save(source: TextSource): Promise<boolean>;
  /** Between the typed text and the one others wrote into the file. */
  choose(source: TextSource, choice: 'typed' | 'file'): void;
  /** Back to the file's text. */
  discard(source: TextSource): void;
  /** Forgets a text that no editor shows, unless it is unsaved. */
  leave(source: TextSource): void;
}

/** The texts in this window's editors. Unsaved ones outlive their editor, their project and the window. */
export const useTextDocuments = create<TextDocuments>()((set, get) => {
  const lastReads = new Map<string, number>();

  function documentOf({ key }: TextSource): TextDocument {
    const known = get().documents[key];
    if (known) return known;
    const draft = readDraft(key);
    return draft ? { ...NEW_DOCUMENT, ...draft, exists: true, isLoading: false } : NEW_DOCUMENT;
  }

  function change(source: TextSource, next: (document: TextDocument) => TextDocument): void {
    const before = documentOf(source);
    const document = next(before);
    set(({ documents }) => ({ documents: { ...documents, [source.key]: document } }));
    if (document.content === before.content && document.savedContent === before.savedContent) return;
    const { content, savedContent } = document;
    keepDraft(source.key, isUnsaved(document) ? { content, savedContent } : undefined);
  }

  return {
    documents: {},

    async read(source) {
      const number = (lastReads.get(source.key) ?? 0) + 1;
      lastReads.set(source.key, number);
      change(source, (document) => document);
      let next: (document: TextDocument) => TextDocument;
      try {
        const found = await source.read();
        next = (document) => withFileText(document, found);
      } catch (error) {
        next = (document) => ({
          ...document,
          isLoading: false,
          error: messageOf(error, t('common.loadFailed')),
        });
      }
      // A text read before the last save, or before a later reading, is an old one.
      if (lastReads.get(source.key) === number && get().documents[source.key]) change(source, next);
    },

    type: (source, content) => change(source, (document) => ({ ...document, content })),

    async save(source) {
      const { content, savedContent, isSaving, otherContent } = documentOf(source);
      if (isSaving || otherContent !== undefined) return false;
      change(source, (document) => ({ ...document, isSaving: true, error: undefined }));
      try {
        const found = await source.read();
        if (found !== undefined && !isSameText(found, savedContent) && found !== content) {
          change(source, (document) => ({ ...withFileText(document, found), isSaving: false }));
          return false;
        }
        const kept = (await source.write(content)) ?? content;
        lastReads.delete(source.key);
        change(source, (document) => {
          const isTypedOn = document.content !== content;
          return { ...withWrittenText(document, kept), content: isTypedOn ? document.content : kept };
        });
        return true;
      } catch (error) {
        change(source, (document) => ({
          ...document,
          isSaving: false,
          error: messageOf(error, t('common.saveFailed')),
        }));
        return false;
      }
    },

    choose: (source, choice) => change(source, (document) => withChosenText(document, choice)),
    discard: (source) => change(source, withoutTyping),
    leave(source) {
      const { [source.key]: document, ...others } = get().documents;
      if (document && !isUnsaved(document) && !document.isSaving) set({ documents: others });
    },
  };
});
