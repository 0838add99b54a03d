/*
 * Draws one media task as a table row, with a second row of details under it while it is open.
 * Which row is open is the parent's business; it comes in as isOpen and changes through onToggle.
 * The buttons in the last cell call the media task store, and when a cancel, resume or delete is
 * rejected, its message goes up through onProblem and takes the place of the task's own note under
 * the name. A report that cannot be fetched is told in a toast instead.
 */
import { Ban, FileText, RotateCw, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { VudeziReport } from '../../../common/breakdown';
import { messageOf } from '../../../common/errors';
import { isActiveTask, type MediaTaskItem, noteOfTask } from '../../../common/tasks';
import { lookOfTask, removeTask, StatusDot, taskName, useTaskPlace } from '../../frame';
import { useTranslation } from '../../language';
import { formatElapsed, useCanvasStore, useMediaTaskStore, useProjectStore } from '../../stores';
import { DeleteDialog, IconButton, Spinner, useToastStore } from '../../widgets';
import { TaskDetails } from './TaskDetails';
import { TaskThumbnail } from './TaskThumbnail';
import { formatMonthDayTime, mediaTaskNodeLabel } from './taskTexts';
import { VudeziReportDialog } from './VudeziReportDialog';

interface MediaTaskRowProps {
  task: MediaTaskItem;
  isOpen: boolean;
  onToggle: () => void;
}

/** A task in one line, which says at once why it failed. A press shows all about it. */
export function MediaTaskRow({ task, isOpen, onToggle }: MediaTaskRowProps) {
  const { t, language } = useTranslation();
  const place = useTaskPlace(task) ?? task.projectId;
  const activeProjectId = useProjectStore((state) => state.activeProject?.id);
  // The selector returns the finished label and not the nodes, so a store that compares selected
  // values sees no change while the label stays the same.
  const nodeLabel = useCanvasStore(({ nodes }) => mediaTaskNodeLabel(task, nodes, activeProjectId));
  const [problem, setProblem] = useState('');
  const name = taskName(task);
  // A missing or zero updatedAt falls back to createdAt, which makes the duration 0 instead of a
  // negative number. Created at 1000 and updated at 61000 gives 60000 for formatElapsed. Active
  // tasks show a dash, so there this value is not used.
  const end = task.updatedAt || task.createdAt;
  // A problem with a button goes before the note of the task. It alone is announced as an alert,
  // while the note of a task that does not look failed is marked calm.
  const error = problem || noteOfTask(task, t);
  // The nine cells follow the order of COLUMNS in MediaTasksView, and the details row spans the
  // same nine, so a new column has to change all three places. The button around the name has no
  // handler of its own: its click bubbles to the row, which lets the keyboard open the row too.
  return (
    <>
      <tr className="media-task" data-open={isOpen || undefined} onClick={onToggle}>
        <td>
          <span className="media-task__status">
            <StatusDot look={lookOfTask(task)} />
            {t(`mediaTasks.status.${task.status}`)}
          </span>
        </td>
        <td>
          <span className="media-task__label">
            <TaskThumbnail task={task} />
            <span>
              <button type="button" className="tl-one-line" aria-expanded={isOpen} title={name}>
                {name}
              </button>
              {error && (
                <span
                  className="media-task__error"
                  title={error}
                  role={problem ? 'alert' : undefined}
                  data-calm={(!problem && lookOfTask(task) !== 'failed') || undefined}
                >
                  {error}
                </span>
              )}
            </span>
          </span>
        </td>
        <Cell title={task.projectId}>{place || '—'}</Cell>
        <Cell title={task.nodeId}>{nodeLabel}</Cell>
        <Cell>{t(`mediaTasks.type.${task.queueType}`)}</Cell>
        <Cell>{t(`mediaTasks.source.${task.source}`)}</Cell>
        <Cell>{formatMonthDayTime(task.createdAt)}</Cell>
        <Cell>{isActiveTask(task) ? '—' : formatElapsed(end - task.createdAt, language)}</Cell>
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: only keeps the presses of its buttons from the row */}
        <td onClick={(event) => event.stopPropagation()}>
          <TaskActions task={task} onProblem={setProblem} />
        </td>
      </tr>
      {isOpen && (
        <tr className="media-task__more">
          <td colSpan={9}>
            <TaskDetails task={task} />
          </td>
        </tr>
      )}
    </>
  );
}

/**
 * An explicit title wins, which is how the project and node cells show the full id on hover.
 * Without one, text serves as its own title, so that a value cut to one line can still be read.
 */
function Cell({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <td>
      <span className="tl-one-line" title={title ?? (typeof children === 'string' ? children : undefined)}>
        {children}
      </span>
    </td>
  );
}

/**
 * Cancel and delete exclude each other, since one needs an active task and the other an inactive
 * one. The dialogs are children of the actions cell in the React tree, so clicks in them also stop
 * at that cell and do not toggle the row.
 */
function TaskActions({ task, onProblem }: { task: MediaTaskItem; onProblem: (reason: string) => void }) {
  const { t } = useTranslation();
  const { cancelTask, resumePoll, fetchVudeziReport } = useMediaTaskStore.getState();
  const [isDeleting, setDeleting] = useState(false);
  const [report, setReport] = useState<VudeziReport>();
  const [isLoadingReport, setLoadingReport] = useState(false);
  const isActive = isActiveTask(task);

  // Takes work that has already begun, clears the problem of the last attempt and waits. A
  // rejection ends here as a message, so the callers can drop the returned promise.
  async function attempt(work: Promise<void>): Promise<void> {
    onProblem('');
    await work.catch((reason) => onProblem(messageOf(reason, t('common.error'))));
  }

  async function openReport(): Promise<void> {
    setLoadingReport(true);
    try {
      setReport(await fetchVudeziReport(task.id));
    } catch (reason) {
      const message = messageOf(reason, t('mediaTasks.vudeziReport.loadFailed'));
      useToastStore.getState().addToast({ message });
    }
    // Reached after success and failure alike, because the catch above does not throw again.
    // Without it the button would stay disabled with its spinner.
    setLoadingReport(false);
  }

  return (
    <span className="media-task__actions">
      {isActive && (
        <IconButton label={t('statusBar.cancel')} onClick={() => void attempt(cancelTask(task.id))}>
          <Ban size={16} />
        </IconButton>
      )}
      {task.canResumePoll && (
        <IconButton label={t('statusBar.continuePoll')} onClick={() => void attempt(resumePoll(task.id))}>
          <RotateCw size={16} />
        </IconButton>
      )}
      {task.queueType === 'video-vudezi' && task.status === 'completed' && (
        <IconButton
          label={t(isLoadingReport ? 'common.loading' : 'mediaTasks.actions.viewVudeziReport')}
          disabled={isLoadingReport}
          onClick={() => void openReport()}
        >
          {isLoadingReport ? <Spinner /> : <FileText size={16} />}
        </IconButton>
      )}
      {!isActive && (
        <IconButton label={t('statusBar.deleteTask')} onClick={() => setDeleting(true)}>
          <Trash2 size={16} />
        </IconButton>
      )}
      {isDeleting && (
        <DeleteDialog
          title={t('statusBar.deleteTask')}
          onClose={() => setDeleting(false)}
          onDelete={() => void attempt(removeTask(task.id))}
        >
          {t('statusBar.deleteConfirm')}
        </DeleteDialog>
      )}
      {report && (
        <VudeziReportDialog
          title={report.videoName?.trim() || task.label || t('mediaTasks.vudeziReport.title')}
          report={report}
          onClose={() => setReport(undefined)}
        />
      )}
    </span>
  );
}
