/*
 * Sums up the queue in one button, a dot with a short text, from the tasks it is given; it keeps
 * no state, and the click goes back to the parent.
 */
import type { MediaTaskItem } from '../../../common/tasks';
import { useTranslation } from '../../language';
import { reasonOfWait } from '../../stores';
import { Tooltip } from '../../widgets';
import { StatusDot } from '../StatusDot';
import { taskName } from './taskName';

interface VideoTaskIndicatorProps {
  activeTasks: readonly MediaTaskItem[];
  recentTasks: readonly MediaTaskItem[];
  isHistoryShown: boolean;
  onToggleHistory: () => void;
}

/** What the task queue does, in a few words; a click shows its history. */
export function VideoTaskIndicator(props: VideoTaskIndicatorProps) {
  const { activeTasks, recentTasks, isHistoryShown, onToggleHistory } = props;
  const { t } = useTranslation();
  const [first, ...others] = activeTasks;
  const reason = reasonOfWait(activeTasks);
  // The text for an idle queue, replaced below: one active task is named, several are only
  // counted, as in "Video: 2 tasks".
  let text = t('statusBar.viewHistory');
  if (first && others.length === 0)
    text = t(reason ? 'statusBar.videoWaiting' : 'statusBar.videoRunning', { label: taskName(first) });
  else if (first) text = t('statusBar.videoCount', { text: `${activeTasks.length} ${t('statusBar.tasks')}` });
  // The order matters: a reason to wait outranks running, and a failure shows only when nothing is
  // active and the first recent task is the failed one.
  const look = reason
    ? 'queued'
    : first
      ? 'running'
      : recentTasks[0]?.status === 'failed'
        ? 'failed'
        : 'idle';

  return (
    <Tooltip text={reason ?? (first ? t('statusBar.viewHistory') : '')}>
      <button
        type="button"
        className="status-bar__item status-bar__tasks"
        aria-expanded={isHistoryShown}
        onClick={onToggleHistory}
      >
        <StatusDot look={look} />
        <span>{text}</span>
      </button>
    </Tooltip>
  );
}
