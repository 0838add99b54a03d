import type { ProjectAsset } from '../../../common/assets';
import type { MediaTaskItem } from '../../../common/tasks';
import { t } from '../../language';
import {
  dataOf,
  exportEntryToAsset,
  isVideoFileName,
  sortExports,
  useLoaded,
  useMediaTaskStore,
} from '../../stores';
import { loadSeriesAnchorAssets } from './loadSeriesAnchorAssets';

interface Scope {
  withinEpisodeId?: string;
  /** The current episode of a series, whose assets have a list of their own. */
  episodeId?: string;
  hasAnchors: boolean;
}

/** Each list is read on its own: one that fails leaves the others. */
export function useAssetLists(projectId: string, { withinEpisodeId, episodeId, hasAnchors }: Scope) {
  const place = `${projectId}/${withinEpisodeId}`;
  // Each may have made a file: a picture, a film.
  const doneTasks = useMediaTaskStore(({ tasks }) => countDone(tasks, projectId));
  return {
    main: useLoaded(place, () => listAssets(projectId, withinEpisodeId), doneTasks),
    anchors: useLoaded(`${projectId}/${hasAnchors}`, async () =>
      hasAnchors ? loadSeriesAnchorAssets(projectId) : [],
    ),
    episode: useLoaded(
      `${projectId}/${episodeId}`,
      async () => (episodeId ? listAssets(projectId, episodeId) : []),
      doneTasks,
    ),
    exports: useLoaded(place, () => listExports(projectId, withinEpisodeId), doneTasks),
  };
}

function countDone(tasks: readonly MediaTaskItem[], projectId: string): number {
  return tasks.filter((task) => task.projectId === projectId && task.status === 'completed').length;
}

async function listAssets(projectId: string, episodeId?: string): Promise<ProjectAsset[]> {
  return dataOf(await appBridge.asset.list({ projectId, episodeId }), t('assets.loadFailed'));
}

async function listExports(projectId: string, episodeId?: string): Promise<ProjectAsset[]> {
  const { entries } = dataOf(await appBridge.file.readDir({ projectId, episodeId }), t('assets.loadFailed'));
  const films = entries.filter(({ isDirectory, name }) => !isDirectory && isVideoFileName(name));
  return sortExports(films).map(exportEntryToAsset);
}
