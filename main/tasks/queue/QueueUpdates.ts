/** A burst of changes is told as one. */
const PAUSE_BETWEEN_UPDATES_MS = 50;

export interface TaskQueueUpdate {
  /** The tasks that are new, different or gone. Nothing when the queue was opened: any of them may be. */
  changedIds: ReadonlySet<string> | undefined;
}

/** Tells subscribers which tasks have changed: right after a change, and once for those that follow each other closely. */
export class QueueUpdates {
  private readonly subscribers = new Set<(update: TaskQueueUpdate) => void>();
  private changedIds = new Set<string>();
  private isAllNew = false;
  private isDue = false;
  private pause: NodeJS.Timeout | undefined;
  private quietUntil = 0;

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

  /** Without an id all tasks may be others now. */
  changed(id?: string): void {
    if (this.subscribers.size === 0) return;
    if (id === undefined) this.isAllNew = true;
    else this.changedIds.add(id);
    if (this.isDue) return;
    this.isDue = true;
    const pause = this.quietUntil - performance.now();
    if (pause > 0) this.pause = setTimeout(() => this.announce(), pause);
    // Whoever waits for the change finds it told.
    else queueMicrotask(() => this.announce());
  }

  /** What subscribers will hear next, for whoever cannot wait for it. */
  get next(): TaskQueueUpdate {
    return { changedIds: this.isAllNew ? undefined : this.changedIds };
  }

  /** Forgets an update that is due. */
  stop(): void {
    clearTimeout(this.pause);
    this.isDue = false;
    this.changedIds = new Set();
  }

  private announce(): void {
    if (!this.isDue) return;
    this.isDue = false;
    const update = this.next;
    this.changedIds = new Set();
    this.isAllNew = false;
    const start = performance.now();
    for (const listener of [...this.subscribers]) listener(update);
    // A long queue is told less often: telling it takes a tenth of the time at most.
    const end = performance.now();
    this.quietUntil = end + Math.max(PAUSE_BETWEEN_UPDATES_MS, 10 * (end - start));
  }
}
