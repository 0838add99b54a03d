import type { WorkflowPlan } from '../../../common/workflow';
import { RequestContext, type Workflow } from '../../../platform/agents';
import type { WorkflowIndex } from './WorkflowIndex';
import type { WorkflowRelays } from './WorkflowRelays';

export interface WorkflowServices {
  getWorkflow(id: string): Workflow | undefined;
  index: WorkflowIndex;
  relays: WorkflowRelays;
}

/**
 * Starts a run of the plan and answers its id; the relay follows it from there. A run that does not start is "failed"
 * in the index and for the windows, and this throws.
 */
export async function dispatchWorkflow(
  { getWorkflow, index, relays }: WorkflowServices,
  plan: WorkflowPlan,
  { composerModel }: { composerModel?: string } = {},
): Promise<string> {
  const { workflowId, projectId, sourceStageId, steps } = plan;
  const workflow = getWorkflow(workflowId);
  if (!workflow) throw new Error(`Workflow not found: ${workflowId}`);
  const run = await workflow.createRun({ resourceId: projectId });
  const { runId } = run;
  const now = Date.now();
  const entry = {
    id: runId,
    workflowId,
    projectId,
    plan: JSON.stringify(plan),
    createdAt: now,
    updatedAt: now,
  };
  await index.create({ ...entry, status: 'running' });
  relays.announceStart(runId, steps);
  try {
    const facts = { projectId, stageId: sourceStageId, composerModel };
    const requestContext = new RequestContext(Object.entries(facts).filter(([, value]) => value));
    const { fullStream } = await run.stream({ input: plan, requestContext });
    void relays.consume(fullStream, plan, runId);
    return runId;
  } catch (error) {
    relays.announceStartFailure(runId, steps, error);
    await index.updateStatus(runId, 'failed');
    throw error;
  }
}
