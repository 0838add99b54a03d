import { randomUUID } from 'node:crypto';
import type { RunRegistry } from '../RunRegistry';
import { type KnownRun, type StoredRun, WorkflowRun } from './run';
import type { StepRuntime, WorkflowStep } from './step';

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
  #owner: { runtime: StepRuntime; runs: RunRegistry } | undefined;

  constructor(id: string, steps: WorkflowStep[]) {
    this.id = id;
    this.#steps = steps;
  }

  belongTo(runtime: StepRuntime, runs: RunRegistry): void {
    this.#owner = { runtime, runs };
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
    const { runtime, runs } = this.#belongsTo();
    const { storage } = runtime;
    const live = runs.workflows.get(runId);
    if (live instanceof WorkflowRun && live.workflowId === this.id) return live;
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
    return new WorkflowRun({ ...this.#belongsTo(), workflowId: this.id, steps: this.#steps, runId }, known);
  }

  #belongsTo() {
    if (!this.#owner) throw new Error(`Workflow "${this.id}" does not belong to a runtime yet.`);
    return this.#owner;
  }
}
