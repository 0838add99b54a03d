import { assetTitle, mergeAssetLists, type ProjectAsset } from '../../../common/assets';
import { type AssetPickerFilter, DOCUMENT_ASSET_TYPES, isAnchorAsset } from '../../stores';

/** What the picker has read, each list on its own. */
interface PickerAssets {
  project: ProjectAsset[];
  /** The reference pictures of a series; nothing in other projects, where such pictures are like any other. */
  anchors: ProjectAsset[] | undefined;
  episode: ProjectAsset[];
  exports: ProjectAsset[];
}

const isOfKind = (asset: ProjectAsset, kind: AssetPickerFilter) =>
  kind === 'all' ||
  (kind === 'documents' ? DOCUMENT_ASSET_TYPES.some((type) => type === asset.type) : asset.type === kind);

/** What a tab of the picker shows; `episodeKind` narrows the tab of the episode. */
export function listPickableAssets(
  assets: PickerAssets,
  filter: AssetPickerFilter,
  { search = '', episodeKind = 'all' }: { search?: string; episodeKind?: AssetPickerFilter } = {},
): ProjectAsset[] {
  const shown = listOfFilter(assets, filter, episodeKind);
  const wanted = search.trim() === '' ? '' : search.toLowerCase();
  return shown.filter((asset) => assetTitle(asset).toLowerCase().includes(wanted));
}

function listOfFilter(assets: PickerAssets, filter: AssetPickerFilter, episodeKind: AssetPickerFilter) {
  const { project, anchors, episode, exports } = assets;
  if (filter === 'exports') return exports;
  if (filter === 'episode') return episode.filter((asset) => isOfKind(asset, episodeKind));
  const all = mergeAssetLists(project, anchors ?? []);
  if (filter === 'anchors') return all.filter((asset) => asset.type === 'image' && isAnchorAsset(asset));
  return all.filter((asset) => isOfKind(asset, filter) && !(anchors && isAnchorAsset(asset)));
}
