import { randomUUID } from 'node:crypto';
import { withKeyedLock } from '../../../platform/files';

/**
 * Writes what changes quickly only once it has been quiet for a moment. Flushes of one key never overlap,
 * and a failed one does not keep the next from running.
 */
export class PersistScheduler {
  private readonly timers = new Map<string, NodeJS.Timeout>();
  private readonly lock = randomUUID();

  constructor(
    private readonly write: (key: string) => Promise<void> | void,
    private readonly quietMs = 400,
  ) {}

  schedule(key: string): void {
    this.dispose(key);
    const flush = () =>
      this.flush(key).catch((error) => console.error('[chat] Failed to save a streaming message:', error));
    this.timers.set(key, setTimeout(flush, this.quietMs));
  }

  /** Writes at once, in place of a flush that is due. Fails as the write fails. */
  flush(key: string): Promise<void> {
    this.dispose(key);
    return withKeyedLock(`${this.lock}:${key}`, () => this.write(key));
  }

  /** Forgets a flush that is due. */
  dispose(key: string): void {
    clearTimeout(this.timers.get(key));
    this.timers.delete(key);
  }
}
