/*
 * Lays out the bottom line of the window and holds its link to the media task queue, which lasts
 * from mounting to unmounting. Tasks flow from the store through this component: the indicator
 * gets the active ones and the recent ones, the history panel the recent ones alone. While a
 * recent task is active the whole bar is redrawn each second. Whether the panel is open lives in
 * the project store, so the panel can close itself.
 */
import { LogIn, UserRound } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { useShallow } from 'zustand/react/shallow';
import { isActiveTask } from '../../../common/tasks';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { useMediaTaskStore, useProjectStore } from '../../stores';
import { joinClassNames, Tooltip } from '../../widgets';
import { AgentStatusBar } from './AgentStatusBar';
import { TaskHistory } from './TaskHistory';
import { VersionButton } from './VersionButton';
import { VideoTaskIndicator } from './VideoTaskIndicator';
import './StatusBar.css';

/** The last line of the main window: the version, what agents and tasks do, and the account. */
export function StatusBar() {
  const isHistoryShown = useProjectStore((state) => state.mediaTaskHistoryVisible);
  const tasks = useMediaTaskStore((state) => state.tasks);
  // useShallow compares the lists item by item, so a newly built array holding the same tasks
  // causes no redraw.
  const recentTasks = useMediaTaskStore(useShallow((state) => state.recentTasks()));
  // TaskTimeLabel reads the clock only when drawn, so without this tick the durations would stand
  // still between queue updates.
  useTick(recentTasks.some(isActiveTask));

  useEffect(() => {
    const { loadQueue, subscribe } = useMediaTaskStore.getState();
    // Subscribed before the loading starts, so that a change arriving meanwhile is not missed.
    const unsubscribe = subscribe();
    loadQueue().catch((error) => console.error('[StatusBar] Task queue not loaded:', error));
    return unsubscribe;
  }, []);

  return (
    <footer className="status-bar">
      {isHistoryShown && <TaskHistory tasks={recentTasks} />}
      <VersionButton />
      <AgentStatusBar />
      <span className="status-bar__gap" />
      <VideoTaskIndicator
        activeTasks={tasks.filter(isActiveTask)}
        recentTasks={recentTasks}
        isHistoryShown={isHistoryShown}
        onToggleHistory={() => useProjectStore.getState().setMediaTaskHistoryVisible(!isHistoryShown)}
      />
      {hasHostedService() && <AccountButton />}
    </footer>
  );
}

/** Draws the component anew each second, for durations that grow. */
function useTick(isRunning: boolean): void {
  // The number itself is not read; counting up merely gives React a new state each time, and so a
  // new drawing.
  const [, setTick] = useState(0);
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => setTick((tick) => tick + 1), 1000);
    return () => clearInterval(timer);
  }, [isRunning]);
}

function AccountButton() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const isLoggedIn = useProjectStore((state) => state.accountLoggedIn);
  const user = useProjectStore((state) => state.accountUser);
  // An empty name falls through to the email, and an empty email to "User", so a signed-in button
  // has a text.
  const name = isLoggedIn ? user?.name || user?.email || 'User' : t('statusBar.signIn');
  return (
    <Tooltip text={isLoggedIn ? name : ''}>
      <button
        type="button"
        className={joinClassNames(
          'status-bar__item status-bar__account',
          !isLoggedIn && 'status-bar__account--sign-in',
        )}
        onClick={() => navigate('/account')}
      >
        {isLoggedIn ? <UserRound size={14} /> : <LogIn size={14} />}
        <span>{name}</span>
      </button>
    </Tooltip>
  );
}
