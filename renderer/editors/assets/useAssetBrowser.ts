/*
 * Holds the chosen tab and the search text, and works out from them and the loaded lists what a
 * browser shows. The project and the allowed kinds decide which tabs exist; the tab then decides
 * which list's loading state is reported. The lists themselves load apart from each other, and
 * filtering happens anew at each drawing.
 */
import { useState } from 'react';
import type { ProjectAsset } from '../../../common/assets';
import { episodeOf, type ProjectRecord, placeAtWork } from '../../../common/project';
import { isSeriesWorkspace } from '../../../common/series';
import {
  type AssetPickerFilter,
  defaultPickerFilter,
  type Loaded,
  resolvePickerFilter,
  visiblePickerFilters,
} from '../../stores';
import { listPickableAssets } from './pickableAssets';
import { useAssetLists } from './useAssetLists';

interface AssetBrowserOptions {
  project: ProjectRecord;
  defaultFilter?: AssetPickerFilter;
  /** The kinds that suit the caller; none means all. */
  allowedFilters?: AssetPickerFilter[];
}

export type AssetBrowserState = ReturnType<typeof useAssetBrowser>;

/** What a project holds, by kind and by name. */
export function useAssetBrowser({
  project,
  defaultFilter = 'all',
  allowedFilters: allowed,
}: AssetBrowserOptions) {
  const isSeries = isSeriesWorkspace(project);
  const episodeId = isSeries ? episodeOf(placeAtWork(project)) : undefined;
  // Reference pictures are images, so their tab appears only where images are allowed, and only in
  // a series.
  const hasAnchors = isSeries && (!allowed?.length || allowed.includes('image'));
  const tabs = visiblePickerFilters(allowed, hasAnchors, episodeId !== undefined);

  const first = resolvePickerFilter(defaultFilter, allowed);
  const [chosen, setFilter] = useState(first);
  // The tab of an episode goes with the episode.
  const filter = tabs.some(({ value }) => value === chosen) ? chosen : first;
  const [search, setSearch] = useState('');

  const { main, anchors, episode, exports } = useAssetLists(project.id, { episodeId, hasAnchors: isSeries });
  const sources: Partial<Record<AssetPickerFilter, Loaded<ProjectAsset[]>>> = {
    episode,
    exports,
    // Some lie among the project's own assets.
    anchors: main.state === 'ready' ? anchors : main,
  };
  // Tabs without an entry above, such as images or documents, draw on the project's main list and
  // report its state.
  const source = sources[filter] ?? main;
  const assets = listPickableAssets(
    {
      project: assetsOf(main),
      anchors: hasAnchors ? assetsOf(anchors) : undefined,
      episode: assetsOf(episode),
      exports: assetsOf(exports),
    },
    filter,
    { search, episodeKind: defaultPickerFilter(allowed) },
  );
  return { projectId: project.id, tabs, filter, setFilter, search, setSearch, source, assets };
}

/**
 * A list that is loading or has failed counts as empty here; `source` is what tells the two apart
 * for the user.
 */
function assetsOf(list: Loaded<ProjectAsset[]>): ProjectAsset[] {
  return list.state === 'ready' ? list.value : [];
}
