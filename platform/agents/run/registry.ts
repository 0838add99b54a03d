import type { SpanRecorder } from '../spans/spans';
import type { AgentStorage } from '../storage/storage';
import type { WorkflowRun } from '../workflow/run';
import type { Parking } from './parking';

/** A run at work. */
export interface WorkingRun {
  threadId: string | undefined;
  signal: AbortSignal;
  /** Resolves when the run has written its last, also after an abort. */
  done: Promise<void>;
}

/** What is going on in one runtime: the runs at work, those that wait for an answer, and the live workflow runs. */
export class RunRegistry {
  /** Aborted by `shutdown`. From then on waiting runs stay stored, whatever happens to their signals. */
  readonly closing = new AbortController();
  readonly working = new Set<WorkingRun>();
  readonly parked = new Map<string, Parking>();
  /** Runs whose answer is being taken up. */
  readonly answering = new Set<string>();
  readonly workflows = new Map<string, WorkflowRun>();
  spans: SpanRecorder | undefined;
}

const registries = new WeakMap<AgentStorage, RunRegistry>();

/** The runs of the runtime over `storage`. Agents are made before their runtime, so they find it by what they share. */
export function liveRuns(storage: AgentStorage): RunRegistry {
  let runs = registries.get(storage);
  if (!runs) {
    runs = new RunRegistry();
    registries.set(storage, runs);
  }
  return runs;
}
