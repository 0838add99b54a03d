/*
 * Brings together what belongs to one episode: its documents, canvas, assets and video preview, as
 * tabs under a common header. EpisodeWorkspace settles which episode the address means, and
 * Episode then shows it. The open tab lives in the navigation state, so other pages can lead
 * straight to it. Document texts live in the shared text store, from which the tabs take their
 * unsaved marks and the save shortcut its document.
 */
import { ChevronDown, Clapperboard } from 'lucide-react';
import { type ComponentType, useEffect, useMemo, useState } from 'react';
import { Navigate, useLocation, useNavigate, useParams } from 'react-router';
import { type Place, type ProjectRecord, placeOf } from '../../../common/project';
import { type EpisodeSummary, findEpisode, isSeriesProject } from '../../../common/series';
import { COMPOSITION_ACTIONS, ZeravuraruRenderDialog } from '../../frame';
import { useTranslation } from '../../language';
import {
  type AssetLibraryFilter,
  EPISODE_ARTIFACT_TABS,
  isEpisodeUnsaved,
  projectRoutes,
  useProjectStore,
  useUnsavedTexts,
} from '../../stores';
import { Button, Menu, Tabs, UnsavedMark } from '../../widgets';
import { VideoPreview } from '../previews/VideoPreview';
import { EpisodeDocumentPane } from './EpisodeDocumentPane';
import { isUnsaved } from './TextDocument';
import { fileSource } from './TextSource';
import { useSaveShortcut } from './useSaveShortcut';
import { useTextDocumentList } from './useTextDocument';
import { useTextDocuments } from './useTextDocuments';
import './EpisodeWorkspace.css';

/** The pages of others that have their place in an episode; one that is closed is not handed over. */
interface EpisodeRooms {
  CanvasView?: ComponentType<{ place?: Place }>;
  AssetLibrary?: ComponentType<{ episodeId?: string; initialFilter?: AssetLibraryFilter }>;
}

/**
 * The tabs that aren't documents. Their ids share one set of values with the ids of the document
 * tabs, so the two must not overlap. `as const` keeps them literal for EpisodeTab.
 */
const VIEW_TABS = [
  { id: 'canvas', labelKey: 'episodeWorkspace.tabCanvas' },
  { id: 'assets', labelKey: 'sidebar.assets' },
  { id: 'preview', labelKey: 'sidebar.preview' },
] as const;
type EpisodeTab = (typeof EPISODE_ARTIFACT_TABS)[number]['id'] | (typeof VIEW_TABS)[number]['id'];

/** How others open the page at a certain place. */
export interface EpisodeWorkspaceState {
  /**
   * Left out, the page opens at 'script'.
   */
  tab?: EpisodeTab;
  assetsFilter?: AssetLibraryFilter;
}

/** All that belongs to one episode of a series. A project without episodes has its canvas here. */
export function EpisodeWorkspace({ CanvasView, AssetLibrary }: EpisodeRooms) {
  const { episodeId } = useParams();
  const project = useProjectStore((state) => state.activeProject);
  if (!project) return null;
  // Without a place, the canvas isn't tied to an episode.
  if (!isSeriesProject(project)) return CanvasView ? <CanvasView /> : null;
  const episode = findEpisode(project, episodeId);
  // An unknown episode id leads to the overview. `replace` takes the dead address out of the
  // history, so going back doesn't land on it again.
  if (!episode) return <Navigate replace to={projectRoutes.seriesOverview(project.id)} />;
  // The key holds both ids, so another episode starts with fresh state, even where two projects
  // use the same episode id.
  return (
    <Episode
      key={`${project.id}/${episode.id}`}
      project={project}
      episode={episode}
      CanvasView={CanvasView}
      AssetLibrary={AssetLibrary}
    />
  );
}

interface EpisodeProps extends EpisodeRooms {
  project: ProjectRecord;
  episode: EpisodeSummary;
}

function Episode({ project, episode, CanvasView, AssetLibrary }: EpisodeProps) {
  const { t } = useTranslation();
  // The state is null when the page is opened by its bare address. The cast checks nothing at run
  // time, so whoever navigates here must keep to the shape of EpisodeWorkspaceState.
  const state = (useLocation().state ?? {}) as EpisodeWorkspaceState;
  const navigate = useNavigate();
  // Others lead here, and see where the user is.
  const tab = state.tab ?? 'script';
  // Replaces the history entry, so going back leaves the page instead of walking through earlier
  // tabs. The spread keeps assetsFilter for a later visit to the assets tab.
  const openTab = (next: EpisodeTab) =>
    navigate(projectRoutes.episodeCanvas(project.id, episode.id), {
      replace: true,
      state: { ...state, tab: next },
    });
  const place = placeOf(project, episode.id);
  const documents = useEpisodeDocuments(project.id, episode.id);
  // Undefined on the canvas, assets and preview tabs. The panel and the save shortcut both rely on
  // that.
  const shown = documents.find(({ id }) => id === tab);

  const isActive = project.activeEpisodeId === episode.id;
  useEffect(() => {
    // Once the store has this episode as the active one, isActive turns true and the effect has
    // nothing left to do.
    if (isActive) return;
    // Only the other pages' memory of it: this one shows its episode anyway.
    useProjectStore
      .getState()
      .setActiveEpisodeId(project.id, episode.id)
      .catch(() => {});
  }, [isActive, project.id, episode.id]);

  useSaveShortcut(() => {
    // Saves the document in view and leaves unsaved ones on other tabs alone. Without changes the
    // shortcut does nothing.
    if (shown && isUnsaved(shown.document)) void useTextDocuments.getState().save(shown.source);
  });

  const tabs = [
    ...documents.map(({ id, titleKey, document }) => ({
      value: id as EpisodeTab,
      label: (
        <>
          {t(titleKey)}
          {isUnsaved(document) && <UnsavedMark />}
        </>
      ),
    })),
    ...VIEW_TABS.map(({ id, labelKey }) => ({
      value: id as EpisodeTab,
      label: t(labelKey),
    })),
  ];

  // The panel holds just the part for the open tab. Leaving the canvas or the preview therefore
  // unmounts it, along with state it keeps inside.
  return (
    <div className="episode-workspace">
      <header className="episode-workspace__head">
        <EpisodeMenu project={project} episode={episode} />
        <Tabs label={t('episodeWorkspace.tabsAria')} value={tab} onChange={openTab} tabs={tabs} />
        <EditingMenu place={place} />
      </header>
      <div className="episode-workspace__panel">
        {shown && (
          <EpisodeDocumentPane
            key={shown.id}
            source={shown.source}
            document={shown.document}
            fileName={shown.fileName}
            labelKey={shown.titleKey}
          />
        )}
        {tab === 'canvas' && CanvasView && <CanvasView place={place} />}
        {tab === 'assets' && AssetLibrary && (
          <AssetLibrary episodeId={episode.id} initialFilter={state.assetsFilter} />
        )}
        {tab === 'preview' && <VideoPreview place={place} />}
      </div>
    </div>
  );
}

function EpisodeMenu({ project, episode }: { project: ProjectRecord; episode: EpisodeSummary }) {
  const navigate = useNavigate();
  // Subscribes to the keys of unsaved texts, so the marks in the menu follow typing and saving in
  // the other episodes too.
  const unsaved = useUnsavedTexts(({ keys }) => keys);
  return (
    <Menu
      trigger={
        <Button tone="quiet" className="episode-workspace__title" title={episode.title}>
          <small>{episode.episodeNumber}</small>
          <span>{episode.title}</span>
          <ChevronDown size={14} />
        </Button>
      }
      entries={(project.episodes ?? []).map(({ id, episodeNumber, title }) => ({
        key: id,
        label: `${episodeNumber}  ${title}`,
        hint: isEpisodeUnsaved(unsaved, project.id, id) && <UnsavedMark />,
        checked: id === episode.id,
        // Carries no state along, so the chosen episode opens at 'script' whatever tab is open
        // now.
        onSelect: () => navigate(projectRoutes.episodeCanvas(project.id, id)),
      }))}
    />
  );
}

function useEpisodeDocuments(projectId: string, episodeId: string) {
  // Keeps the same source objects from render to render until the project or the episode changes.
  const sources = useMemo(
    () => EPISODE_ARTIFACT_TABS.map(({ fileName: path }) => fileSource({ projectId, episodeId, path })),
    [projectId, episodeId],
  );
  const documents = useTextDocumentList(projectId, sources);
  // Tabs, sources and documents are matched by position. The sources are made from the same
  // constant, and the assertions rely on useTextDocumentList giving one document for each source
  // in the same order.
  return EPISODE_ARTIFACT_TABS.map((tab, index) => ({
    ...tab,
    source: sources[index]!,
    document: documents[index]!,
  }));
}

function EditingMenu({ place }: { place: Place }) {
  const { t } = useTranslation();
  // Serves as both the open flag and the kind of dialog: undefined means closed.
  const [mode, setMode] = useState<'studio' | 'render'>();
  return (
    <>
      <Menu
        id="episode-workspace-editing-menu"
        align="end"
        trigger={
          <Button tone="quiet">
            <Clapperboard size={16} />
            {t('sidebar.editing')}
            <ChevronDown size={14} />
          </Button>
        }
        entries={COMPOSITION_ACTIONS.map(({ mode, labelKey, Icon }) => ({
          label: t(labelKey),
          icon: <Icon size={16} />,
          // This `mode` is the one of the menu entry; it hides the state variable of the same
          // name.
          onSelect: () => setMode(mode),
        }))}
      />
      {mode && <ZeravuraruRenderDialog place={place} mode={mode} onClose={() => setMode(undefined)} />}
    </>
  );
}
