import { useEffect } from 'react';
import type { SeriesFacts } from './SeriesFacts';
import { useSeries, useSeriesStore } from './useSeriesStore';

/** The characters and places of a series while a page shows them: a picture that is made appears, as does what agents write. */
export function useCast(projectId: string): SeriesFacts {
  useEffect(() => {
    const read = () => {
      const { loadCharacters, loadLocations } = useSeriesStore.getState();
      void loadCharacters(projectId);
      void loadLocations(projectId);
    };
    read();
    return appBridge.file.onFileChanged(['cast'], (change) => {
      if (change.projectId === projectId) read();
    });
  }, [projectId]);
  return useSeries(projectId);
}
