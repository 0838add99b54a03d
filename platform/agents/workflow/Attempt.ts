import { setMaxListeners } from 'node:events';
import { setTimeout as pause } from 'node:timers/promises';
import type { StreamEvent } from '../types/runs';
import { unlessAborted } from '../unlessAborted';
import { workflowSignal } from '../workflowSignal';
import type { StepWriter } from './step';

/** How long an interrupted step may take to unwind before its run goes on without waiting for it. */
const UNWIND_MS = 5_000;

const UNANSWERED = new Set(['tool-call-approval', 'tool-call-suspended']);

/** The step's run was suspended or cancelled. */
export class WorkflowInterrupted extends Error {
  constructor() {
    super('The workflow run was interrupted.');
    this.name = 'WorkflowInterrupted';
  }
}

/**
 * One stretch of work between start or resume and the next interruption. After that nothing a step still does counts:
 * a step that goes on all the same must not record itself as done.
 */
export class Attempt {
  readonly writer: StepWriter;
  /** The status that the interruption gave the run. */
  interrupted: string | undefined;
  readonly #controller = new AbortController();
  #step: Promise<unknown> = Promise.resolve();

  constructor(write: (chunk: object) => void) {
    setMaxListeners(0, this.signal);
    this.writer = {
      write: async (chunk) => {
        this.check();
        write(chunk);
      },
      pipe: (events) => this.#pipe(events, write),
    };
  }

  get signal(): AbortSignal {
    return this.#controller.signal;
  }

  check(): void {
    this.signal.throwIfAborted();
  }

  async run<Result>(step: () => Promise<Result>): Promise<Result> {
    this.check();
    const work = workflowSignal.run(this.signal, async () => step());
    this.#step = work;
    return unlessAborted(this.signal, work);
  }

  /** Resolves when the step has unwound, so that a repetition does not meet it. */
  async interrupt(status: string): Promise<void> {
    this.interrupted = status;
    this.#controller.abort(new WorkflowInterrupted());
    const unwound = this.#step.then(
      () => {},
      () => {},
    );
    await Promise.race([unwound, pause(UNWIND_MS, undefined, { ref: false })]);
  }

  async #pipe(events: ReadableStream<StreamEvent>, write: (chunk: object) => void): Promise<void> {
    const reader = events.getReader();
    let failure: string | undefined;
    try {
      for (;;) {
        const { done, value: event } = await unlessAborted(this.signal, reader.read());
        if (done) break;
        write(event);
        if (event.type === 'error') failure = failureOf(event);
        else if (event.type === 'abort') failure = 'The agent was interrupted.';
        else if (UNANSWERED.has(event.type))
          failure = 'The agent asked the user, whom a workflow cannot ask.';
      }
    } finally {
      reader.releaseLock();
    }
    this.check();
    if (failure) throw new Error(failure);
  }
}

function failureOf(event: StreamEvent): string {
  const { error } = event.payload as { error?: { message?: string } };
  return error?.message ?? 'The agent failed.';
}
