const LOAD_MS = 60_000;

interface Waiting {
  resolve(): void;
  reject(error: Error): void;
  timer: NodeJS.Timeout;
}

/** The load that a window waits for. */
export class PageLoad {
  private waiting: Waiting | undefined;

  get isAwaited(): boolean {
    return this.waiting !== undefined;
  }

  /** Resolves with `done`; rejects with `fail`, and when the page takes too long. */
  next(): Promise<void> {
    this.fail(new Error('Another page is loaded in its place'));
    const timer = setTimeout(() => this.fail(new Error('The page of the window did not load')), LOAD_MS);
    const loaded = new Promise<void>((resolve, reject) => {
      this.waiting = { resolve, reject, timer };
    });
    // Whoever started the load may have failed before waiting for it.
    loaded.catch(() => {});
    return loaded;
  }

  done(): void {
    this.end()?.resolve();
  }

  fail(error: Error): void {
    this.end()?.reject(error);
  }

  private end(): Waiting | undefined {
    const { waiting } = this;
    this.waiting = undefined;
    clearTimeout(waiting?.timer);
    return waiting;
  }
}
