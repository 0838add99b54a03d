import { create } from 'zustand';
import { persist } from 'zustand/middleware';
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

/** Names the text of a project's or an episode's file. */
export function textKey(file: { projectId: string; path: string; episodeId?: string }): string {
  return [file.projectId, file.episodeId ?? '', file.path].join('/');
}
