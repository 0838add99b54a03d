import { randomUUID } from 'node:crypto';
import type { RequestContext } from '../context';
import { liveRuns } from '../run/registry';
import type { AgentRuntime } from '../runtime';
import type { StreamEvent } from '../types';
import { type KnownRun, type StoredRun, WorkflowRun } from './run';

export interface StepContext<State> {
  /** The run's input for the first step, then what the step before answered. */
  input: unknown;
  /** One object for the whole run: it always holds what was set last. */
  state: State;
  /** Stores the state at once. */
  setState(next: State): Promise<void>;
  runId: string;
  requestContext: RequestContext;
  runtime: AgentRuntime;
  /** Aborted when the run is suspended or cancelled; agents started in the step follow it by themselves. */
  abortSignal: AbortSignal;
  resumeData?: unknown;
  writer?: StepWriter;
}

export interface StepWriter {
  write(chunk: object): Promise<void>;
  /** Passes on an agent's events. Rejects when the agent failed, was interrupted or asked the user. */
  pipe(events: ReadableStream<StreamEvent>): Promise<void>;
}

export interface WorkflowStep {
  id: string;
  // biome-ignore lint/suspicious/noExplicitAny: each step knows the type of its state
  execute(step: StepContext<any>): Promise<unknown>;
}

export interface Workflow {
  readonly id: string;
  /** With the id of a run that is known already, that run. */
  createRun(o?: { resourceId?: string; runId?: string }): Promise<WorkflowRun>;
  /** The live run, else the run as it was stored last. Rejects for an unknown id. */
  restoreRun(runId: string): Promise<WorkflowRun>;
}

/** Fixed steps, one after another. Runs once the workflow belongs to a runtime. */
export function defineWorkflow(c: { id: string; steps: WorkflowStep[] }): Workflow {
  return new DefinedWorkflow(c.id, c.steps);
}

export class DefinedWorkflow implements Workflow {
  readonly id: string;
  readonly #steps: WorkflowStep[];
  #runtime: AgentRuntime | undefined;

  constructor(id: string, steps: WorkflowStep[]) {
    this.id = id;
    this.#steps = steps;
  }

  belongTo(runtime: AgentRuntime): void {
    this.#runtime = runtime;
    // Whatever is stored as running was left behind by a process that has ended.
    runtime.storage.pauseRunning(this.id);
  }

  async createRun(o: { resourceId?: string; runId?: string } = {}): Promise<WorkflowRun> {
    const { runId = randomUUID(), resourceId } = o;
    return this.#known(runId) ?? this.#open(runId, { resourceId, status: 'pending' });
  }

  async restoreRun(runId: string): Promise<WorkflowRun> {
    const run = this.#known(runId);
    if (!run) throw new Error(`Workflow run not found: ${runId}`);
    return run;
  }

  #known(runId: string): WorkflowRun | undefined {
    const { storage } = this.#owner();
    const live = liveRuns(storage).workflows.get(runId);
    if (live?.workflowId === this.id) return live;
    const row = storage.loadSnapshot(this.id, runId);
    const stored = row && (storage.loadState(this.id, runId) as StoredRun | undefined);
    if (!stored) return undefined;
    const { status, context } = row.snapshot;
    return this.#open(runId, {
      ...stored,
      status,
      outputs: context,
      resourceId: row.resourceId || undefined,
    });
  }

  #open(runId: string, known: KnownRun): WorkflowRun {
    return new WorkflowRun({ runtime: this.#owner(), workflowId: this.id, steps: this.#steps, runId }, known);
  }

  #owner(): AgentRuntime {
    if (!this.#runtime) throw new Error(`Workflow "${this.id}" does not belong to a runtime yet.`);
    return this.#runtime;
  }
}
