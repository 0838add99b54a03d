import type { EventPayload } from '../../../bridge';
import type { BackgroundTask } from '../../../common/tasks';
import { sendToAllWindows } from '../../shell';
import { taskQueueService } from '../queue';

/**
 * Keeps the windows' list of one kind of task current: after a change of the queue they get all of them, oldest
 * first. `toItem` answers nothing for tasks of other kinds. While there are none nothing is sent, but for the
 * once in which the last one went. Answers the way to stop.
 */
export function followQueue<C extends string, Item>(
  channel: EventPayload<C> extends { tasks: Item[] } ? C : never,
  toItem: (task: BackgroundTask) => Item | undefined,
): () => void {
  const select = (tasks: BackgroundTask[]) => tasks.flatMap((task) => toItem(task) ?? []);
  let isShown = select(taskQueueService.getQueue()).length > 0;
  return taskQueueService.subscribe((update) => {
    const tasks = select(update.tasks);
    if (tasks.length > 0 || isShown) sendToAllWindows(channel, { tasks } as EventPayload<C>);
    isShown = tasks.length > 0;
  });
}
