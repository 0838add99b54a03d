import type { BackgroundTask } from '../../../common/tasks';
import { taskQueueService } from '../queue';

const followers = new Map<unknown, () => void>();

/**
 * Keeps the windows' list of one kind of task current: after a change of the queue `send` gets all of them, oldest
 * first. `toItem` answers nothing for tasks of other kinds. While there are none nothing is sent, but for the
 * once in which the last one went. Called again for the same `send`, it takes the place of the earlier call.
 */
export function followQueue<Item>(
  send: (view: { tasks: Item[] }) => void,
  toItem: (task: BackgroundTask) => Item | undefined,
): void {
  followers.get(send)?.();
  const select = (tasks: BackgroundTask[]) => tasks.flatMap((task) => toItem(task) ?? []);
  let isShown = select(taskQueueService.getQueue()).length > 0;
  const stop = taskQueueService.subscribe((update) => {
    const tasks = select(update.tasks);
    if (tasks.length > 0 || isShown) send({ tasks });
    isShown = tasks.length > 0;
  });
  followers.set(send, stop);
}
