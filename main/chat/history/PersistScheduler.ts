import { randomUUID } from 'node:crypto';
import { withKeyedLock } from '../../../platform/files';

/** Saving one message over and over takes no more than one part in so many of the time. */
const SHARE_OF_TIME = 20;

/**
 * Writes what changes quickly only once it has been quiet for a moment. Flushes of one key never overlap,
 * and a failed one does not keep the next from running.
 */
export class PersistScheduler {
  private readonly timers = new Map<string, NodeJS.Timeout>();
  /** Keys whose flush is due without waiting for quiet. */
  private readonly urgent = new Set<string>();
  /** When `soon` may write a key again. */
  private readonly freeFrom = new Map<string, number>();
  private readonly lock = randomUUID();

  constructor(
    private readonly write: (key: string) => Promise<void> | void,
    private readonly quietMs = 400,
  ) {}

  schedule(key: string): void {
    if (!this.urgent.has(key)) this.startTimer(key, this.quietMs);
  }

  /**
   * Writes without waiting for quiet. A long message takes its time, and a run has hundreds of steps to save: those
   * that come close together are saved by one write.
   */
  soon(key: string): void {
    if (this.urgent.has(key)) return;
    this.urgent.add(key);
    this.startTimer(key, Math.max(0, (this.freeFrom.get(key) ?? 0) - performance.now()));
  }

  /** Writes at once, in place of a flush that is due. Fails as the write fails. */
  flush(key: string): Promise<void> {
    this.cancel(key);
    return withKeyedLock(`${this.lock}:${key}`, async () => {
      const start = performance.now();
      await this.write(key);
      const end = performance.now();
      this.freeFrom.set(key, end + (end - start) * SHARE_OF_TIME);
    });
  }

  /** Forgets a flush that is due, and the key. */
  dispose(key: string): void {
    this.cancel(key);
    this.freeFrom.delete(key);
  }

  private startTimer(key: string, ms: number): void {
    clearTimeout(this.timers.get(key));
    const flush = () =>
      this.flush(key).catch((error) => console.error('[chat] Failed to save a streaming message:', error));
    this.timers.set(key, setTimeout(flush, ms));
  }

  private cancel(key: string): void {
    clearTimeout(this.timers.get(key));
    this.timers.delete(key);
    this.urgent.delete(key);
  }
}
