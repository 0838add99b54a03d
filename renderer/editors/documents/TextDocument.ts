import type { TextSource } from './TextSource';

/** A text file in an editor: what is typed, and what the file holds. */
export interface TextDocument {
  content: string;
  /** The file's text that the typing goes on from. */
  savedContent: string;
  /** What others have made of the file under unsaved typing; the user says which of the two stays. */
  otherContent?: string;
  /** Whether the file is there, as far as known. */
  exists: boolean;
  isLoading: boolean;
  isSaving: boolean;
  /** Why it could not be read; holds until the next reading. */
  readError?: string;
  /** Why it could not be saved; holds until the next attempt. */
  saveError?: string;
}

export const EMPTY_DOCUMENT_STATE: TextDocument = {
  content: '',
  savedContent: '',
  exists: false,
  isLoading: true,
  isSaving: false,
};

export function isUnsaved({ content, savedContent }: TextDocument): boolean {
  return content !== savedContent;
}

/** Some writers add or cut blank space at the ends: that alone is no change. */
export function isSameText(one: string, other: string): boolean {
  return one.trim() === other.trim();
}

/** The file was read: `found` is its text, or nothing when there is none. Typed text is never replaced. */
export function withFileText(
  document: TextDocument,
  found: string | undefined,
  merge?: TextSource['merge'],
): TextDocument {
  const { content, savedContent, otherContent: _, ...rest } = document;
  const read = { ...rest, exists: found !== undefined, isLoading: false, readError: undefined };
  const text = found ?? '';
  if (!isUnsaved(document)) return { ...read, content: text, savedContent: text };
  if (isSameText(text, savedContent)) return { ...read, content, savedContent };
  if (text === content) return { ...read, content, savedContent: text };
  // A file that is gone leaves nothing to choose from: saving brings it back.
  if (found === undefined) return { ...read, content, savedContent: '' };
  const merged = merge?.(content, savedContent, text);
  if (merged !== undefined) return { ...read, content: merged, savedContent: text };
  return { ...read, content, savedContent, otherContent: text };
}

/** The file now holds `written`; what was typed meanwhile stays unsaved. */
export function withWrittenText(document: TextDocument, written: string): TextDocument {
  const { otherContent: _, ...rest } = document;
  return { ...rest, savedContent: written, exists: true, isSaving: false };
}

/** Ends the choice between two texts. The typed one stays unsaved, and its next save replaces the file's. */
export function withChosenText(document: TextDocument, choice: 'typed' | 'file'): TextDocument {
  const { otherContent, ...rest } = document;
  if (otherContent === undefined) return document;
  const content = choice === 'file' ? otherContent : document.content;
  return { ...rest, content, savedContent: otherContent };
}

export function withoutTyping({ otherContent, saveError: _, ...document }: TextDocument): TextDocument {
  const text = otherContent ?? document.savedContent;
  return { ...document, content: text, savedContent: text };
}
