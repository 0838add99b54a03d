import { belongsTo, type Place } from '../project';
import { GENERATE_WORKFLOW, type WorkflowRunSummary } from './WorkflowRun';

/**
 * Why the last run for the film of a place, or for its article, has failed; nothing when it has not. The last changed
 * comes first in the list, and a run may have no words for its failure.
 */
export function findLastFailure(
  runs: readonly WorkflowRunSummary[],
  place: Place,
  wanted = GENERATE_WORKFLOW,
): readonly string[] | undefined {
  const last = runs.find(({ workflowId, plan }) => workflowId === wanted && belongsTo(place, plan));
  return last?.status === 'failed' ? (last.errors ?? []) : undefined;
}
