/**
 * Measures how long a run has waited for a model, a tool or a sub-agent without a sign of life.
 * Stands still during `pause`: the user may take hours over a question that a hook asks.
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
    this.#timer = setTimeout(() => {
      const left = this.#lastSign + this.#limitMs - performance.now();
      if (left > 0) this.#wait(left);
      else this.#onIdle(this.#limitMs);
    }, ms);
  }
}
