import { Check, Eye } from 'lucide-react';
import { useState } from 'react';
import { assetIdentityKey, type ProjectAsset, toProjectAssetUrl } from '../../../common/assets';
import type { ProjectRecord } from '../../../common/project';
import { isSeriesWorkspace, resolveRoutableEpisodeId } from '../../../common/series';
import { useTranslation } from '../../language';
import {
  type AssetPickerFilter,
  defaultPickerFilter,
  resolvePickerFilter,
  useProjectStore,
  visiblePickerFilters,
} from '../../stores';
import { Button, Dialog, EmptyState, IconButton, Input, Notice, Spinner, Tabs } from '../../widgets';
import { AssetThumbnail } from '../previews/AssetThumbnail';
import { MediaDialog } from '../previews/MediaDialog';
import { listPickableAssets } from './pickableAssets';
import { sourceOfFilter, usePickerAssets } from './usePickerAssets';
import './AssetPickerModal.css';

type AssetPickerModalProps = {
  onClose: () => void;
  defaultFilter?: AssetPickerFilter;
  /** The kinds that suit the caller; none means all. */
  allowedFilters?: AssetPickerFilter[];
} & (
  | { onSelect: (asset: ProjectAsset) => void; multiSelect?: false }
  | { onSelectMultiple: (assets: ProjectAsset[]) => void; multiSelect: true }
);

/** Lets the user pick from what the open project holds. The caller closes it after a choice. */
export function AssetPickerModal(props: AssetPickerModalProps) {
  const project = useProjectStore((state) => state.activeProject);
  return project && <Picker project={project} {...props} />;
}

function Picker({ project, ...props }: AssetPickerModalProps & { project: ProjectRecord }) {
  const { t } = useTranslation();
  const { onClose, allowedFilters: allowed, defaultFilter = 'all', multiSelect } = props;
  const isSeries = isSeriesWorkspace(project);
  const episodeId = isSeries ? resolveRoutableEpisodeId(project) : undefined;
  const hasAnchors = isSeries && (!allowed?.length || allowed.includes('image'));
  const tabs = visiblePickerFilters(allowed, { anchors: hasAnchors, episode: episodeId !== undefined });

  const [chosen, setFilter] = useState(() => resolvePickerFilter(defaultFilter, allowed));
  // The tab of an episode goes with the episode.
  const filter = tabs.some(({ value }) => value === chosen) ? chosen : resolvePickerFilter(defaultFilter, allowed);
  const [search, setSearch] = useState('');
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set());
  const [viewed, setViewed] = useState<ProjectAsset>();

  const lists = usePickerAssets(project, episodeId);
  const source = lists[sourceOfFilter(filter)];
  const [main, episode, exports] = [lists.project, lists.episode, lists.exports];
  const assets = listPickableAssets(
    {
      project: main.state === 'ready' ? main.data.assets : [],
      anchors: hasAnchors ? (main.state === 'ready' ? main.data.anchors : []) : undefined,
      episode: episode.state === 'ready' ? episode.data : [],
      exports: exports.state === 'ready' ? exports.data : [],
    },
    filter,
    { search, episodeKind: defaultPickerFilter(allowed) },
  );

  function choose(asset: ProjectAsset) {
    if (!props.multiSelect) return props.onSelect(asset);
    const next = new Set(selected);
    if (!next.delete(asset.path)) next.add(asset.path);
    setSelected(next);
  }
  function confirm() {
    const picked = assets.filter(({ path }) => selected.has(path));
    if (props.multiSelect && picked.length > 0) props.onSelectMultiple(picked);
  }

  return (
    <Dialog
      title={t('assets.title')}
      width={860}
      onClose={onClose}
      footer={
        multiSelect && (
          <>
            <Button onClick={onClose}>{t('common.cancel')}</Button>
            <Button tone="primary" disabled={selected.size === 0} onClick={confirm}>
              {t('common.confirm')} ({selected.size})
            </Button>
          </>
        )
      }
    >
      <div className="asset-picker">
        <div className="asset-picker__head">
          <Tabs
            label={t('assets.title')}
            value={filter}
            onChange={setFilter}
            tabs={tabs.map(({ value, labelKey }) => ({ value, label: t(labelKey) }))}
          />
          <Input
            type="search"
            placeholder={t('assets.searchPlaceholder')}
            aria-label={t('common.search')}
            value={search}
            onChange={({ target }) => setSearch(target.value)}
          />
        </div>
        <div className="asset-picker__content">
          {source.state === 'loading' ? (
            <Spinner label={t('common.loading')} />
          ) : source.state === 'failed' ? (
            <Notice tone="danger">{source.reason}</Notice>
          ) : assets.length === 0 ? (
            <EmptyState title={t('assets.noAssets')} />
          ) : (
            <ul className="asset-picker__grid">
              {assets.map((asset) => (
                <li key={assetIdentityKey(asset)} className="asset-card">
                  <button
                    type="button"
                    className="asset-card__choose"
                    title={asset.name}
                    aria-pressed={multiSelect && selected.has(asset.path)}
                    onClick={() => choose(asset)}
                  >
                    <span className="asset-card__picture">
                      <AssetThumbnail projectId={project.id} asset={asset} />
                      {selected.has(asset.path) && <Check size={14} className="asset-card__tick" />}
                    </span>
                    <span className="asset-card__name">{asset.name}</span>
                  </button>
                  {(asset.type === 'image' || asset.type === 'audio') && (
                    <IconButton
                      label={t(asset.type === 'image' ? 'assets.viewOriginal' : 'assets.previewAudio')}
                      className="asset-card__view"
                      onClick={() => setViewed(asset)}
                    >
                      <Eye size={14} />
                    </IconButton>
                  )}
                </li>
              ))}
            </ul>
          )}
        </div>
      </div>
      {viewed && (
        <MediaDialog
          kind={viewed.type as 'image' | 'audio'}
          url={toProjectAssetUrl(project.id, viewed)}
          name={viewed.name}
          onClose={() => setViewed(undefined)}
        />
      )}
    </Dialog>
  );
}
