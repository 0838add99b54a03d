/*
 * Draws the bar at the top: home and project at the left, the places in the middle, settings and
 * the panel switch at the right. Whether a project is active decides much of it: the home button's
 * look, the selector, the panel switch, and which folded panel tells that room is short. The
 * places and settings are reached by routes, while the panel switch changes the project store.
 */
import {
  BrainCircuit,
  House,
  Lightbulb,
  PanelRight,
  Puzzle,
  Settings,
  Sparkles,
  WandSparkles,
} from 'lucide-react';
import { useNavigate } from 'react-router';
import { RoomButton, RoomIconButton } from '../frame';
import { useGoHome } from '../home';
import { useTranslation } from '../language';
import { useProjectStore, useScheduledTaskStore } from '../stores';
import { Dot, IconButton } from '../widgets';
import { AppearanceMenu } from './AppearanceMenu';
import { ProjectSelector } from './ProjectSelector';
import './TopBar.css';

/**
 * Each room name is also the path it opens, so memory leads to /memory and must match a route. The
 * name inspiration is checked again below to attach the unread mark.
 */
const PLACES = [
  { room: 'inspiration', labelKey: 'topBar.inspiration', Icon: Lightbulb },
  { room: 'memory', labelKey: 'topBar.memory', Icon: BrainCircuit },
  { room: 'tools-marketplace', labelKey: 'topBar.toolsMarketplace', Icon: WandSparkles },
  { room: 'editing-library', labelKey: 'topBar.editingLibrary', Icon: Sparkles },
];

/** The way home, to other projects and to the pages that lie over the frame. */
export function TopBar() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // Its id is the key of the selector, so a change of project mounts a new one and a rename begun
  // for the last project is not carried over.
  const project = useProjectStore((state) => state.activeProject);
  // The selector yields a boolean, so a rise from 1 to 2 unread reports does not redraw the bar,
  // but a change between 0 and 1 does.
  const hasUnreadReport = useScheduledTaskStore((state) => state.unreadCount > 0);
  // The words go into the button's label because the dot alone says nothing to a screen reader.
  // The empty string otherwise also serves as the false case for the dot.
  const unread = hasUnreadReport ? ` · ${t('inspiration.dailyReports.unread')}` : '';
  const goHome = useGoHome();
  // Where the side panels fold, the bar has no room for words either.
  const hasRoom = useProjectStore(
    ({ foldedPanels }) => (project ? foldedPanels.rightPanel : foldedPanels.sidebar) === undefined,
  );
  const isPanelVisible = useProjectStore((state) => state.rightPanelVisible);

  return (
    <header className="top-bar">
      <div className="top-bar-left">
        <button
          type="button"
          className="top-bar__home"
          aria-label={project ? t('topBar.home') : undefined}
          onClick={goHome}
        >
          {project ? <House size={16} /> : <Mark />}
          {!project && <span>Tessaloom</span>}
        </button>
        {project && <ProjectSelector key={project.id} project={project} onGoHome={goHome} />}
      </div>
      <nav className="top-bar-center">
        {PLACES.map(({ room, labelKey, Icon }) => (
          <RoomButton
            key={room}
            label={t(labelKey) + (room === 'inspiration' ? unread : '')}
            showsLabel={hasRoom}
            className="top-bar__place"
            onClick={() => navigate(`/${room}`)}
          >
            <Icon size={16} />
            {hasRoom && <span>{t(labelKey)}</span>}
            {room === 'inspiration' && unread && <Dot tone="accent" />}
          </RoomButton>
        ))}
      </nav>
      <div className="top-bar-right">
        <RoomIconButton label={t('topBar.skillsMarketplace')} onClick={() => navigate('/skills-marketplace')}>
          <Puzzle size={16} />
        </RoomIconButton>
        <AppearanceMenu />
        <IconButton label={t('sidebar.settings')} onClick={() => navigate('/settings')}>
          <Settings size={16} />
        </IconButton>
        {project && (
          <RoomIconButton
            label={t(isPanelVisible ? 'topBar.hideAiAssistant' : 'topBar.showAiAssistant')}
            onClick={() => useProjectStore.getState().toggleRightPanel()}
          >
            <PanelRight size={16} />
          </RoomIconButton>
        )}
      </div>
    </header>
  );
}

/** Four threads, each over one and under the other. */
function Mark() {
  // The crossings are gaps in the path. The upper horizontal thread at y 6 stops at x 9.5 and
  // resumes at 14.2, letting the vertical at x 12 pass over it; that vertical in turn breaks
  // between y 9.5 and 14.2 for the lower horizontal at y 12.
  return (
    <svg width="18" height="18" viewBox="0 0 18 18" aria-hidden="true" className="top-bar__mark">
      <path
        d="M1.5 6h8M14.2 6h2.3M1.5 12h2.3M8.5 12h8M6 1.5v2.3M6 8.5v8M12 1.5v8M12 14.2v2.3"
        fill="none"
        stroke="currentColor"
        strokeWidth="2.4"
        strokeLinecap="round"
      />
    </svg>
  );
}
