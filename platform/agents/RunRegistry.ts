import { setTimeout as pause } from 'node:timers/promises';
import type { SpanRecorder } from './spans/spans';
import type { Question, RunState } from './state';
import type { DelegationHooks } from './types/runs';

const LONGEST_UNWINDING_MS = 1_000;

/** A run at work. */
export interface WorkingRun {
  threadId: string | undefined;
  signal: AbortSignal;
  /** Resolves when the run has written its last, also after an abort. */
  done: Promise<void>;
}

/** A run that waits for the user. */
export interface Parking {
  runId: string;
  agentId: string;
  state: RunState;
  question: Question;
  /** The text entries of its request context. */
  requestContext: Record<string, string>;
  /** The live side of the stream that asked; a run that an earlier process stored has none. */
  asker?: {
    delegation: DelegationHooks | undefined;
    /** Stops listening to the stream's signals. */
    release(): void;
  };
}

/**
 * What is going on in one runtime: the runs at work, those that wait for an answer, and the live workflow runs. The
 * runtime makes it; agents are made before their runtime and find it through the memory that they share with it.
 */
export class RunRegistry {
  /** Aborted by `end`. From then on waiting runs stay stored, whatever happens to their signals. */
  readonly closing = new AbortController();
  readonly working = new Set<WorkingRun>();
  readonly parked = new Map<string, Parking>();
  /** Runs whose answer is being taken up. */
  readonly answering = new Set<string>();
  readonly workflows = new Map<string, { halt(): void }>();
  readonly spans: SpanRecorder | undefined;

  constructor(spans?: SpanRecorder) {
    this.spans = spans;
  }

  /** Stops all that runs, and lets the aborted runs remember their unfinished steps. */
  async end(): Promise<void> {
    // Workflows first: a step must not take the end of its agent for a failure.
    for (const run of [...this.workflows.values()]) run.halt();
    this.closing.abort(new Error('The program is closing.'));
    const ended = Promise.all([...this.working].map(({ done }) => done));
    await Promise.race([ended, pause(LONGEST_UNWINDING_MS, undefined, { ref: false })]);
  }
}
