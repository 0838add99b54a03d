import type { WorkflowRunSummary } from '../../../common/workflow';
import type { AgentTool, Workflow } from '../../../platform/agents';
import {
  createCancelWorkflowTool,
  createDispatchWorkflowTool,
  createQueryWorkflowsTool,
  TOOL_IDS,
} from '../../tools';
import { createArticleWorkflow } from './articleWorkflow';
import { createGenerateWorkflow } from './generateWorkflow';
import { createPlanWorkflow } from './planWorkflow';
import { type WorkflowRunServices, WorkflowRuns } from './WorkflowRuns';

type WorkflowToolId = (typeof TOOL_IDS)['dispatchWorkflow' | 'cancelWorkflow' | 'queryWorkflows'];

export interface Workflows {
  /** For `startAgents`. */
  definitions: Workflow[];
  /** For the orchestrator. They work from `start` on. */
  tools: Record<WorkflowToolId, AgentTool>;
  /** The last changed first. Fails before `start`. */
  list(projectId: string): Promise<WorkflowRunSummary[]>;
  /** The projects for which a run is at work. */
  listProjectsAtWork(): string[];
  /** Call it once the agents and the chats are there. */
  start(services: WorkflowRunServices): Promise<WorkflowRuns>;
}

/** The three workflows. The agents need them before there is anything to run them with. */
export function createWorkflows(): Workflows {
  let started: WorkflowRuns | undefined;
  const runs = () => {
    if (!started) throw new Error('The workflows are not there yet');
    return started;
  };
  const list = async (projectId: string) => runs().list(projectId);
  return {
    list,
    listProjectsAtWork: () => started?.index.listProjectsAtWork() ?? [],
    definitions: [createPlanWorkflow(), createGenerateWorkflow(), createArticleWorkflow()],
    tools: {
      [TOOL_IDS.dispatchWorkflow]: createDispatchWorkflowTool(async (plan, options) =>
        runs().dispatch(plan, options),
      ),
      [TOOL_IDS.cancelWorkflow]: createCancelWorkflowTool(async (runId, projectId) =>
        runs().cancel(runId, projectId),
      ),
      [TOOL_IDS.queryWorkflows]: createQueryWorkflowsTool(list),
    },
    async start(services) {
      started = new WorkflowRuns(services);
      await started.start();
      return started;
    },
  };
}
