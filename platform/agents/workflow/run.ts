import { asError } from '../../errors';
import { RequestContext } from '../context';
import { EventQueue } from '../EventQueue';
import type { RunRegistry } from '../RunRegistry';
import type { StreamEvent } from '../types/runs';
import { Attempt } from './Attempt';
import type { StepContext, StepRuntime, WorkflowStep } from './step';

/** What a run needs to go on, beside the outputs of its finished steps. */
export interface StoredRun {
  input: unknown;
  state: Record<string, unknown>;
  finished: string[];
  requestContext: Record<string, string>;
}

/** A run as it was stored last, or one that is new. */
export interface KnownRun extends Partial<StoredRun> {
  status: string;
  resourceId?: string;
  outputs?: Record<string, unknown>;
}

export interface WorkflowOutcome {
  status: string;
  result?: unknown;
  error?: Error;
}

interface StartOptions {
  input: unknown;
  requestContext?: RequestContext;
}

/** One run of a workflow. Stored after every change, so that it can go on after the process has ended. */
export class WorkflowRun {
  readonly runId: string;
  readonly workflowId: string;
  readonly #runtime: StepRuntime;
  readonly #runs: RunRegistry;
  readonly #steps: WorkflowStep[];
  readonly #resourceId: string | undefined;
  #status: string;
  #input: unknown;
  readonly #state: Record<string, unknown>;
  #outputs: Map<string, unknown>;
  #requestContext: RequestContext;
  /** Open over suspend and resume, so that the first reader sees the end. */
  #events: EventQueue<StreamEvent> | undefined;
  #attempt: Attempt | undefined;
  /** The end of the interrupted step, which its repetition must not meet. */
  #unwound: Promise<void> | undefined;

  constructor(
    c: {
      runtime: StepRuntime;
      runs: RunRegistry;
      workflowId: string;
      steps: WorkflowStep[];
      runId: string;
    },
    known: KnownRun,
  ) {
    this.runId = c.runId;
    this.workflowId = c.workflowId;
    this.#runtime = c.runtime;
    this.#runs = c.runs;
    this.#steps = c.steps;
    this.#resourceId = known.resourceId;
    this.#status = known.status;
    this.#input = known.input;
    this.#state = known.state ?? {};
    this.#outputs = new Map((known.finished ?? []).map((id) => [id, known.outputs?.[id]]));
    this.#requestContext = new RequestContext(Object.entries(known.requestContext ?? {}));
  }

  /** Resolves when the run ends or is suspended. What its steps write is dropped. */
  async start(o: StartOptions): Promise<WorkflowOutcome> {
    return this.#begin(o);
  }

  /** Starts the run. Its stream raises the error of a step that fails. */
  async stream(o: StartOptions): Promise<{ runId: string; fullStream: ReadableStream<StreamEvent> }> {
    const events = new EventQueue<StreamEvent>();
    void this.#begin(o, events);
    return { runId: this.runId, fullStream: events.stream };
  }

  /** Interrupts the step at work; `resume` repeats it. */
  async suspend(): Promise<void> {
    if (this.#status !== 'running')
      throw new Error(`Workflow run ${this.runId} is not running (${this.#status}).`);
    await this.#interrupt('suspended');
  }

  async cancel(): Promise<void> {
    if (!['running', 'suspended', 'paused'].includes(this.#status)) {
      throw new Error(`Workflow run ${this.runId} cannot be cancelled (${this.#status}).`);
    }
    this.#emit('workflow-canceled', {});
    const interrupted = this.#interrupt('canceled');
    this.#close();
    await interrupted;
  }

  /**
   * Goes on with the step that was interrupted or failed, the only one that can wait whatever `step` names, and returns
   * once the run is at work. Answers a stream when the run has no reader any more: the caller must read it.
   */
  async resume(
    o: { step?: string; data?: unknown } = {},
  ): Promise<{ fullStream?: ReadableStream<StreamEvent> }> {
    await this.#unwound;
    if (!['suspended', 'paused', 'failed'].includes(this.#status)) {
      throw new Error(`Workflow run ${this.runId} cannot be resumed (${this.#status}).`);
    }
    const reader = this.#events && !this.#events.ended ? undefined : new EventQueue<StreamEvent>();
    this.#events = reader ?? this.#events;
    void this.#work(o.data);
    return reader ? { fullStream: reader.stream } : {};
  }

  /** At the end of the runtime: the run waits, as it was stored last, for the next one. */
  halt(): void {
    if (this.#status === 'running') this.#interrupt('paused');
    this.#close();
  }

  #begin(
    { input, requestContext }: StartOptions,
    events?: EventQueue<StreamEvent>,
  ): Promise<WorkflowOutcome> {
    if (this.#status !== 'pending') throw new Error(`Workflow run ${this.runId} was started before.`);
    this.#input = input;
    this.#requestContext = requestContext ?? new RequestContext();
    this.#events = events;
    return this.#work();
  }

  /** Executes the steps that are not finished. Never rejects. */
  #work(resumeData?: unknown): Promise<WorkflowOutcome> {
    const { workflows } = this.#runs;
    const other = workflows.get(this.runId);
    if (other && other !== this) throw new Error(`Workflow run ${this.runId} is at work already.`);
    workflows.set(this.runId, this);
    const attempt = new Attempt((output) => this.#emit('workflow-step-output', { output }));
    this.#attempt = attempt;
    this.#become('running');
    return this.#executeSteps(attempt, resumeData).then(
      (result) => {
        // Interrupted in the moment of its end.
        if (attempt.interrupted) return { status: attempt.interrupted };
        this.#become('success');
        this.#emit('workflow-finish', {});
        this.#close();
        return { status: 'success', result };
      },
      (reason) => {
        // Whoever interrupted the attempt has said what becomes of the run.
        if (attempt.interrupted) return { status: attempt.interrupted };
        const error = asError(reason);
        this.#become('failed');
        this.#close(error);
        return { status: 'failed', error };
      },
    );
  }

  async #executeSteps(attempt: Attempt, resumeData: unknown): Promise<unknown> {
    let input = this.#input;
    let data = resumeData;
    for (const step of this.#steps) {
      if (!this.#outputs.has(step.id)) {
        this.#emit('workflow-step-start', { id: step.id });
        const context = this.#stepContext(attempt, input, data);
        const output = await attempt.run(() => step.execute(context));
        data = undefined;
        this.#outputs.set(step.id, output ?? null);
        this.#save();
        this.#emit('workflow-step-result', { id: step.id });
      }
      input = this.#outputs.get(step.id);
    }
    return input;
  }

  #stepContext(attempt: Attempt, input: unknown, resumeData: unknown): StepContext<Record<string, unknown>> {
    return {
      input,
      state: this.#state,
      setState: async (next) => {
        attempt.check();
        const members = { ...next };
        for (const key of Object.keys(this.#state)) delete this.#state[key];
        Object.assign(this.#state, members);
        this.#save();
      },
      runId: this.runId,
      requestContext: this.#requestContext,
      runtime: this.#runtime,
      abortSignal: attempt.signal,
      resumeData,
      writer: attempt.writer,
    };
  }

  #interrupt(status: string): Promise<void> | undefined {
    const running = this.#status === 'running';
    this.#become(status);
    if (running) this.#unwound = this.#attempt?.interrupt(status);
    return this.#unwound;
  }

  /** The run takes its course also when that cannot be stored. */
  #become(status: string): void {
    this.#status = status;
    try {
      this.#save();
    } catch (error) {
      console.error(`[agents] The state of workflow run ${this.runId} was not stored:`, error);
    }
  }

  #save(): void {
    const { storage } = this.#runtime;
    const run: StoredRun = {
      input: this.#input,
      state: this.#state,
      finished: [...this.#outputs.keys()],
      requestContext: this.#requestContext.texts(),
    };
    // The members of the state stand in the context too: readers count planned steps by its keys.
    const context = { ...this.#state, ...Object.fromEntries(this.#outputs) };
    const key = { workflowName: this.workflowId, runId: this.runId, resourceId: this.#resourceId };
    storage.saveSnapshot(key, JSON.stringify({ status: this.#status, context }), JSON.stringify(run));
  }

  #emit(type: string, payload: Record<string, unknown>): void {
    this.#events?.push({ type, runId: this.runId, payload });
  }

  #close(error?: Error): void {
    if (error) this.#events?.fail(error);
    else this.#events?.end();
    const { workflows } = this.#runs;
    if (workflows.get(this.runId) === this) workflows.delete(this.runId);
  }
}
