import { type BackgroundTask, isDeleted } from '../../../common/tasks';
import { taskQueueService } from '../queue';

const followers = new Map<unknown, () => void>();

/** What the lists are made of. Those that are made at the same moment share one reading of thousands of tasks. */
let allTasks: readonly BackgroundTask[] | undefined;
function readQueue(): readonly BackgroundTask[] {
  queueMicrotask(() => {
    allTasks = undefined;
  });
  allTasks ??= taskQueueService.getQueue().filter((task) => !isDeleted(task));
  return allTasks;
}

function readTask(id: string): BackgroundTask | undefined {
  const task = taskQueueService.getTaskById(id);
  return task && !isDeleted(task) ? task : undefined;
}

/**
 * Keeps the windows' list of one kind of task current: after a change of the queue `send` gets all of them, oldest
 * first. `toItem` answers nothing for tasks of other kinds. While there are none nothing is sent, but for the
 * once in which the last one went. Called again for the same `send`, it takes the place of the earlier call. Answers
 * the way to read the list.
 */
export function followQueue<Item>(
  send: (view: { tasks: Item[] }) => void,
  toItem: (task: BackgroundTask) => Item | undefined,
): () => Item[] {
  followers.get(send)?.();
  /** In memory, because finished tasks stay for good: only what has changed is read again. */
  let items: Map<string, Item> | undefined;
  // Frozen, so that what a window has already does not travel again.
  const itemOf = (task: BackgroundTask) => Object.freeze(toItem(task));
  const readAll = () =>
    new Map(
      readQueue().flatMap((task) => {
        const item = itemOf(task);
        return item === undefined ? [] : [[task.id, item] as const];
      }),
    );

  const put = (list: Map<string, Item>, id: string, task: BackgroundTask | undefined) => {
    const item = task && itemOf(task);
    if (item === undefined) list.delete(id);
    else list.set(id, item);
    return item !== undefined;
  };

  const stop = taskQueueService.subscribe(({ changedIds }) => {
    // The queue was just opened: windows ask for what it holds.
    if (!changedIds) {
      items = undefined;
      return;
    }
    let isChanged = !items;
    items ??= readAll();
    let isShown = items.size > 0;
    for (const id of changedIds) {
      const task = readTask(id);
      // Of a task that is gone nobody knows the kind, unless it was listed.
      if (!task) isShown ||= isChanged;
      const wasListed = items.has(id);
      const isListed = put(items, id, task);
      isChanged ||= isListed || wasListed;
    }
    if (isChanged && (items.size > 0 || isShown)) send({ tasks: [...items.values()] });
  });
  followers.set(send, stop);
  return () => {
    const { changedIds } = taskQueueService.untold;
    if (!changedIds) items = undefined;
    items ??= readAll();
    // Whoever has just ordered looks for the task at once.
    const current = new Map(items);
    for (const id of changedIds ?? []) put(current, id, readTask(id));
    return [...current.values()];
  };
}
