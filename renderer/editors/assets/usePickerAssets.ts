/*
 * Loads the three lists an asset picker draws on: the project's assets, an episode's assets and
 * the exported videos. Each goes through useLoaded, which turns a promise into a loading, ready or
 * failed state and loads again when the ids it depends on change. A tab finds the state it has to
 * wait for through sourceOfFilter.
 */
import { useEffect, useState } from 'react';
import type { ProjectAsset } from '../../../common/assets';
import type { ProjectRecord } from '../../../common/project';
import { isSeriesWorkspace } from '../../../common/series';
import { t } from '../../language';
import {
  type AssetPickerFilter,
  dataOf,
  exportEntryToAsset,
  isVideoFileName,
  messageOf,
  sortExports,
} from '../../stores';
import { loadSeriesAnchorAssets } from './loadSeriesAnchorAssets';

type Loaded<Data> = { state: 'loading' } | { state: 'failed'; reason: string } | { state: 'ready'; data: Data };

/** Each list is read on its own: one that fails leaves the others. */
export function usePickerAssets(project: ProjectRecord, episodeId: string | undefined) {
  const projectId = project.id;
  const isSeries = isSeriesWorkspace(project);
  // Project assets and series anchors share one load, so a failure of either fails both. Without
  // an episode the episode list is empty but still becomes ready, and no request is sent.
  return {
    project: useLoaded(
      async () => ({
        assets: await listAssets(projectId),
        anchors: isSeries ? await loadSeriesAnchorAssets(projectId) : [],
      }),
      [projectId, isSeries],
    ),
    episode: useLoaded(
      async () => (episodeId ? listAssets(projectId, episodeId) : []),
      [projectId, episodeId],
    ),
    exports: useLoaded(() => listExports(projectId), [projectId]),
  };
}

async function listAssets(projectId: string, episodeId?: string): Promise<ProjectAsset[]> {
  return dataOf(await appBridge.asset.list({ projectId, episodeId }), t('assets.loadFailed'));
}

async function listExports(projectId: string): Promise<ProjectAsset[]> {
  const { entries } = dataOf(await appBridge.file.readDir({ projectId }), t('assets.loadFailed'));
  // The folder check matters: a folder named "cut.mp4" would otherwise pass as a film.
  const films = entries.filter(({ isDirectory, name }) => !isDirectory && isVideoFileName(name));
  return sortExports(films).map(exportEntryToAsset);
}

/**
 * `load` is a new function at every render, so the effect runs by `reasons` instead. Whatever
 * `load` reads must be named there, or the old list stays.
 */
function useLoaded<Data>(load: () => Promise<Data>, reasons: unknown[]): Loaded<Data> {
  const [loaded, setLoaded] = useState<Loaded<Data>>({ state: 'loading' });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names what it loads for
  useEffect(() => {
    // Belongs to this one run. The cleanup sets it, so a late answer for the previous project
    // can't replace the list of the current one.
    let isGone = false;
    setLoaded({ state: 'loading' });
    load()
      .then((data) => !isGone && setLoaded({ state: 'ready', data }))
      .catch((error) => !isGone && setLoaded({ state: 'failed', reason: messageOf(error, t('assets.loadFailed')) }));
    return () => {
      isGone = true;
    };
  }, reasons);
  return loaded;
}

/** The list that a tab waits for. */
export function sourceOfFilter(filter: AssetPickerFilter): 'project' | 'episode' | 'exports' {
  // For example, 'image' waits for 'project', while 'exports' waits for its own list.
  return filter === 'episode' || filter === 'exports' ? filter : 'project';
}
