import { setMaxListeners } from 'node:events';
import { asError } from '../../errors';
import { RequestContext } from '../context';
import type { AgentStorage } from '../storage/storage';
import type { RunOptions, RunStream, StreamEvent } from '../types';
import { unlessAborted } from '../unlessAborted';
import { workflowSignal } from '../workflow/scope';
import { EventQueue } from './EventQueue';
import { IdleClock } from './IdleClock';
import { runSteps } from './loop';
import { liveRuns } from './registry';
import type { Question, RunState } from './state';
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
  readonly #queue: EventQueue<StreamEvent>;
  readonly #controller = new AbortController();
  readonly #sources: AbortSignal[];
  readonly #ended: Promise<void>;
  #end!: () => void;
  /** Why `text()` rejects. */
  #failure: Error | undefined;

  constructor(runId: string, storage: AgentStorage, options: RunOptions) {
    const { signal } = this.#controller;
    const abort = (reason: Error) => this.#controller.abort(reason);

    this.#queue = new EventQueue(() => abort(new Error('The reader has left.')));
    this.#sources = signalsOf(storage, options);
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
      recorder: liveRuns(storage).spans,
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
      text: async () => {
        await this.#ended;
        // A workflow step that was interrupted must not go on, not even with the text of a finished run.
        workflowSignal.getStore()?.throwIfAborted();
        if (this.#failure) throw this.#failure;
        return state.lastText;
      },
    };
  }

  done(finishReason: string): void {
    this.#close({
      type: 'finish',
      payload: { finishReason: finishReason === 'suspended' ? 'stop' : finishReason },
    });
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

/** What can end a run from outside: its caller, the workflow step that started it, and the end of the runtime. */
function signalsOf(storage: AgentStorage, options: RunOptions): AbortSignal[] {
  const signals = [options.abortSignal, workflowSignal.getStore(), liveRuns(storage).closing.signal];
  return signals.filter((signal) => signal !== undefined);
}

/** Calls `listener` when the caller or the workflow gives up a run that waits for the user; answers how to stop listening. */
export function onGivenUp(storage: AgentStorage, options: RunOptions, listener: () => void): () => void {
  const { signal: closing } = liveRuns(storage).closing;
  const sources = signalsOf(storage, options).filter((signal) => signal !== closing);
  const givenUp = () => {
    try {
      if (!closing.aborted) listener();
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
