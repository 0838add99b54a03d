/*
 * Draws one scheduled task as a list item: its state, its timetable in words, the next run and the
 * buttons that act on it. The active run and the past runs are read from the shared store by the
 * task's id, while refusals and the open delete dialog are state of the card itself. Running,
 * cancelling and deleting go through one helper, which calls the store's action and then picks up
 * the error that the store left behind. Either a refusal or a failed last run changes the layout
 * of the lower half.
 */
import { Pencil, Play, Square, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { explainFeedError } from '../../../../common/feeds';
import type { ScheduledTask } from '../../../../common/schedule';
import { describeCron } from '../../../../common/schedule/describeCron';
import { useTranslation } from '../../../language';
import { formatDateTimeMinutes, useScheduledTaskStore } from '../../../stores';
import { Badge, Button, DeleteDialog, IconButton, Notice } from '../../../widgets';

/** A schedule: what it does now, when it goes on, and why the last run failed. */
export function ScheduleCard({ task, onEdit }: { task: ScheduledTask; onEdit: () => void }) {
  const { t, language } = useTranslation();
  // The actions are taken once per render without subscribing; the two selectors below subscribe
  // to this task's own entries.
  const { runNow, cancelRun, deleteTask } = useScheduledTaskStore.getState();
  const active = useScheduledTaskStore((state) => state.activeRunsByTaskId[task.id]);
  const runs = useScheduledTaskStore((state) => state.runsByTaskId[task.id]);
  const [refused, setRefused] = useState<string>();
  const [isDeleting, setDeleting] = useState(false);

  /** Says here what was refused. */
  async function press(verb: () => Promise<boolean>) {
    // Both the card's text and the store's error are cleared first, or an error left by an earlier
    // action could be read as the answer to this one.
    setRefused(undefined);
    useScheduledTaskStore.setState({ error: null });
    // The actions answer with a boolean, so the reason is read from the store after the wait. If
    // there is none, the card shows nothing.
    const error = (await verb()) ? null : useScheduledTaskStore.getState().error;
    if (error) setRefused(explainFeedError(error, t));
  }

  // One that was cancelled says nothing about the next.
  const last = runs?.find(({ status }) => status === 'completed' || status === 'failed');
  // An active run hides the old failure. With runs of cancelled, failed, completed in that order,
  // the search above skips the first and stops at the failed one, so the list has to be newest
  // first.
  const failure =
    !active && last?.status === 'failed'
      ? t('scheduledTasks.lastFailed', {
          time: formatDateTimeMinutes(last.finishedAt ?? last.startedAt),
          reason: explainFeedError(last.error ?? '', t),
        })
      : undefined;
  // A fresh refusal goes before the failure of the last run, and stays until the next press clears
  // it. Any text here also turns the run icon into a button with words.
  const problem = refused ?? failure;
  // Built once and placed either above the notice or in the footer. Without a next run the
  // paragraph is still there, but empty.
  const next = (
    <p className="tl-figures">
      {task.nextRunAt !== null && `${t('scheduledTasks.nextRun')}: ${formatDateTimeMinutes(task.nextRunAt)}`}
    </p>
  );
  const runNowLabel = t('scheduledTasks.runNow');

  return (
    <li className="schedule-card tl-card">
      <header>
        <h3 className="tl-one-line">{task.name}</h3>
        <Badge tone={active ? 'accent' : 'plain'}>
          {t(
            active
              ? `scheduledTasks.status.${active.status}`
              : `scheduledTasks.${task.enabled ? 'statusEnabled' : 'disabled'}`,
          )}
        </Badge>
      </header>
      <p className="tl-one-line" title={task.cron}>
        {describeCron(task.cron, language)}
      </p>
      {problem && next}
      {problem && <Notice tone="danger">{problem}</Notice>}
      <footer>
        {!problem && next}
        {active ? (
          <IconButton label={t('scheduledTasks.cancelRun')} onClick={() => press(() => cancelRun(active.id))}>
            <Square size={16} />
          </IconButton>
        ) : problem ? (
          <Button onClick={() => press(() => runNow(task.id))}>{runNowLabel}</Button>
        ) : (
          <IconButton label={runNowLabel} onClick={() => press(() => runNow(task.id))}>
            <Play size={16} />
          </IconButton>
        )}
        <IconButton label={t('scheduledTasks.editTask')} disabled={!!active} onClick={onEdit}>
          <Pencil size={16} />
        </IconButton>
        <IconButton
          label={t('common.delete')}
          aria-label={`${t('common.delete')} ${task.name}`}
          disabled={!!active}
          onClick={() => setDeleting(true)}
        >
          <Trash2 size={16} />
        </IconButton>
      </footer>
      {isDeleting && (
        <DeleteDialog
          title={task.name}
          onClose={() => setDeleting(false)}
          onDelete={() => void press(() => deleteTask(task.id))}
        >
          {t('scheduledTasks.deleteConfirmMessage')}
          {task.reportCount > 0 && ` ${t('scheduledTasks.deleteReportsToo', { count: task.reportCount })}`}
        </DeleteDialog>
      )}
    </li>
  );
}
