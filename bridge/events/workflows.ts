import type { WorkflowTaskEvent } from '../../common/workflow';

/** The orchestrator hands work to an agent, or gets it back. */
interface DelegationPayload {
  agentId: string;
  status: 'start' | 'complete';
  /** With "complete"; a missing one counts as "success". */
  outcome?: 'success' | 'failed';
  result?: string;
}

/** What happens in an orchestrator run, told to every window. */
export interface SupervisorStreamEvent {
  projectId: string;
  stageId: string;
  runId: string;
  type: 'chunk' | 'delegation' | 'approval' | 'suspended';
  delegationPayload?: DelegationPayload;
}

export interface WorkflowEvents {
  'workflow:onTaskUpdate': WorkflowTaskEvent;
  'chat:supervisorStream': SupervisorStreamEvent;
}
