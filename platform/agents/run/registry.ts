import type { SpanRecorder } from '../spans/spans';
import type { WorkflowRun } from '../workflow/run';
import type { Parking } from './parking';

/** What is going on in one runtime: the runs at work, those that wait for an answer, and the live workflow runs. */
export class RunRegistry {
  /** Aborted by `shutdown`. From then on waiting runs stay stored, whatever happens to their signals. */
  readonly closing = new AbortController();
  readonly parked = new Map<string, Parking>();
  /** Runs whose answer is being taken up. */
  readonly answering = new Set<string>();
  readonly workflows = new Map<string, WorkflowRun>();
  spans: SpanRecorder | undefined;
}
