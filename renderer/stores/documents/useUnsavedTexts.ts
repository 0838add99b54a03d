import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import { type MarkdownDocumentList, type PlaceFields, placeKey } from '../../../common/project';
import { keptFieldsStorage } from '../keptFieldsStorage';

interface UnsavedTexts {
  /** By `textKey`. */
  keys: string[];
  mark(key: string, isUnsaved: boolean): void;
}

/** Which documents hold text that is not in their files yet, here or since the last start. */
export const useUnsavedTexts = create<UnsavedTexts>()(
  persist(
    (set, get) => ({
      keys: [],
      mark(key, isUnsaved) {
        const { keys } = get();
        if (keys.includes(key) === isUnsaved) return;
        set({ keys: isUnsaved ? [...keys, key] : keys.filter((other) => other !== key) });
      },
    }),
    { name: 'tessaloom-unsaved', storage: keptFieldsStorage(), partialize: ({ keys }) => ({ keys }) },
  ),
);

/** The documents of a project that have no file, only unsaved text: it stays within reach until it is saved. */
export function unsavedWithoutFile(
  projectId: string,
  keys: readonly string[],
  { documents }: MarkdownDocumentList,
): MarkdownDocumentList['documents'] {
  const start = textKey({ projectId, path: '' });
  return keys
    .filter((key) => key.startsWith(start) && key.endsWith('.md'))
    .map((key) => ({ relativePath: key.slice(start.length), updatedAt: '' }))
    .filter(({ relativePath }) => !documents.some((document) => document.relativePath === relativePath));
}

/** Whether an episode has text that is not in its files yet. */
export function isEpisodeUnsaved(keys: readonly string[], projectId: string, episodeId: string): boolean {
  const start = textKey({ projectId, episodeId, path: '' });
  return keys.some((key) => key.startsWith(start));
}

/** Names the text of a project's or an episode's file. */
export function textKey(file: PlaceFields & { path: string }): string {
  return `${placeKey(file)}/${file.path}`;
}
