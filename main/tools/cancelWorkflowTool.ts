/*
 * Wraps the `cancel` function it is given as a tool, so that an agent can stop a workflow by its
 * run id.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { TOOL_IDS } from './toolIds';

/** `cancel` answers whether a run of this id, in the project at work, could be cancelled. */
export function createCancelWorkflowTool(
  cancel: (runId: string, projectId: string | undefined) => Promise<boolean>,
): AgentTool {
  return defineTool({
    id: TOOL_IDS.cancelWorkflow,
    description: 'Cancel a running workflow by its run ID.',
    inputSchema: z.object({ runId: z.string().describe('The run ID of the workflow to cancel') }),
    async execute({ runId }, { requestContext }) {
      // An error while cancelling counts as not cancelled, so the model gets the same answer as
      // for an unknown run.
      const success = await cancel(runId, requestContext.text('projectId')).catch(() => false);
      const outcome = success ? 'cancelled.' : 'not found in any registered workflow.';
      return { success, message: `Workflow ${runId} ${outcome}` };
    },
  });
}
