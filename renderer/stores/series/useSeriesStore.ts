import { create } from 'zustand';
import type { SeriesCharacter } from '../../../common/series';
import { loadInto } from '../loadInto';

interface SeriesStore {
  /** Of the series asked for last; the narrator first, then by name. */
  characters: readonly SeriesCharacter[];
  charactersLoading: boolean;
  charactersError: string | null;
  loadCharacters(projectId: string): Promise<void>;
}

/** Who plays in the open series. */
export const useSeriesStore = create<SeriesStore>((set) => {
  let loadedProjectId: string | undefined;
  return {
    characters: [],
    charactersLoading: false,
    charactersError: null,
    async loadCharacters(projectId) {
      if (loadedProjectId !== projectId) set({ characters: [] });
      loadedProjectId = projectId;
      await loadInto(
        set,
        { loading: 'charactersLoading', error: 'charactersError' },
        appBridge.series.listCharacters({ projectId }),
        'Failed to load characters',
        ({ characters }) => ({ characters }),
      );
    },
  };
});
