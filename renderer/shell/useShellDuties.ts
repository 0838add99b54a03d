import { useEffect } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { useOpenProject } from '../home';
import { t } from '../language';
import {
  notifyTaskStatus,
  useChatSessionStore,
  useMemoryStore,
  useProjectRunStateStore,
  useProjectStore,
  useScheduledTaskStore,
  useSettingsStore,
} from '../stores';
import { leavePage, useToastStore } from '../widgets';
import { foldPanels } from './foldPanels';
import { useSessionCheck } from './useSessionCheck';

/** What the main window does in the background as long as it is open. */
export function useShellDuties(): void {
  useUnreadReports();
  useNavigationRequests();
  useForegroundProject();
  useChats();
  useProjectsFolder();
  useSessionCheck();
  useHomePage();
  useWaitingToQuit();
  useEffect(notifyTaskStatus, []);
  useEffect(foldPanels, []);
}

function useUnreadReports(): void {
  useEffect(() => {
    const { initUnread, subscribeUnread } = useScheduledTaskStore.getState();
    initUnread().catch(logFailure('unread reports'));
    return subscribeUnread();
  }, []);
}

/** The main process asks for a page: a tool window for the tasks, a desktop notice for its project. */
function useNavigationRequests(): void {
  const navigate = useNavigate();
  const { openProject } = useOpenProject();
  useEffect(() => {
    const stopPages = appBridge.app.onNavigate(({ path }) => leavePage(() => navigate(path)));
    const stopMemory = appBridge.app.onNavigateMemory(({ tab }) => {
      if (tab !== 'mediaTasks') return;
      leavePage(() => {
        useProjectStore.getState().setMemoryActiveTab('mediaTasks');
        navigate('/memory', { state: { showsAllProjects: true } });
      });
    });
    const stopProject = appBridge.app.onNavigateProject(({ projectId }) =>
      leavePage(() => void openProject(projectId)),
    );
    return () => {
      stopPages();
      stopMemory();
      stopProject();
    };
  }, [navigate, openProject]);
}

function useForegroundProject(): void {
  const projectId = useProjectStore((state) => state.activeProject?.id ?? null);
  useEffect(() => {
    appBridge.chat.setForegroundProject({ projectId }).catch(logFailure('foreground project'));
    if (!projectId) useProjectStore.getState().setRightPanelMode('chat');
  }, [projectId]);
}

/** The chats of the open project are followed whatever page shows. */
function useChats(): void {
  const projectId = useProjectStore((state) => state.activeProject?.id);
  useEffect(() => {
    const { initForProject, detachSession } = useChatSessionStore.getState();
    if (projectId) void initForProject(projectId);
    else detachSession();
  }, [projectId]);
}

/** Another folder holds other projects. One that stayed behind can be neither read nor saved any more. */
function useProjectsFolder(): void {
  useEffect(
    () =>
      useSettingsStore.subscribe(({ settings }, { settings: before }) => {
        if (!before || settings?.projectDir === before.projectDir) return;
        useMemoryStore.getState().renewFigures();
        const { loadProjects, closeProject } = useProjectStore.getState();
        loadProjects()
          .then((projects) => {
            const { activeProject } = useProjectStore.getState();
            if (activeProject && projects.every(({ id }) => id !== activeProject.id)) closeProject();
          })
          .catch(logFailure('loadProjects'));
      }),
    [],
  );
}

/** The program ends only after the answers to paid orders: until then its window says what it waits for. */
function useWaitingToQuit(): void {
  useEffect(
    () =>
      appBridge.app.onWaitingToQuit(({ orders }) =>
        useToastStore.getState().addToast({
          message: t('waitingToQuit', { count: orders }),
          tone: 'warning',
          duration: 60_000,
        }),
      ),
    [],
  );
}

function useHomePage(): void {
  const hasProject = useProjectStore((state) => state.activeProject !== null);
  const isHome = useLocation().pathname === '/';
  useEffect(() => {
    if (!hasProject && isHome) void useProjectStore.getState().loadHomeBanners();
  }, [hasProject, isHome]);
  useEffect(() => {
    if (!hasProject) return useProjectRunStateStore.getState().init();
  }, [hasProject]);
}

function logFailure(what: string) {
  return (error: unknown) => console.error(`[AppShell] ${what} failed:`, error);
}
