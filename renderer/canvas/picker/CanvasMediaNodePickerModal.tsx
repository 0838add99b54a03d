/*
 * Lets the user choose media from the project's own assets or from a stock search and puts them on
 * the canvas. Both sources share one selection of keys, which is emptied whenever the list behind
 * it changes. Own assets are added at once; stock items are first compared with the files already
 * imported, and a second dialog asks about those that are known. The import then runs with these
 * decisions, and what fails stays selected for another try.
 */
import { Eye, Images } from 'lucide-react';
import { useState } from 'react';
import { mergeAssetLists, type ProjectAsset, toProjectAssetUrl } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import type { ProjectRecord } from '../../../common/project';
import { HASHTAG_MEDIA_TABS } from '../../../common/prompts';
import { isSeriesWorkspace } from '../../../common/series';
import { AssetDialog, AssetGrid, loadSeriesAnchorAssets } from '../../editors';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { StockMediaGrid, useStockSearch } from '../../panels';
import {
  addStockMedia,
  dataOf,
  type ImportDecision,
  isAnchorAsset,
  type StockMediaItem,
  type StockMediaTab,
  toStockMediaItem,
  useCanvasStore,
  useLoaded,
  useProjectStore,
} from '../../stores';
import {
  Button,
  Dialog,
  EmptyState,
  IconButton,
  Input,
  Notice,
  Spinner,
  Tabs,
  useFailureTold,
} from '../../widgets';
import type { NewNodePlace } from '../menus/NewNodePlace';
import { buildDuplicatePlan } from './duplicates';
import './CanvasMediaNodePickerModal.css';

type PickerTab = 'local' | 'anchors' | StockMediaTab;
const MEDIA_TYPES = ['image', 'video', 'audio'];
/**
 * Shared as the empty selection, so it must never be changed in place; "toggle" works on a copy.
 */
const NOTHING: ReadonlySet<string> = new Set();

interface CanvasMediaNodePickerModalProps {
  place: NewNodePlace;
  onClose: () => void;
}

/** Brings pictures, films and sounds onto the canvas: of the project, of a series' anchors, or of stock services. */
export function CanvasMediaNodePickerModal(props: CanvasMediaNodePickerModalProps) {
  // The picker itself exists only with an open project, so its hooks can count on an id.
  const project = useProjectStore((state) => state.activeProject);
  return project && <Picker project={project} {...props} />;
}

function Picker({ project, place, onClose }: CanvasMediaNodePickerModalProps & { project: ProjectRecord }) {
  const { t } = useTranslation();
  const [tab, setTab] = useState<PickerTab>('local');
  const [search, setSearch] = useState('');
  // Keys of what is chosen: the path of an own asset, or the id of a stock result as text.
  const [selected, setSelected] = useState(NOTHING);
  const [viewed, setViewed] = useState<ProjectAsset>();
  const [isBusy, setBusy] = useState(false);
  const [failure, setFailure] = useState<string>();
  /** Files that the project has already; the user is asked about them. */
  const [asked, setAsked] = useState<readonly ImportDecision[]>();
  // Counts imports that ended with failures; each new number is a new round for loading the
  // project's assets.
  const [imports, setImports] = useState(0);
  const { local, anchors, hasAnchors } = usePickableAssets(project, imports);
  // The import goes on when the picker is closed.
  const tellFailure = useFailureTold(setFailure);

  const isLocal = tab === 'local' || tab === 'anchors';
  // The search hook has to run on every drawing, also on the tabs of own assets. There it gets
  // some stock tab and an empty search, and its results are not shown.
  const stockTab = isLocal ? 'pexels-photo' : tab;
  const results = useStockSearch(stockTab, isLocal ? '' : search);
  const found = results.state === 'ready' ? results.value : [];
  const assets = tab === 'anchors' ? anchors : local;
  // Choices are looked up in the list at hand, so a key that is not in it is neither counted on
  // the button nor added.
  const chosenAssets = assets.state === 'ready' ? assets.value.filter(({ path }) => selected.has(path)) : [];
  const chosenResults = found.filter(({ id }) => selected.has(String(id)));
  const count = isLocal ? chosenAssets.length : chosenResults.length;

  function toggle(key: string) {
    const next = new Set(selected);
    // "delete" answers false if the key was not there, and only then is it added: one call both
    // takes away and tells which way to go.
    if (!next.delete(key)) next.add(key);
    setSelected(next);
  }

  function confirm() {
    if (isLocal) {
      useCanvasStore.getState().addAssets(chosenAssets, place);
      onClose();
      return;
    }
    const items = chosenResults.map((result) => toStockMediaItem(stockTab, result));
    // Only names in the folder of imports count, for only there would a new file meet an old one.
    const existing = importedNames(project.id, local.state === 'ready' ? local.value : []);
    // "skip" is just a filler here: the plan serves to find the known files, and "decide" builds
    // it anew with the user's answer.
    const known = buildDuplicatePlan(items, existing, 'skip');
    if (known.length > 0) setAsked(known);
    else void bring(items);
  }

  // Runs directly for items that are all new, or from "decide" with one decision for each known
  // file. Items without a decision are those whose names were not found.
  async function bring(items: StockMediaItem[], decisions: readonly ImportDecision[] = []) {
    // Closes the question before the work starts; from here "isBusy" keeps the confirm button
    // disabled.
    setAsked(undefined);
    setBusy(true);
    setFailure(undefined);
    try {
      const { failed } = await addStockMedia({ items, decisions, ...place });
      // Returns with "isBusy" still set, because the picker is closed by this.
      if (failed.length === 0) return onClose();
      // Those that came are on the canvas: a second try is for the others alone.
      setSelected(new Set(failed.map(({ item }) => String(item.id))));
      // The files that did come are now among the project's assets, so the list from before the
      // import is out of date.
      setImports((before) => before + 1);
      // Tells how many failed, but the reason of the first one only.
      tellFailure(`${t('canvas.mediaPicker.failed', { count: failed.length })} ${failed[0]!.error}`);
    } catch (error) {
      tellFailure(messageOf(error, t('canvas.hashtag.importError')));
    }
    setBusy(false);
  }

  const decide = (action: ImportDecision['action']) => {
    // The items are made again from the selection, the known ones from the names that the question
    // was about. With photos 5, 6 and 7 chosen and only 5 known, three items go on with a single
    // decision.
    const items = chosenResults.map((result) => toStockMediaItem(stockTab, result));
    const names = new Set(asked!.map(({ fileName }) => fileName));
    void bring(items, buildDuplicatePlan(items, names, action));
  };

  return (
    <Dialog
      title={t('canvas.context.addAsset')}
      width={920}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button tone="primary" disabled={count === 0 || isBusy} onClick={confirm}>
            {isBusy ? t('canvas.hashtag.importing') : `${t('common.confirm')} (${count})`}
          </Button>
        </>
      }
    >
      <div className="media-picker">
        <div className="media-picker__head">
          <Tabs
            label={t('canvas.context.addAsset')}
            value={tab}
            onChange={(next) => {
              setTab(next);
              // Keys of one tab mean nothing in another: a path is no id, and two services may use
              // the same id.
              setSelected(NOTHING);
              setFailure(undefined);
            }}
            tabs={[
              { value: 'local' as PickerTab, label: t('assets.title') },
              ...(hasAnchors ? [{ value: 'anchors' as const, label: t('assets.anchors') }] : []),
              ...HASHTAG_MEDIA_TABS.map(({ id, labelKey }) => ({ value: id, label: t(labelKey) })),
            ]}
          />
          {!isLocal && hasHostedService() && (
            <Input
              type="search"
              className="tl-input--bar"
              autoFocus
              value={search}
              placeholder={t('canvas.mediaPicker.search')}
              aria-label={t('canvas.mediaPicker.search')}
              onChange={({ target }) => {
                setSearch(target.value);
                // New words bring other results, and what was chosen among the old ones would no
                // longer be in sight.
                setSelected(NOTHING);
              }}
            />
          )}
        </div>
        {failure && <Notice tone="danger">{failure}</Notice>}
        {!isLocal && search.trim() === '' && hasHostedService() ? (
          <Note title={t('canvas.mediaPicker.searchHint')} />
        ) : !isLocal ? (
          <StockMediaGrid tab={stockTab} results={results} selected={selected} onChoose={toggle} />
        ) : assets.state === 'loading' ? (
          <div className="media-picker__note">
            <Spinner label={t('common.loading')} />
          </div>
        ) : assets.state === 'failed' ? (
          <Notice tone="danger">{messageOf(assets.error, t('assets.loadFailed'))}</Notice>
        ) : assets.value.length === 0 ? (
          <Note title={t('canvas.hashtag.empty')} />
        ) : (
          <AssetGrid
            key={tab}
            projectId={project.id}
            assets={assets.value}
            selected={selected}
            onChoose={({ path }) => toggle(path)}
            renderCorner={(asset) => (
              <IconButton
                label={t(PREVIEW_TEXTS[asset.type] ?? PREVIEW_TEXTS.image)}
                onClick={() => setViewed(asset)}
              >
                <Eye size={16} />
              </IconButton>
            )}
          />
        )}
      </div>
      {viewed && <AssetDialog projectId={project.id} asset={viewed} onClose={() => setViewed(undefined)} />}
      {asked && (
        <Dialog
          title={t('canvas.mediaPicker.duplicateTitle')}
          width={420}
          onClose={() => setAsked(undefined)}
          footer={
            <>
              <Button onClick={() => decide('skip')}>{t('canvas.mediaPicker.skip')}</Button>
              <Button tone="primary" onClick={() => decide('overwrite')}>
                {t('canvas.mediaPicker.overwrite')}
              </Button>
            </>
          }
        >
          <p className="tl-dialog__text">
            {t('canvas.mediaPicker.duplicate', { name: asked[0]!.fileName })}{' '}
            {asked.length > 1 && t('canvas.mediaPicker.more', { count: asked.length - 1 })}
          </p>
        </Dialog>
      )}
    </Dialog>
  );
}

/**
 * "image" is required by the type because it is the fallback for an asset type without a text of
 * its own.
 */
const PREVIEW_TEXTS: Record<string, string> & { image: string } = {
  image: 'assets.viewOriginal',
  video: 'assets.previewVideo',
  audio: 'assets.previewAudio',
};

function Note({ title }: { title: string }) {
  return (
    <div className="media-picker__note">
      <EmptyState icon={<Images />} title={title} />
    </div>
  );
}

/**
 * Splits the project's assets into those for the "local" tab and the anchors, each with its own
 * state of loading. A workspace of a series adds the anchors of the series to its own.
 */
function usePickableAssets(project: ProjectRecord, round: number) {
  const { t } = useTranslation();
  const isSeries = isSeriesWorkspace(project);
  const all = useLoaded(
    project.id,
    async () => {
      const listed = dataOf(await appBridge.asset.list({ projectId: project.id }), t('assets.loadFailed'));
      return listed.filter(({ type }) => MEDIA_TYPES.includes(type));
    },
    round,
  );
  // For a project outside a series this gives an empty list, so the code below needs no second
  // case.
  const series = useLoaded(project.id, async () => (isSeries ? loadSeriesAnchorAssets(project.id) : []));
  // Until the project's assets are there, both tabs show the same waiting or failure. The anchors
  // tab is offered early only for a series, where it is certain to come.
  if (all.state !== 'ready') return { local: all, anchors: all, hasAnchors: isSeries };
  const isPicture = ({ type }: ProjectAsset) => type === 'image';
  const anchors = mergeAssetLists(series.state === 'ready' ? series.value : [], all.value)
    .filter(isPicture)
    .filter(isAnchorAsset);
  // The project's own files don't wait for the series: while its anchors load or have failed, only
  // the anchors tab says so.
  return {
    local: { ...all, value: all.value.filter((asset) => !isAnchorAsset(asset)) },
    anchors: series.state === 'ready' ? { ...all, value: anchors } : series,
    hasAnchors: isSeries || anchors.length > 0,
  };
}

/** The files that lie where imports go: one of the same name in an episode is another one. */
function importedNames(projectId: string, assets: readonly ProjectAsset[]): ReadonlySet<string> {
  // An asset lies there if its url stays the same when its path is taken away. "pexels_5.jpg" in
  // "assets/images" does, whereas "pexels_6.jpg" in the folder of an episode does not, and so can
  // be imported without a question.
  const isThere = (asset: ProjectAsset) =>
    toProjectAssetUrl(projectId, asset) === toProjectAssetUrl(projectId, { ...asset, path: '' });
  return new Set(assets.filter(isThere).map(({ name }) => name));
}
