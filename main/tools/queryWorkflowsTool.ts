/*
 * Offers agents a tool that lists the workflow runs of one project, read through the function that
 * the caller passes in.
 */
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import type { WorkflowRunSummary } from '../../common/workflow';
import { type AgentTool, defineTool } from '../../platform/agents';
import { TOOL_IDS } from './toolIds';

export function createQueryWorkflowsTool(
  listRuns: (
    projectId: string,
  ) => Promise<Pick<WorkflowRunSummary, 'id' | 'workflowId' | 'status' | 'files' | 'errors'>[]>,
): AgentTool {
  return defineTool({
    id: TOOL_IDS.queryWorkflows,
    description:
      'List the running and completed workflows of a project: the state of each, the files it has written, and what went wrong.',
    isPolled: true,
    inputSchema: z.object({ projectId: z.string().min(1).describe('Project ID (required)') }),
    async execute({ projectId }, { requestContext }) {
      try {
        // The project of the request goes before the one the model names, which counts only when
        // the context has none.
        const runs = await listRuns(requestContext.text('projectId') ?? projectId);
        // Fields are picked by name, so whatever else a run carries stays out of the answer.
        const workflows = runs.map(({ id: runId, workflowId, status, files, errors }) => ({
          ...{ runId, workflowId, status, files, errors },
        }));
        return { success: true as const, workflows };
      } catch (error) {
        // A failed listing becomes an answer the agent can read, not an exception.
        return { success: false as const, message: messageOf(error) };
      }
    },
  });
}
