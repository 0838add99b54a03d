/*
 * Shows the files of the open project and lets the user search, preview, upload, delete and
 * subtitle them, or take media from outside sources. The outer component checks that the address
 * and the open project agree, then mounts one Library per project and episode. There, hooks for
 * listing, uploads, deletion and subtitles do the work; the component passes them a shared way to
 * ask about replacing files and a shared place for failures. Uploads, deletions and imports end in
 * a reload, and what is visible is worked out again from the new listing.
 */
import { FolderOpen, Images, Search, Upload, X } from 'lucide-react';
import { type DragEvent, useEffect, useMemo, useState } from 'react';
import { useNavigate, useParams } from 'react-router';
import type { ProjectAsset } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import type { ProjectRecord } from '../../../common/project';
import { isSeriesWorkspace } from '../../../common/series';
import { AssetGrid, listPickableAssets } from '../../editors';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { type AssetLibraryFilter, dataOf, projectRoutes, useProjectStore } from '../../stores';
import {
  Button,
  EmptyState,
  IconButton,
  joinClassNames,
  LeftOut,
  Notice,
  Spinner,
  useToastStore,
} from '../../widgets';
import { AssetActions } from './AssetActions';
import { AssetRows } from './AssetRows';
import { AddFiles, AssetToolbar, type AssetView } from './AssetToolbar';
import { LibraryDialog } from './LibraryDialog';
import { SfxPanel } from './sounds/SfxPanel';
import { GiphySearchPanel } from './stock/GiphySearchPanel';
import { PexelsSearchPanel } from './stock/PexelsSearchPanel';
import { UploadProgress } from './UploadProgress';
import { useDeletion } from './useDeletion';
import { useLibraryAssets } from './useLibraryAssets';
import { useLibraryFilter } from './useLibraryFilter';
import { useReplaceQuestion } from './useReplaceQuestion';
import { useSubtitleRuns } from './useSubtitleRuns';
import { useUploads } from './useUploads';
import './AssetLibrary.css';

interface AssetLibraryProps {
  /** Shows what lies in this episode, and nothing else. */
  episodeId?: string;
  initialFilter?: AssetLibraryFilter;
}

/** Everything that a production can be made of: what the open project holds, and what it can take from elsewhere. */
export function AssetLibrary(props: AssetLibraryProps) {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  // An address without a project stands for the open one.
  const { projectId = project?.id } = useParams();
  // An address can name a project other than the open one. Its files are not shown then, as
  // everything below works with the open project.
  if (!project || projectId !== project.id) {
    return (
      <EmptyState
        icon={<FolderOpen size={28} />}
        title={t('assets.noProject')}
        text={t('assets.noProjectDesc')}
      />
    );
  }
  // A new key mounts a new Library, so search, view, failure and the viewed file do not carry over
  // from one project or episode to another. Without an episode the key ends in "undefined".
  return <Library key={`${project.id}/${props.episodeId}`} project={project} {...props} />;
}

function Library({ project, episodeId, initialFilter }: AssetLibraryProps & { project: ProjectRecord }) {
  const { t } = useTranslation();
  const { id: projectId } = project;
  // Anchors are offered in the workspace of a series, but not within one of its episodes.
  const hasAnchors = !episodeId && isSeriesWorkspace(project);
  const [filter, setFilter] = useLibraryFilter(episodeId !== undefined, hasAnchors, initialFilter);
  const [search, setSearch] = useState('');
  const [view, setView] = useState<AssetView>('grid');
  const { assets, reload, ...listing } = useLibraryAssets(projectId, episodeId, hasAnchors);
  // Empty until the first listing has come; renderContent tells that case from an empty library by
  // looking at assets itself.
  const visible = useMemo(
    () => (assets ? listVisible(assets.files, assets.anchors, filter, search) : []),
    [assets, filter, search],
  );

  // The last failure of an upload, a deletion or a lookup; a newer one takes its place.
  const [failure, setFailure] = useState<string>();
  const subtitles = useSubtitleRuns();
  // Uploads and subtitles ask through the same mayReplace, so one question element, drawn at the
  // end of the page, serves both.
  const { mayReplace, question } = useReplaceQuestion();
  const uploads = useUploads({ projectId, episodeId, mayReplace, onUploaded: reload, onFailed: setFailure });
  const deletion = useDeletion(projectId, { onDeleted: reload, onFailed: setFailure });
  // Holds the file as it was when chosen. The dialog prefers the entry with the same path from the
  // current listing and falls back to this one, for instance while the listing is still loading.
  const [viewed, setViewed] = useViewedAsset(projectId, setFailure);
  // isOver is taken out, since the rest is spread onto the section as event handlers.
  const { isOver, ...dropZone } = useDrop((files) => void uploads.upload(files));

  const navigate = useNavigate();
  // Looked at only while there is no failure of the page's own, so that the button to the settings
  // never stands beside a reason it has nothing to do with.
  const failedRun = failure === undefined ? subtitles.failures[projectId] : undefined;
  // One reason is shown at a time: the page's own first, then that of a subtitle run, then that of
  // the listing.
  const reason = failure ?? failedRun?.reason ?? listing.failure;
  // Clears all three sources. If it cleared just the one shown, the next in line would appear as
  // soon as the notice was closed.
  function dismissFailure() {
    setFailure(undefined);
    subtitles.forgetFailure(projectId);
    listing.forgetFailure();
  }
  /** What comes from elsewhere belongs to the whole series: in an episode it would seem to be lost. */
  function onAssetImported() {
    void reload();
    if (episodeId) useToastStore.getState().addToast({ message: t('assets.inSeries'), tone: 'success' });
  }

  const extractSubtitles = (asset: ProjectAsset) => void subtitles.extract(projectId, asset, mayReplace);
  const renderActions = (asset: ProjectAsset) => (
    <AssetActions
      asset={asset}
      onPreview={view === 'grid' ? setViewed : undefined}
      onExtractSubtitles={extractSubtitles}
      onDelete={deletion.askToDelete}
    />
  );
  // Changes when either the filter or the search does, for instance "anchors" and "sea" on two
  // lines. The grid and the rows get it as their search.
  const searched = `${filter}\n${search}`;

  // The order matters: the outside sources come before the check of the listing, so they can be
  // used while it loads or after it has failed.
  function renderContent() {
    // Pexels and Giphy need the hosted service; the sound effects below are offered without it.
    if ((filter === 'pexels' || filter === 'giphy') && !hasHostedService())
      return <LeftOut room="stock" icon={<Images />} />;
    if (filter === 'pexels') return <PexelsSearchPanel {...{ projectId, onAssetImported }} />;
    if (filter === 'giphy') return <GiphySearchPanel {...{ projectId, onAssetImported }} />;
    if (filter === 'sfx') return <SfxPanel {...{ projectId, onAssetImported }} />;
    // With a reason on show the listing may have failed, and a spinner would promise files that
    // are not coming.
    if (!assets) return reason ? null : <Spinner label={t('common.loading')} />;
    // A search of nothing but blanks counts as none, so an empty library then offers to add files.
    if (visible.length === 0 && search.trim()) {
      return (
        <EmptyState
          icon={<Search size={28} />}
          title={t('assets.noResults')}
          text={t('assets.noResultsDesc')}
        />
      );
    }
    // Anchors cannot be added here, so that filter gets no button.
    if (visible.length === 0) {
      return (
        <EmptyState
          icon={<Upload size={28} />}
          title={t('assets.noAssets')}
          text={t('assets.noAssetsDesc')}
          action={filter !== 'anchors' && <AddFiles onAdd={(files) => void uploads.upload(files)} />}
        />
      );
    }
    const shown = { projectId, assets: visible, onChoose: setViewed, search: searched };
    // Anchors are drawn as a grid even when the list is chosen.
    if (view === 'list' && filter !== 'anchors')
      return <AssetRows {...shown} renderActions={renderActions} />;
    return <AssetGrid {...shown} renderCorner={renderActions} />;
  }

  return (
    <section
      className={joinClassNames(
        'asset-library',
        episodeId && 'asset-grid-layout--embedded',
        isOver && 'drag-over',
        uploads.entries.some(({ status }) => status === 'uploading') && 'has-uploads',
      )}
      {...dropZone}
    >
      <AssetToolbar
        filter={filter}
        onFilter={setFilter}
        offersAnchors={hasAnchors}
        search={search}
        onSearch={setSearch}
        view={view}
        onView={setView}
        count={visible.length}
        onAdd={(files) => void uploads.upload(files)}
      />
      {reason && (
        <div className="asset-library__failure">
          <Notice tone="danger">
            <span>{reason}</span>
            {failedRun?.lacksModel && (
              <Button onClick={() => navigate('/settings', { state: { section: 'localAsr' } })}>
                {t('tools.window.openSettings')}
              </Button>
            )}
            <IconButton label={t('assets.dismissError')} onClick={dismissFailure}>
              <X size={16} />
            </IconButton>
          </Notice>
        </div>
      )}
      {uploads.entries.length > 0 && <UploadProgress entries={uploads.entries} />}
      <div className="asset-library__content">{renderContent()}</div>
      {viewed && (
        <LibraryDialog
          projectId={projectId}
          // It may have been made again meanwhile.
          asset={assets?.files.find(({ path }) => path === viewed.path) ?? viewed}
          assets={visible}
          onShow={setViewed}
          onDeleted={() => {
            // Must be cleared as well as reloaded: once the file is gone from the listing, the
            // dialog would fall back to the viewed one and go on showing it.
            setViewed(undefined);
            void reload();
          }}
          onClose={() => setViewed(undefined)}
        />
      )}
      {question}
      {deletion.question}
    </section>
  );
}

function listVisible(
  project: ProjectAsset[],
  anchors: ProjectAsset[] | undefined,
  filter: AssetLibraryFilter,
  search: string,
): ProjectAsset[] {
  // These filters show panels of their own and no files of the project, so the toolbar counts 0
  // for them.
  if (filter === 'pexels' || filter === 'giphy' || filter === 'sfx') return [];
  return listPickableAssets({ project, anchors, episode: [], exports: [] }, filter, { search });
}

/** The file that is looked at. The address of the page may name one: then it is looked up, and closing leaves that address. */
function useViewedAsset(projectId: string, onFailed: (reason: string) => void) {
  const { t } = useTranslation();
  const { fileName } = useParams();
  const navigate = useNavigate();
  const [viewed, setViewed] = useState<ProjectAsset>();
  // Replaces the entry in the history, so that going back does not lead to the file's address and
  // open it again. Does nothing when the address names no file.
  const leaveAddress = () => {
    if (fileName) void navigate(projectRoutes.assets(projectId), { replace: true });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: each address is looked up once
  useEffect(() => {
    if (!fileName) return;
    // Set when the address changes or the page is left. An answer that comes later is dropped, or
    // it would open a file the user has moved away from.
    let isGone = false;
    appBridge.asset
      .preview({ projectId, fileName })
      .then((answer) => dataOf(answer, t('assets.previewFailed')))
      .then(
        (asset) => isGone || setViewed(asset),
        (error) => {
          if (isGone) return;
          // The failure is handed to the page, which goes on showing it after the address has been
          // left.
          onFailed(messageOf(error, t('assets.previewFailed')));
          leaveAddress();
        },
      );
    return () => {
      isGone = true;
    };
  }, [projectId, fileName]);
  return [
    viewed,
    (asset: ProjectAsset | undefined) => {
      // Choosing another file leaves the address as it is; passing undefined closes the view and
      // drops the file name from the address.
      setViewed(asset);
      if (!asset) leaveAddress();
    },
  ] as const;
}

/** Takes files that are dropped anywhere on an element. */
function useDrop(onFiles: (files: readonly File[]) => void) {
  const [isOver, setOver] = useState(false);
  // Dragged text or links are left to the browser. The types are checked because the files
  // themselves cannot be read before the drop.
  const holdsFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');
  return {
    isOver,
    onDragOver(event: DragEvent) {
      if (!holdsFiles(event)) return;
      // Without this the browser does not allow a drop here, and onDrop would not be called.
      event.preventDefault();
      setOver(true);
    },
    // relatedTarget is what the pointer enters next. It is null when the drag leaves the window;
    // contains then gives false and the highlight goes.
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      // It also tells of every element inside that is left.
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
    },
    onDrop(event: DragEvent) {
      if (!holdsFiles(event)) return;
      // Keeps the browser from opening the dropped file itself.
      event.preventDefault();
      setOver(false);
      // Copied into an array at once, since the data of a drop can be read only while its event is
      // handled.
      const files = [...event.dataTransfer.files];
      if (files.length > 0) onFiles(files);
    },
  };
}
