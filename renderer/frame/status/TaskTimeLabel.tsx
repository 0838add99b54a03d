/*
 * Formats the duration and the starting time of one task from its timestamps, without a timer of
 * its own.
 */
import { isActiveTask, type MediaTaskItem } from '../../../common/tasks';
import { useTranslation } from '../../language';
import { formatClockTime, formatElapsed } from '../../stores';
import { joinClassNames } from '../../widgets';

/** "1m05s · 14:05": how long the task has taken, and when it began. */
export function TaskTimeLabel({ task }: { task: MediaTaskItem }) {
  const { language } = useTranslation();
  const isActive = isActiveTask(task);
  // A running task is measured to the moment of drawing. An ended one without updatedAt falls back
  // to createdAt and shows a duration of zero.
  const end = isActive ? Date.now() : task.updatedAt || task.createdAt;
  return (
    <time className={joinClassNames('task-time', isActive && 'task-time--running')}>
      {formatElapsed(end - task.createdAt, language)} · {formatClockTime(task.createdAt)}
    </time>
  );
}
