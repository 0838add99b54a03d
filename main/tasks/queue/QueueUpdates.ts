import type { BackgroundTask } from '../../../common/tasks';

/** Subscribers read the whole queue, so a burst of changes is told to them as one. */
const PAUSE_BETWEEN_UPDATES_MS = 50;

export interface TaskQueueUpdate {
  /** Every task, oldest first. */
  tasks: BackgroundTask[];
}

/** Tells subscribers that the queue has changed: right after a change, and once for those that follow each other closely. */
export class QueueUpdates {
  private readonly subscribers = new Set<(update: TaskQueueUpdate) => void>();
  private isDue = false;
  private pause: NodeJS.Timeout | undefined;
  private quietUntil = 0;

  constructor(private readonly listTasks: () => BackgroundTask[]) {}

  subscribe(listener: (update: TaskQueueUpdate) => void): () => void {
    const own = (update: TaskQueueUpdate) => {
      // One that fails must not keep the others from hearing.
      try {
        listener(update);
      } catch (error) {
        console.error('[task-queue] A subscriber failed:', error);
      }
    };
    this.subscribers.add(own);
    return () => void this.subscribers.delete(own);
  }

  changed(): void {
    if (this.isDue || this.subscribers.size === 0) return;
    this.isDue = true;
    const pause = this.quietUntil - performance.now();
    if (pause > 0) this.pause = setTimeout(() => this.announce(), pause);
    // Whoever waits for the change finds it told.
    else queueMicrotask(() => this.announce());
  }

  /** Forgets an update that is due. */
  stop(): void {
    clearTimeout(this.pause);
    this.isDue = false;
  }

  private announce(): void {
    if (!this.isDue) return;
    this.isDue = false;
    const start = performance.now();
    try {
      const tasks = this.listTasks();
      for (const listener of [...this.subscribers]) listener({ tasks });
    } catch (error) {
      console.error('[task-queue] notify failed:', error);
    }
    // A long queue is told less often: telling it takes a tenth of the time at most.
    const end = performance.now();
    this.quietUntil = end + Math.max(PAUSE_BETWEEN_UPDATES_MS, 10 * (end - start));
  }
}
