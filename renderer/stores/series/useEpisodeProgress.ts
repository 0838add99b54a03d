import { useEffect } from 'react';
import type { EpisodePlanProgress } from '../../../common/storyboard';
import { useSeries, useSeriesStore } from './useSeriesStore';

export type EpisodeProgressTone = 'idle' | 'in_progress' | 'complete';

/** How far the plan of each episode is. Read again for another `reloadKey`, and whenever a file of the project changes. */
export function useEpisodeProgress(projectId: string, reloadKey: unknown = 0) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says when to read again
  useEffect(() => {
    const read = () => void useSeriesStore.getState().loadEpisodeProgress(projectId);
    read();
    // A canvas that the window itself saves is told of among all files alone.
    return appBridge.file.onFileChanged(['documents', 'canvas', 'tree'], (change) => {
      if (change.projectId === projectId) read();
    });
  }, [projectId, reloadKey]);
  const { episodeProgress } = useSeries(projectId);
  return {
    episodeProgress,
    getEpisodeProgressLabel(episodeId: string): string {
      const progress = episodeProgress[episodeId];
      return progress ? formatEpisodeProgressLabel(progress) : '—';
    },
    getEpisodeProgressTone: (episodeId: string) => episodeProgressTone(episodeProgress[episodeId]),
  };
}

function formatEpisodeProgressLabel({ completed, total }: EpisodePlanProgress): string {
  return `${completed}/${total}`;
}

function episodeProgressTone(progress: EpisodePlanProgress | undefined): EpisodeProgressTone {
  if (!progress || progress.total <= 0 || progress.completed <= 0) return 'idle';
  return progress.completed >= progress.total ? 'complete' : 'in_progress';
}
