import type { RequestContext, ToolContext } from '../../../platform/agents';

/** The step of a workflow run for which an agent works. Jobs are stored with it, and the step waits for them. */
export interface WorkflowStepIds {
  workflowId: string;
  runId: string;
  stepId: string;
}

/** The names under which the request context carries them. */
const CONTEXT_KEYS = {
  workflowId: 'workflowId',
  runId: 'workflowRunId',
  stepId: 'workflowStepId',
} as const satisfies Record<keyof WorkflowStepIds, string>;

export function setContextWorkflowStep(requestContext: RequestContext, step: WorkflowStepIds): void {
  for (const [name, key] of Object.entries(CONTEXT_KEYS)) {
    requestContext.set(key, step[name as keyof WorkflowStepIds]);
  }
}

/** What `enqueueForNode` is given as its last argument; nothing outside of a workflow. */
export function getContextWorkflowStep({
  requestContext,
}: Pick<ToolContext, 'requestContext'>): WorkflowStepIds | undefined {
  const [workflowId, runId, stepId] = Object.values(CONTEXT_KEYS).map((key) => requestContext.text(key));
  return workflowId && runId && stepId ? { workflowId, runId, stepId } : undefined;
}
