const STEP_MS = 5000;
/** A step that took so much longer was a computer asleep, or too busy to hear anybody. */
const LATE_MS = 1000;

/**
 * Measures how long a run has waited for a model, a tool or a sub-agent without a sign of life.
 * Stands still during `pause`: the user may take hours over a question that a hook asks. Time asleep does not count.
 */
export class IdleClock {
  readonly #limitMs: number;
  readonly #onIdle: (limitMs: number) => void;
  #lastSign = performance.now();
  #pauses = 0;
  #timer: NodeJS.Timeout | undefined;

  constructor(limitMs: number, onIdle: (limitMs: number) => void) {
    this.#limitMs = limitMs;
    this.#onIdle = onIdle;
    this.#wait(limitMs);
  }

  /** A sign of life. Cheap enough for every received piece. */
  touch(): void {
    this.#lastSign = performance.now();
  }

  async pause<Result>(work: () => Promise<Result>): Promise<Result> {
    this.#pauses += 1;
    clearTimeout(this.#timer);
    try {
      return await work();
    } finally {
      this.#pauses -= 1;
      if (this.#pauses === 0) {
        this.touch();
        this.#wait(this.#limitMs);
      }
    }
  }

  stop(): void {
    this.#pauses = Number.POSITIVE_INFINITY;
    clearTimeout(this.#timer);
  }

  #wait(ms: number): void {
    const step = Math.min(ms, STEP_MS);
    const start = performance.now();
    this.#timer = setTimeout(() => {
      const now = performance.now();
      // What came meanwhile still lies there unread: the whole step is waited again.
      if (now - start > step + LATE_MS) this.#lastSign = Math.min(now, this.#lastSign + now - start);
      const left = this.#lastSign + this.#limitMs - now;
      if (left > 0) this.#wait(left);
      else this.#onIdle(this.#limitMs);
    }, step);
  }
}
