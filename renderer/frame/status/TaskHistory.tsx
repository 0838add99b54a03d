/*
 * Shows the recent tasks as rows, with actions that depend on the state of each task. Cancelling
 * and resuming go from the row straight to the task store. Deleting takes two steps: the row hands
 * its id to the panel, and the panel's dialog calls removeTask once confirmed. A failure of any of
 * the three ends in reportFailure as a toast. The panel is closed by clearing its flag in the
 * project store, which makes StatusBar leave it out.
 */
import { Ban, RotateCw, Trash2, X } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { useNavigate } from 'react-router';
import { messageOf } from '../../../common/errors';
import { findEpisode } from '../../../common/series';
import { isActiveTask, type MediaTaskItem, noteOfTask } from '../../../common/tasks';
import { t, useTranslation } from '../../language';
import { useMediaTaskStore, useProjectStore } from '../../stores';
import { DeleteDialog, IconButton, Tooltip, useEscape, useToastStore } from '../../widgets';
import { RoomButton } from '../RoomButton';
import { StatusDot } from '../StatusDot';
import { removeTask } from './removeTask';
import { TaskTimeLabel } from './TaskTimeLabel';
import { taskName } from './taskName';
import './TaskHistory.css';

/**
 * Runs in promise handlers, outside any drawing, where a hook may not be called; hence the t of
 * the module and getState.
 */
function reportFailure(error: unknown): void {
  useToastStore.getState().addToast({ message: messageOf(error, t('common.error')) });
}

const close = () => useProjectStore.getState().setMediaTaskHistoryVisible(false);

/** The latest tasks of all projects, in a panel above the status bar. */
export function TaskHistory({ tasks }: { tasks: readonly MediaTaskItem[] }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // The id of the task awaiting confirmation, null while no dialog is open. One dialog thus serves
  // all rows.
  const [deletedId, setDeletedId] = useState<string | null>(null);

  useEscape(close);

  return (
    <section className="task-history" aria-label={t('statusBar.taskHistory')}>
      <header className="task-history__head">
        <h2>{t('statusBar.taskHistory')}</h2>
        <RoomButton
          label={t('statusBar.viewAllTasks')}
          showsLabel
          className="tl-button tl-button--quiet"
          onClick={() => {
            // The tab is chosen in the store before the page changes, while the wish for all
            // projects travels in the state of the route.
            useProjectStore.getState().setMemoryActiveTab('mediaTasks');
            navigate('/memory', { state: { showsAllProjects: true } });
            close();
          }}
        >
          {t('statusBar.viewAllTasks')}
        </RoomButton>
        <IconButton label={t('statusBar.close')} onClick={close}>
          <X size={16} />
        </IconButton>
      </header>
      {tasks.length === 0 ? (
        <p className="task-history__empty">{t('statusBar.noHistory')}</p>
      ) : (
        <ul className="task-history__list">
          {tasks.map((task) => (
            <TaskRow key={task.id} task={task} onDelete={() => setDeletedId(task.id)} />
          ))}
        </ul>
      )}
      {deletedId && (
        <DeleteDialog
          title={t('statusBar.deleteTask')}
          onClose={() => setDeletedId(null)}
          onDelete={() => void removeTask(deletedId).catch(reportFailure)}
        >
          {t('statusBar.deleteConfirm')}
        </DeleteDialog>
      )}
    </section>
  );
}

/** One that runs and has an error waits for the user, or for its service. */
export function lookOfTask(task: MediaTaskItem): ComponentProps<typeof StatusDot>['look'] {
  // A generating task looks "running", but "queued" as soon as it carries an error. The error of
  // an ended task changes nothing here: its status alone decides.
  return isActiveTask(task) && task.error ? 'queued' : DOTS[task.status];
}

/**
 * Stands below the function that uses it, which works because lookOfTask is called only after the
 * module has loaded.
 */
const DOTS = { queued: 'queued', generating: 'running', completed: 'done', failed: 'failed' } as const;

function TaskRow({ task, onDelete }: { task: MediaTaskItem; onDelete: () => void }) {
  const { t } = useTranslation();
  // Taken without subscribing: a row needs the actions alone, and its task comes in as a prop.
  const { cancelTask, resumePoll } = useMediaTaskStore.getState();
  // Decides between the two buttons: an active task can be cancelled but not deleted, an ended one
  // the reverse. Resuming depends on canResumePoll alone and may stand beside either.
  const isActive = isActiveTask(task);
  const place = useTaskPlace(task);
  // Not necessarily an error: the note is marked calm unless the task looks failed.
  const note = noteOfTask(task, t);
  return (
    <li className="task-row">
      <StatusDot look={lookOfTask(task)} />
      <div className="task-row__text">
        <Tooltip text={taskName(task)}>
          <span className="task-row__label tl-one-line">{taskName(task)}</span>
        </Tooltip>
        {note && (
          <Tooltip text={note}>
            <span className="task-row__error" data-calm={lookOfTask(task) !== 'failed' || undefined}>
              {note}
            </span>
          </Tooltip>
        )}
        <span className="task-row__foot tl-one-line">
          <TaskTimeLabel task={task} />
          {place && ` · ${place}`}
        </span>
      </div>
      {isActive && (
        <IconButton label={t('statusBar.cancel')} onClick={() => cancelTask(task.id).catch(reportFailure)}>
          <Ban size={16} />
        </IconButton>
      )}
      {task.canResumePoll && (
        <IconButton
          label={t('statusBar.continuePoll')}
          onClick={() => resumePoll(task.id).catch(reportFailure)}
        >
          <RotateCw size={16} />
        </IconButton>
      )}
      {!isActive && (
        <IconButton label={t('statusBar.deleteTask')} onClick={onDelete}>
          <Trash2 size={16} />
        </IconButton>
      )}
    </li>
  );
}

/** The project and episode a task works for: the films of all of them have the same label. */
export function useTaskPlace({ projectId, request }: MediaTaskItem): string | undefined {
  // Returns the record held in the store, not a copy, so the row is redrawn only when that record
  // is replaced.
  const project = useProjectStore(({ projectList }) => projectList.find(({ id }) => id === projectId));
  // The cast only satisfies the compiler; nothing checks at run time that the request holds a
  // string here.
  const episode = project && findEpisode(project, request?.episodeId as string | undefined);
  // Episode 2 titled "EP02" of "Harbour" gives "2 EP02 · Harbour". Without an episode the topic
  // stands alone, and for an unknown project the result is undefined, so the row drops the
  // separator too.
  return episode ? `${episode.episodeNumber} ${episode.title} · ${project.topic}` : project?.topic;
}
