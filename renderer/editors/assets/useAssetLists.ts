import type { ProjectAsset } from '../../../common/assets';
import { type NamedPlace, placeKey } from '../../../common/project';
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
  /** The current episode of a series, whose assets have a list of their own. */
  episodeId?: string;
  hasAnchors: boolean;
}

/** Each list is read on its own: one that fails leaves the others. */
export function useAssetLists(projectId: string, { episodeId, hasAnchors }: Scope) {
  const doneTasks = useDoneTasks(projectId);
  const place = placeKey({ projectId, episodeId });
  return {
    main: useLoaded(projectId, () => listAssets(projectId), doneTasks),
    anchors: useLoaded(`${projectId}/${hasAnchors}`, async () =>
      hasAnchors ? loadSeriesAnchorAssets(projectId) : [],
    ),
    episode: useLoaded(place, async () => (episodeId ? listAssets(projectId, episodeId) : []), doneTasks),
    exports: useLoaded(place, () => listExports({ projectId, episodeId }), doneTasks),
  };
}

/** Grows with every task of a project that may have made a file: a picture, a film. */
export function useDoneTasks(projectId: string): number {
  return useMediaTaskStore(
    ({ tasks }) => tasks.filter((task) => task.projectId === projectId && task.status === 'completed').length,
  );
}

export async function listAssets(projectId: string, episodeId?: string): Promise<ProjectAsset[]> {
  return dataOf(await appBridge.asset.list({ projectId, episodeId }), t('assets.loadFailed'));
}

/** An episode has films of its own. */
async function listExports(place: NamedPlace): Promise<ProjectAsset[]> {
  const { entries } = dataOf(await appBridge.file.readDir(place), t('assets.loadFailed'));
  const films = entries.filter(({ isDirectory, name }) => !isDirectory && isVideoFileName(name));
  return sortExports(films).map(exportEntryToAsset);
}
