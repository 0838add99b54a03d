/*
 * Draws the series part of the sidebar: links to the series pages, the list of episodes and a
 * button that adds one. SeriesNavigator decides whether the part appears at all and gives a single
 * icon when the sidebar is collapsed. Navigator builds the page rows from a table and marks the
 * one that matches the current location, and Episodes does the same for episodes, with progress
 * and renaming added. Whether the episodes are unfolded is kept in the project store; the folding
 * of the section and the dialogs are local state.
 */
import {
  ChevronRight,
  ListChecks,
  type LucideIcon,
  MapPin,
  Palette,
  Pencil,
  Plus,
  ScrollText,
  Tv,
  Users,
} from 'lucide-react';
import { useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import type { ProjectRecord } from '../../../common/project';
import { type EpisodeSummary, isSeriesWorkspace } from '../../../common/series';
import { useTranslation } from '../../language';
import {
  isEpisodeCanvasPath,
  openEpisode,
  projectRoutes,
  useEpisodeProgress,
  useProjectStore,
} from '../../stores';
import { IconButton } from '../../widgets';
import { AddEpisodeDialog, RenameEpisodeDialog } from '../episodes/EpisodeTitleDialog';
import './SeriesNavigator.css';

/**
 * The order here is the order on screen. Each route names the function in projectRoutes that
 * builds the path, and each label completes a text key: 'bible' becomes seriesNavigator.bible.
 */
const PAGES: { route: SeriesPage; label: string; Icon: LucideIcon }[] = [
  { route: 'seriesOverview', label: 'overview', Icon: ListChecks },
  { route: 'seriesBible', label: 'bible', Icon: ScrollText },
  { route: 'visualSpec', label: 'visualSpec', Icon: Palette },
  { route: 'characters', label: 'characters', Icon: Users },
  { route: 'locations', label: 'locations', Icon: MapPin },
];
/**
 * A closed union and not a plain string, so that projectRoutes[route] is checked by the compiler
 * and can be called with just the project id.
 */
type SeriesPage = 'seriesOverview' | 'seriesBible' | 'visualSpec' | 'characters' | 'locations';

/** The way to the pages of a series and to its episodes. Any other project has none. */
export function SeriesNavigator() {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const isCollapsed = useProjectStore((state) => state.sidebarCollapsed);
  if (!project || !isSeriesWorkspace(project)) return null;
  // The key remounts Navigator when another series is opened, which unfolds the section and drops
  // an add dialog begun for the former one. Collapsing the sidebar unmounts it as well.
  return isCollapsed ? (
    <IconButton
      label={t('sidebar.series')}
      className="sidebar-row"
      onClick={() => useProjectStore.getState().toggleSidebar()}
    >
      <Tv size={20} strokeWidth={1.6} />
    </IconButton>
  ) : (
    <Navigator key={project.id} project={project} />
  );
}

function Navigator({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const [isOpen, setOpen] = useState(true);
  // The dialog is drawn outside the unfolded part, so folding the section does not close it. Once
  // an episode has been created, it is opened straight away.
  const [isAdding, setAdding] = useState(false);
  // Kept in the store, so unlike isOpen it outlives a collapse of the sidebar, which unmounts this
  // component.
  const areEpisodesShown = useProjectStore((state) => state.seriesEpisodesExpanded);
  // Only a 'short-drama' has a bible. A series of another type gets the other four pages.
  const pages = PAGES.filter(({ route }) => route !== 'seriesBible' || project.projectType === 'short-drama');

  return (
    <section className="project-sidebar__section series-navigator">
      <button
        type="button"
        className="sidebar-row"
        aria-expanded={isOpen}
        onClick={() => setOpen((open) => !open)}
      >
        <Tv size={20} strokeWidth={1.6} />
        <span className="sidebar-row__name">{t('sidebar.series')}</span>
        <ChevronRight size={14} className="sidebar-row__chevron" />
      </button>
      {isOpen && (
        <>
          {pages.map(({ route, label, Icon }) => {
            // Compared with the location as a whole, so a longer path beneath a page does not mark
            // that page as current.
            const path = projectRoutes[route](project.id);
            return (
              <button
                key={route}
                type="button"
                className="sidebar-row sidebar-row--inner"
                aria-current={pathname === path ? 'page' : undefined}
                onClick={() => navigate(path)}
              >
                <Icon size={16} />
                <span className="sidebar-row__name">{t(`seriesNavigator.${label}`)}</span>
              </button>
            );
          })}
          <button
            type="button"
            className="sidebar-row series-navigator__toggle"
            aria-expanded={areEpisodesShown}
            onClick={() => useProjectStore.getState().toggleSeriesEpisodesExpanded()}
          >
            <span className="sidebar-row__name">{t('seriesNavigator.episodes')}</span>
            <ChevronRight size={14} className="sidebar-row__chevron" />
          </button>
          {areEpisodesShown && <Episodes project={project} />}
          <button type="button" className="sidebar-row sidebar-row--inner" onClick={() => setAdding(true)}>
            <Plus size={16} />
            <span className="sidebar-row__name">{t('seriesNavigator.addEpisode')}</span>
          </button>
        </>
      )}
      {isAdding && (
        <AddEpisodeDialog
          projectId={project.id}
          onClose={() => setAdding(false)}
          onCreated={(episodeId) => void openEpisode(project.id, episodeId, navigate)}
        />
      )}
    </section>
  );
}

/**
 * Episodes stand in the order in which the project holds them; the number is shown but not sorted
 * by. The pencil is a sibling of the row's button and not its child, since HTML does not allow a
 * button inside a button. One rename dialog serves all rows.
 */
function Episodes({ project }: { project: ProjectRecord }) {
  const { t } = useTranslation();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  // A project may come without episodes. The default lets the count and the map below work on an
  // empty list.
  const { id: projectId, episodes = [] } = project;
  // Called once for the whole list, because a hook may not be called in a loop. The rows then ask
  // it for their label and tone by episode id.
  const progress = useEpisodeProgress(projectId, episodes.length);
  // Holds the episode as it was when its pencil was clicked, so the title the dialog starts from
  // does not shift if the list changes meanwhile. Undefined means that no dialog is open.
  const [renamed, setRenamed] = useState<EpisodeSummary>();
  return (
    <>
      {episodes.map((episode) => (
        <div key={episode.id} className="series-navigator__episode">
          <button
            type="button"
            className="sidebar-row"
            title={episode.title}
            aria-current={isEpisodeCanvasPath(pathname, projectId, episode.id) ? 'page' : undefined}
            onClick={() => void openEpisode(projectId, episode.id, navigate)}
          >
            <span className="sidebar-row__name">
              <span className="series-navigator__number">{episode.episodeNumber}.</span>
              {episode.title}
            </span>
            <span
              className={`series-navigator__episode-status series-navigator__episode-status--${progress.getEpisodeProgressTone(episode.id)}`}
            >
              {progress.getEpisodeProgressLabel(episode.id)}
            </span>
          </button>
          <IconButton label={t('series.editEpisode.action')} onClick={() => setRenamed(episode)}>
            <Pencil size={14} />
          </IconButton>
        </div>
      ))}
      {renamed && (
        <RenameEpisodeDialog
          projectId={projectId}
          episodeId={renamed.id}
          initialTitle={renamed.title}
          onClose={() => setRenamed(undefined)}
        />
      )}
    </>
  );
}
