import { afterAwake } from '../../network';

/**
 * Measures how long a run has waited for a model, a tool or a sub-agent without a sign of life.
 * Stands still during `pause`: the user may take hours over a question that a hook asks. Time asleep does not count.
 */
export class IdleClock {
  readonly #limitMs: number;
  readonly #onIdle: (limitMs: number) => void;
  #pauses = 0;
  #endWait = () => {};

  constructor(limitMs: number, onIdle: (limitMs: number) => void) {
    this.#limitMs = limitMs;
    this.#onIdle = onIdle;
    this.touch();
  }

  /** A sign of life. Cheap enough for every received piece. */
  touch(): void {
    if (this.#pauses > 0) return;
    this.#endWait();
    this.#endWait = afterAwake(this.#limitMs, () => this.#onIdle(this.#limitMs));
  }

  async pause<Result>(work: () => Promise<Result>): Promise<Result> {
    this.#pauses += 1;
    this.#endWait();
    try {
      return await work();
    } finally {
      this.#pauses -= 1;
      this.touch();
    }
  }

  stop(): void {
    this.#pauses = Number.POSITIVE_INFINITY;
    this.#endWait();
  }
}
