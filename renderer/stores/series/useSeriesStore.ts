import { create } from 'zustand';
import type { SeriesCharacter } from '../../../common/series';
import { dataOf } from '../dataOf';
import { loadInto } from '../loadInto';

interface SeriesStore {
  /** Of the series asked for last; the narrator first, then by name. */
  characters: readonly SeriesCharacter[];
  charactersLoading: boolean;
  charactersError: string | null;
  loadCharacters(projectId: string): Promise<void>;
  /** Has a character speak like a recording of the project. Throws the reason when it cannot be used. */
  giveVoice(projectId: string, characterId: string, recordingUrl: string): Promise<void>;
}

/** Who plays in the open series. */
export const useSeriesStore = create<SeriesStore>((set, get) => {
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
    async giveVoice(projectId, characterId, sourcePath) {
      const ask = { projectId, characterId, source: 'manual', sourcePath } as const;
      const answer = await appBridge.series.importCharacterReferenceAudio(ask);
      const changed = dataOf(answer, 'Failed to import the recording');
      set({ characters: get().characters.map((known) => (known.id === changed.id ? changed : known)) });
    },
  };
});
