import { useEffect, useState } from 'react';
import type { ProjectAsset } from '../../../common/assets';
import { t } from '../../language';
import { dataOf, exportEntryToAsset, isVideoFileName, messageOf, sortExports } from '../../stores';
import { loadSeriesAnchorAssets } from './loadSeriesAnchorAssets';

export interface AssetList {
  state: 'loading' | 'failed' | 'ready';
  assets: ProjectAsset[];
  /** Why it failed. */
  reason?: string;
}

interface Scope {
  withinEpisodeId?: string;
  /** The current episode of a series, whose assets have a list of their own. */
  episodeId?: string;
  hasAnchors: boolean;
}

/** Each list is read on its own: one that fails leaves the others. */
export function useAssetLists(projectId: string, { withinEpisodeId, episodeId, hasAnchors }: Scope) {
  const place = `${projectId}/${withinEpisodeId}`;
  return {
    main: useList(place, () => listAssets(projectId, withinEpisodeId)),
    anchors: useList(`${projectId}/${hasAnchors}`, async () =>
      hasAnchors ? loadSeriesAnchorAssets(projectId) : [],
    ),
    episode: useList(`${projectId}/${episodeId}`, async () =>
      episodeId ? listAssets(projectId, episodeId) : [],
    ),
    exports: useList(place, () => listExports(projectId, withinEpisodeId)),
  };
}

async function listAssets(projectId: string, episodeId?: string): Promise<ProjectAsset[]> {
  return dataOf(await appBridge.asset.list({ projectId, episodeId }), t('assets.loadFailed'));
}

async function listExports(projectId: string, episodeId?: string): Promise<ProjectAsset[]> {
  const { entries } = dataOf(await appBridge.file.readDir({ projectId, episodeId }), t('assets.loadFailed'));
  const films = entries.filter(({ isDirectory, name }) => !isDirectory && isVideoFileName(name));
  return sortExports(films).map(exportEntryToAsset);
}

/** Loads anew when `place` is another one. */
function useList(place: string, load: () => Promise<ProjectAsset[]>): AssetList {
  const [list, setList] = useState<AssetList>({ state: 'loading', assets: [] });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the place says what is loaded
  useEffect(() => {
    let isGone = false;
    setList({ state: 'loading', assets: [] });
    load()
      .then((assets) => !isGone && setList({ state: 'ready', assets }))
      .catch((error) => {
        if (!isGone)
          setList({ state: 'failed', assets: [], reason: messageOf(error, t('assets.loadFailed')) });
      });
    return () => {
      isGone = true;
    };
  }, [place]);
  return list;
}
