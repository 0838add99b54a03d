import { setTimeout as pause } from 'node:timers/promises';

/** How long a hook waits for a first reader before it takes the stream for unread. */
const READER_GRACE_MS = 250;

/**
 * What a run says, kept until the reader asks for it: the run never waits for a slow reader, except through `settled`.
 * `end` closes the stream after the last event, `fail` makes it raise there.
 */
export class EventQueue<Event> {
  readonly stream: ReadableStream<Event>;
  #waiting: (Event | undefined)[] = [];
  #next = 0;
  #ending: { error?: unknown } | undefined;
  #controller!: ReadableStreamDefaultController<Event>;
  /** Set while the reader waits for an event: it has then handled all earlier ones. */
  #pull: (() => void) | undefined;
  #settledWaiters: (() => void)[] = [];
  #unread = false;
  #closed = false;

  constructor(onCancel: () => void = () => {}) {
    this.stream = new ReadableStream<Event>(
      {
        start: (controller) => {
          this.#controller = controller;
        },
        pull: () => {
          const asked = new Promise<void>((answered) => {
            this.#pull = answered;
          });
          this.#unread = false;
          this.#deliver();
          if (this.#pull) this.#settle();
          return asked;
        },
        cancel: () => {
          const ended = this.#ending !== undefined;
          this.#ending = {};
          this.#closed = true;
          this.#waiting = [];
          this.#settle();
          if (!ended) onCancel();
        },
      },
      // Nothing is taken ahead of a read, so that a pull always means "the reader wants more".
      { highWaterMark: 0 },
    );
  }

  get ended(): boolean {
    return this.#ending !== undefined;
  }

  push(event: Event): void {
    if (this.#ending) return;
    this.#waiting.push(event);
    this.#deliver();
  }

  end(): void {
    this.#close({});
  }

  fail(error: unknown): void {
    this.#close({ error });
  }

  /** Resolves when the reader has handled all events so far and asks for the next, or when nobody reads. */
  async settled(): Promise<void> {
    if (this.#pull || this.#unread || this.#ending) return;
    let asked = false;
    const asking = new Promise<void>((done) => this.#settledWaiters.push(done)).then(() => {
      asked = true;
    });
    while (!asked) {
      await Promise.race([asking, pause(READER_GRACE_MS, undefined, { ref: false })]);
      if (asked || this.stream.locked) continue;
      this.#unread = true;
      return;
    }
  }

  #close(ending: { error?: unknown }): void {
    if (this.#ending) return;
    this.#ending = ending;
    this.#deliver();
    if (this.#waiting.length === 0) this.#closeStream();
    this.#settle();
  }

  #deliver(): void {
    const answered = this.#pull;
    if (!answered || this.#waiting.length === 0) return;
    this.#pull = undefined;
    this.#controller.enqueue(this.#waiting[this.#next] as Event);
    // A reader that always lags behind must not keep what it has read.
    this.#waiting[this.#next] = undefined;
    this.#next += 1;
    if (this.#next === this.#waiting.length) {
      this.#waiting = [];
      this.#next = 0;
      if (this.#ending) this.#closeStream();
    }
    answered();
  }

  #closeStream(): void {
    if (this.#closed) return;
    this.#closed = true;
    if (this.#ending && 'error' in this.#ending) this.#controller.error(this.#ending.error);
    else this.#controller.close();
    this.#pull?.();
  }

  #settle(): void {
    for (const done of this.#settledWaiters.splice(0)) done();
  }
}
