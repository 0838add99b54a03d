import type { Requester } from '../../platform/desktop';

/**
 * Work on films that only a window waits for. Hours of film take minutes: it ends with the window, or when the window
 * no longer wants it.
 */
export class WindowRuns {
  private readonly runs = new Map<string, AbortController>();

  async run<Result>(
    requester: Requester,
    file: string,
    work: (signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    const key = keyOf(requester, file);
    const run = new AbortController();
    this.runs.set(key, run);
    const forget = requester.onDestroyed(() => run.abort(new Error('The window was closed')));
    try {
      return await work(run.signal);
    } finally {
      forget();
      if (this.runs.get(key) === run) this.runs.delete(key);
    }
  }

  /** What waits for the work then fails with this reason. */
  cancel(requester: Requester, file: string, reason: string): void {
    this.runs.get(keyOf(requester, file))?.abort(new Error(reason));
  }
}

const keyOf = (requester: Requester, file: string) => `${requester.id} ${file}`;
