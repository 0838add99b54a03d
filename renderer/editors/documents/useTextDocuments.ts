import { create } from 'zustand';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import { useUnsavedTexts } from '../../stores';
import { keepDraft, readDraft } from './keptDrafts';
import {
  EMPTY_DOCUMENT_STATE,
  isSameText,
  isUnsaved,
  type TextDocument,
  withChosenText,
  withFileText,
  withoutTyping,
  withWrittenText,
} from './TextDocument';
import type { TextSource } from './TextSource';
import { hearTyping } from './untoldTyping';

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
  /** The reading that counts, by key: the last one, unless a save has ended since. */
  const lastReads = new Map<string, symbol>();
  const lastSaves = new Map<string, Promise<boolean>>();

  function documentOf({ key }: TextSource): TextDocument {
    hearTyping();
    return get().documents[key] ?? EMPTY_DOCUMENT_STATE;
  }

  function change(source: TextSource, next: (document: TextDocument) => TextDocument): void {
    const before = documentOf(source);
    const document = next(before);
    set(({ documents }) => ({ documents: { ...documents, [source.key]: document } }));
    const { content, savedContent } = document;
    const isChanged = content !== before.content || savedContent !== before.savedContent;
    if (isChanged && isUnsaved(document)) keepDraft(source, { content, savedContent });
    else if (isUnsaved(before) && !isUnsaved(document)) keepDraft(source, undefined);
    if (!document.isLoading) useUnsavedTexts.getState().mark(source.key, isUnsaved(document));
  }

  /** Also when its disk was away at the first reading: then its draft has not been found yet either. */
  function hasNoText(source: TextSource): boolean {
    const document = documentOf(source);
    return !document.exists && !isUnsaved(document);
  }

  async function restoreDraft(source: TextSource): Promise<void> {
    const draft = await readDraft(source);
    if (draft && hasNoText(source)) {
      change(source, (document) => ({ ...document, ...draft, exists: true, isLoading: false }));
    }
  }

  async function saveNow(source: TextSource): Promise<boolean> {
    const { content, savedContent, isLoading, otherContent } = documentOf(source);
    if (isLoading || otherContent !== undefined) return false;
    change(source, (document) => ({ ...document, isSaving: true, saveError: undefined }));
    try {
      const found = await source.read();
      if (found !== undefined && !isSameText(found, savedContent) && found !== content) {
        change(source, (document) => ({ ...withFileText(document, found, source.merge), isSaving: false }));
        return documentOf(source).otherContent === undefined && saveNow(source);
      }
      const kept = (await source.write(content)) ?? content;
      lastReads.delete(source.key);
      change(source, (document) => {
        const isTypedOn = document.content !== content;
        return { ...withWrittenText(document, kept), content: isTypedOn ? document.content : kept };
      });
      return true;
    } catch (error) {
      const saveError = messageOf(error, t('common.saveFailed'));
      change(source, (document) => ({ ...document, isSaving: false, saveError }));
      return false;
    }
  }

  return {
    documents: {},

    async read(source) {
      const reading = Symbol();
      lastReads.set(source.key, reading);
      change(source, (document) => document);
      if (hasNoText(source)) await restoreDraft(source);
      let next: (document: TextDocument) => TextDocument;
      try {
        const found = await source.read();
        next = (document) => withFileText(document, found, source.merge);
      } catch (error) {
        const readError = messageOf(error, t('common.loadFailed'));
        next = (document) => ({ ...document, isLoading: false, readError });
      }
      // A text read before the end of the last save, or before a later reading, may be an old one.
      const isLatest = lastReads.get(source.key) === reading && !documentOf(source).isSaving;
      if (isLatest && get().documents[source.key]) change(source, next);
    },

    type: (source, content) => change(source, (document) => ({ ...document, content })),

    save(source) {
      // One after the other: the second save holds what was typed during the first.
      const saving = (lastSaves.get(source.key) ?? Promise.resolve()).then(() => saveNow(source));
      lastSaves.set(source.key, saving);
      return saving;
    },

    choose: (source, choice) => change(source, (document) => withChosenText(document, choice)),
    discard: (source) => change(source, withoutTyping),
    leave(source) {
      hearTyping();
      const { [source.key]: document, ...others } = get().documents;
      if (document && !isUnsaved(document) && !document.isSaving) set({ documents: others });
    },
  };
});
