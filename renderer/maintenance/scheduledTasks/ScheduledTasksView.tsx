/*
 * Lists the scheduled tasks as cards and, below them, the past runs of the one that was picked.
 * Tasks, active runs and histories live in a shared store; the view itself keeps only the id of
 * the open history. Mounting loads the tasks and subscribes to runs. Cards and history then read
 * their own entries by task id, so the outcome of a press comes back through the store and not
 * through props.
 */
import { useEffect, useState } from 'react';
import { explainFeedError } from '../../../common/feeds';
import type { ScheduledTask, ScheduledTaskRun } from '../../../common/schedule';
import { describeCron } from '../../../common/schedule/describeCron';
import { useTranslation } from '../../language';
import { formatDateTimeMinutes, useScheduledTaskStore, useTaskRuns } from '../../stores';
import { Badge, Button, EmptyState, Notice, ScheduleClockIcon, type Tone } from '../../widgets';
import './ScheduledTasksView.css';

/** All scheduled tasks: their state, their runs, and a press that runs or cancels one. They are made where their reports are. */
export function ScheduledTasksView() {
  const { t } = useTranslation();
  const { tasks, loading, error, loadTasks, subscribeRuns } = useScheduledTaskStore();
  const [historyId, setHistoryId] = useState<string>();
  // Looked up at each render instead of being kept, so the history shows the task as it is now and
  // disappears when the task is no longer in the list.
  const history = tasks.find(({ id }) => id === historyId);
  useTaskRuns(tasks);
  // An effect may return only a clean-up function, so void drops the promise.
  useEffect(() => void loadTasks(), [loadTasks]);
  // Given as the effect itself, so what it returns is what React calls when the view goes.
  useEffect(subscribeRuns, [subscribeRuns]);

  return (
    <>
      <h2>{t('scheduledTasks.title')}</h2>
      <p className="settings-section__text">{t('scheduledTasks.memoryHint')}</p>
      {error && <Notice tone="danger">{explainFeedError(error, t)}</Notice>}
      {tasks.length === 0 &&
        (loading ? (
          <p role="status">{t('common.loading')}</p>
        ) : (
          !error && <EmptyState icon={<ScheduleClockIcon />} title={t('scheduledTasks.empty')} />
        ))}
      <ul className="task-cards">
        {tasks.map((task) => (
          <TaskCard key={task.id} task={task} onShowHistory={() => setHistoryId(task.id)} />
        ))}
      </ul>
      {history && <RunHistory task={history} onClose={() => setHistoryId(undefined)} />}
    </>
  );
}

/**
 * The active run decides on the button in the footer: with one it cancels and takes the id of the
 * run, without one it starts and takes the id of the task.
 */
function TaskCard({ task, onShowHistory }: { task: ScheduledTask; onShowHistory: () => void }) {
  const { t, language } = useTranslation();
  // The actions are read once without subscribing, so other changes in the store do not redraw the
  // card through this line.
  const { runNow, cancelRun } = useScheduledTaskStore.getState();
  // Narrowed to this task's entry, so a run of another task does not redraw the card through this
  // subscription.
  const active = useScheduledTaskStore((state) => state.activeRunsByTaskId[task.id]);
  return (
    <li className="task-card tl-card">
      <header>
        <h3 className="tl-one-line">{task.name}</h3>
        <Badge>{t(task.enabled ? 'scheduledTasks.statusEnabled' : 'scheduledTasks.disabled')}</Badge>
        {active && <Badge tone="accent">{t(`scheduledTasks.status.${active.status}`)}</Badge>}
      </header>
      <p title={task.cron}>{describeCron(task.cron, language)}</p>
      <p className="tl-figures">
        {t('scheduledTasks.lastRun')}: {formatDateTimeMinutes(task.lastRunAt)}
        <span>
          {t('scheduledTasks.nextRun')}: {formatDateTimeMinutes(task.nextRunAt)}
        </span>
      </p>
      <footer>
        {active ? (
          <Button onClick={() => cancelRun(active.id)}>{t('scheduledTasks.cancelRun')}</Button>
        ) : (
          <Button onClick={() => runNow(task.id)}>{t('scheduledTasks.runNow')}</Button>
        )}
        <Button tone="quiet" onClick={onShowHistory}>
          {t('scheduledTasks.history')}
        </Button>
      </footer>
    </li>
  );
}

/**
 * The Record makes the compiler demand a tone for every status, so a new status cannot be added
 * without choosing one. Queued and cancelled runs are both plain: neither is a success or a
 * failure.
 */
const TONES: Record<ScheduledTaskRun['status'], Tone> = {
  queued: 'plain',
  running: 'accent',
  completed: 'success',
  failed: 'danger',
  cancelled: 'plain',
};

/**
 * Shows the runs the store holds for one task and asks for them when it opens. An entry count of
 * null leaves its place empty, while 0 is still written out.
 */
function RunHistory({ task, onClose }: { task: ScheduledTask; onClose: () => void }) {
  const { t } = useTranslation();
  // The empty list is made outside the selector, since a new array made inside it would look like
  // a change at each reading. A task without an entry in the store counts as one without runs.
  const runs = useScheduledTaskStore((state) => state.runsByTaskId[task.id]) ?? [];
  const { loadRuns } = useScheduledTaskStore.getState();
  // Picking another task while the history is open keeps this component mounted, so the id has to
  // be a dependency for the new runs to be loaded.
  useEffect(() => void loadRuns(task.id), [task.id, loadRuns]);
  return (
    <section className="run-history tl-card">
      <header>
        <h3>
          {t('scheduledTasks.history')} · {task.name}
        </h3>
        <Button tone="quiet" onClick={onClose}>
          {t('common.close')}
        </Button>
      </header>
      {runs.length === 0 && <p>{t('scheduledTasks.noRuns')}</p>}
      <ul>
        {runs.map(({ id, startedAt, status, entryCount, error }) => (
          <li key={id}>
            <time className="tl-figures">{formatDateTimeMinutes(startedAt)}</time>
            <Badge tone={TONES[status]}>{t(`scheduledTasks.status.${status}`)}</Badge>
            <span className="tl-figures">
              {entryCount !== null && t('scheduledTasks.entryCount', { count: entryCount })}
            </span>
            {/* That it was cancelled stands there already. */}
            {error && status !== 'cancelled' && <p>{explainFeedError(error, t)}</p>}
          </li>
        ))}
      </ul>
    </section>
  );
}
