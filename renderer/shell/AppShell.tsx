/*
 * Lays out the main window in three layers: the frame with the home page or the open project, the
 * routed pages over it, and the dialogs. The project store decides what the frame holds, and the
 * address decides which project page and which overlay are drawn. Two separate route tables read
 * the same address, so each has an empty catch-all for paths that belong to the other. The start
 * dialogs' state is created once at the top and handed down, because both the settings page and
 * the dialogs use it.
 */
import { Suspense, useEffect } from 'react';
import { Route, Routes, useLocation, useNavigate } from 'react-router';
import { ChatCollapsedBar, PipelineBar, ProjectSidebar, StatusBar } from '../frame';
import { hasHostedService } from '../hasHostedService';
import { HomePage } from '../home';
import { useTranslation } from '../language';
import { PROJECT_ROUTE_PATTERNS, projectRoutes, useProjectStore } from '../stores';
import { Spinner } from '../widgets';
import { OverlayPage } from './OverlayPage';
import { RightPanel } from './RightPanel';
import { ROOMS } from './rooms';
import { dismissAnnouncements } from './startChecks';
import { TopBar } from './TopBar';
import { useShellDuties } from './useShellDuties';
import { useStartDialogs } from './useStartDialogs';
import './AppShell.css';

type ProjectPage = keyof typeof PROJECT_ROUTE_PATTERNS;
/**
 * `Object.entries` widens the keys to plain strings; the cast gives them back, so that they can
 * index `ROOMS`.
 */
const PROJECT_PAGES = Object.entries(PROJECT_ROUTE_PATTERNS) as [ProjectPage, string][];

/** Pages over the frame, by room; the route is the room's name unless it says otherwise. */
const OVERLAYS = [
  { room: 'inspiration' },
  { room: 'memory' },
  { room: 'account' },
  { room: 'skills-marketplace' },
  { room: 'editing-library' },
  { room: 'tools-marketplace' },
  { room: 'canvas-templates', path: 'canvas-templates/:shareId' },
] as const;
/**
 * Settings is added by hand because its route is written out apart from the list: its page takes a
 * prop. An overlay with a route of its own must be added here too, or the frame below it stays
 * reachable.
 */
const OVERLAY_PATHS = [...OVERLAYS.map(({ room }) => `/${room}`), '/settings'];

/** The main window: the home page, or the frame of the open project, and what lies over them. */
export function AppShell() {
  const { t } = useTranslation();
  const project = useProjectStore((state) => state.activeProject);
  const isCollapsed = useProjectStore((state) => state.sidebarCollapsed);
  const path = useLocation().pathname;
  const navigate = useNavigate();
  // Called here and not in `Dialogs`, since the settings page opens the onboarding through the
  // same state.
  const dialogs = useStartDialogs();
  useShellDuties();

  const projectId = project?.id;
  // An open project has no use for the home address, so it moves on to its overview. `replace`
  // keeps `/` out of the history; otherwise going back would land there and be sent forward again.
  useEffect(() => {
    if (projectId && path === '/') navigate(projectRoutes.overview(projectId), { replace: true });
  }, [projectId, path, navigate]);

  // Compares beginnings, because a path may carry more than the room's name:
  // `/canvas-templates/abc` is covered by `/canvas-templates`. The result makes the frame inert,
  // which takes it out of reach of pointer and keyboard while it stays mounted.
  const isCovered = OVERLAY_PATHS.some((overlay) => path.startsWith(overlay));

  return (
    <>
      <div className="app-shell" inert={isCovered}>
        <TopBar />
        <div className="app-shell__body">
          {project && <ProjectSidebar />}
          <main className="app-shell__main" data-collapsed={isCollapsed} data-no-sidebar={!project}>
            <h1 className="tl-visually-hidden">{project?.topic ?? t('topBar.home')}</h1>
            <Suspense fallback={<Spinner />}>
              {project ? (
                <ProjectPages />
              ) : (
                <HomePage TemplateMarket={hasHostedService() ? ROOMS.templateMarket : undefined} />
              )}
            </Suspense>
            {project && <ChatCollapsedBar />}
            {project && (
              <Suspense>
                <ROOMS.talkNews key={project.id} />
              </Suspense>
            )}
          </main>
          {project && <RightPanel isCovered={isCovered} />}
        </div>
        {project && <PipelineBar />}
        <StatusBar />
      </div>
      <Overlays onShowOnboarding={() => dialogs.setShowOnboarding(true)} />
      <Dialogs {...dialogs} />
    </>
  );
}

function ProjectPages() {
  return (
    <Routes>
      {/* A project is open a moment before its address is: without this its frame would stand empty until then. */}
      <Route path="/" element={<ROOMS.overview />} />
      {PROJECT_PAGES.map(([page, pattern]) => {
        // Page and pattern share one key, so a new entry in `PROJECT_ROUTE_PATTERNS` needs a room
        // of the same name.
        const Page = ROOMS[page];
        return <Route key={page} path={pattern} element={<Page />} />;
      })}
      <Route path="*" element={null} />
    </Routes>
  );
}

function Overlays({ onShowOnboarding }: { onShowOnboarding: () => void }) {
  const navigate = useNavigate();

  function showOnboarding() {
    // Leaves the settings page first, so that the onboarding does not open over it. With a project
    // open, the effect in `AppShell` then leads on from `/` to the overview.
    navigate('/');
    onShowOnboarding();
  }

  return (
    <Routes>
      {OVERLAYS.map(({ room, ...route }) => {
        const Page = ROOMS[room];
        // An entry without a `path` uses its room: `memory` is served at `memory`, while the
        // canvas templates bring a pattern with a parameter.
        const path = 'path' in route ? route.path : room;
        return (
          <Route
            key={room}
            path={path}
            element={
              <OverlayPage>
                <Page />
              </OverlayPage>
            }
          />
        );
      })}
      <Route
        path="settings"
        element={
          <OverlayPage>
            <ROOMS.settings onShowOnboarding={showOnboarding} />
          </OverlayPage>
        }
      />
      <Route path="*" element={null} />
    </Routes>
  );
}

function Dialogs({
  showOnboarding,
  setShowOnboarding,
  finishOnboarding,
}: ReturnType<typeof useStartDialogs>) {
  const navigate = useNavigate();
  const { showCreateDialog, showUpdateDialog, showLaunchAnnouncement, announcements, ...store } =
    useProjectStore();

  // Hides the dialog and empties the list, so that the same cards are not left in the store.
  function closeAnnouncements() {
    store.setShowLaunchAnnouncement(false);
    store.setAnnouncements([]);
  }

  // The update dialog and the announcements each have a `Suspense` of their own, so that one still
  // loading does not hide what is already open in another. Without a fallback, nothing shows
  // meanwhile.
  return (
    <>
      <Suspense>
        {showCreateDialog && <ROOMS.createProject onClose={() => store.setShowCreateDialog(false)} />}
        {showOnboarding && (
          <ROOMS.onboarding
            onComplete={finishOnboarding}
            onOpenBrowserTutorial={() => {
              // Only hides the onboarding; `finishOnboarding` is not called on this path. The
              // route state tells the settings page which section to open.
              setShowOnboarding(false);
              navigate('/settings', { state: { section: 'mcp', openBrowserTutorial: true } });
            }}
          />
        )}
      </Suspense>
      <Suspense>{showUpdateDialog && <ROOMS.update />}</Suspense>
      <Suspense>
        {showLaunchAnnouncement && (
          <ROOMS.announcements
            cards={announcements}
            onClose={closeAnnouncements}
            onDismissAll={() => {
              // Passes on the cards that were shown, then closes as usual.
              dismissAnnouncements(announcements);
              closeAnnouncements();
            }}
          />
        )}
      </Suspense>
    </>
  );
}
