import { setMaxListeners } from 'node:events';
import { asError } from '../../errors';
import { RequestContext } from '../context';
import { EventQueue } from '../EventQueue';
import type { RunRegistry } from '../RunRegistry';
import type { Question, RunState } from '../state';
import type { AnswerEnd, RunOptions, RunStream, StreamEvent } from '../types/runs';
import { unlessAborted } from '../unlessAborted';
import { workflowSignal } from '../workflowSignal';
import { IdleClock } from './IdleClock';
import { runSteps } from './runSteps';
import type { RunScope } from './turn';

const DEFAULT_IDLE_MS = 30 * 60_000;

class StreamIdle extends Error {
  constructor(ms: number) {
    super(`Stream idle: no updates for ${ms} ms`);
  }
}

/** One stream of a run: its events, its clock and signal, and the ways it can end. */
export class AgentRun {
  readonly scope: RunScope;
  /** All that goes on in the runtime to which the run belongs. */
  readonly runs: RunRegistry;
  readonly #queue: EventQueue<StreamEvent>;
  readonly #controller = new AbortController();
  readonly #sources: AbortSignal[];
  readonly #ended: Promise<void>;
  #end!: () => void;
  /** Why `answer()` rejects. */
  #failure: Error | undefined;

  constructor(runId: string, runs: RunRegistry, options: RunOptions) {
    const { signal } = this.#controller;
    const abort = (reason: Error) => this.#controller.abort(reason);

    this.#queue = new EventQueue(() => abort(new Error('The reader has left.')));
    this.runs = runs;
    this.#sources = [...callersSignals(options), runs.closing.signal];
    setMaxListeners(0, signal, ...this.#sources);
    this.#ended = new Promise((done) => {
      this.#end = done;
    });
    this.scope = {
      runId,
      requestContext: options.requestContext ?? new RequestContext(),
      signal,
      idle: new IdleClock(options.maxIdleMs ?? DEFAULT_IDLE_MS, (ms) => abort(new StreamIdle(ms))),
      patienceMs: options.patienceMs,
      questions: options.questions ?? 'ask',
      recorder: runs.spans,
      wait: (work) => unlessAborted(signal, work),
      work: runSteps,
    };
    signal.addEventListener('abort', () => this.#aborted(signal.reason));
    for (const source of this.#sources) source.addEventListener('abort', this.#follow);
    if (this.#sources.some((source) => source.aborted)) this.#follow();
  }

  readonly emit = (type: string, payload: Record<string, unknown>): void => {
    this.#queue.push({ type, runId: this.scope.runId, payload });
  };

  readonly settled = (): Promise<void> => this.#queue.settled();

  stream(state: RunState): RunStream {
    return {
      runId: this.scope.runId,
      fullStream: this.#queue.stream,
      // Made when asked for: a rejection that nobody waits for would end the process.
      answer: async () => {
        await this.#ended;
        // A workflow step that was interrupted must not go on, not even with the text of a finished run.
        workflowSignal.getStore()?.throwIfAborted();
        if (this.#failure) throw this.#failure;
        return { text: state.lastText, end: state.end };
      },
    };
  }

  done(end: AnswerEnd): void {
    this.#close({ type: 'finish', payload: { end } });
  }

  ask({ type, ...payload }: Question): void {
    this.#close({ type, payload });
  }

  fail(error: unknown): void {
    this.#failure ??= asError(error);
    this.#close({ type: 'error', payload: { error: { message: this.#failure.message } } });
  }

  /** Gives up before anything was sent, because the run cannot start. */
  dispose(): void {
    this.#close();
  }

  readonly #follow = (): void => {
    const source = this.#sources.find((signal) => signal.aborted);
    const error = new Error('The run was aborted.', { cause: source?.reason });
    error.name = 'AbortError';
    this.#controller.abort(error);
  };

  /** At once, whatever still runs: nobody waits for a tool that does not listen. */
  #aborted(reason: Error): void {
    if (reason instanceof StreamIdle) this.fail(reason);
    this.#failure ??= reason;
    this.#close({ type: 'abort', payload: {} });
  }

  #close(last?: Pick<StreamEvent, 'type' | 'payload'>): void {
    if (last) this.emit(last.type, last.payload);
    this.#queue.end();
    this.scope.idle.stop();
    for (const source of this.#sources) source.removeEventListener('abort', this.#follow);
    this.#end();
  }
}

/** Those of the caller and of the workflow step that started the run. */
function callersSignals(options: RunOptions): AbortSignal[] {
  return [options.abortSignal, workflowSignal.getStore()].filter((signal) => signal !== undefined);
}

/** Calls `listener` when the caller or the workflow gives up a run that waits for the user; answers how to stop listening. */
export function onGivenUp({ closing }: RunRegistry, options: RunOptions, listener: () => void): () => void {
  const sources = callersSignals(options);
  const givenUp = () => {
    try {
      if (!closing.signal.aborted) listener();
    } catch (error) {
      // Nobody catches what a signal's listener raises: it would end the process.
      console.error('[agents] A waiting run was not cleaned up:', error);
    }
  };
  for (const source of sources) source.addEventListener('abort', givenUp);
  return () => {
    for (const source of sources) source.removeEventListener('abort', givenUp);
  };
}
