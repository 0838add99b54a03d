import type { SupervisorStreamEvent } from '../../common/chat';
import type { WorkflowTaskEvent } from '../../common/workflow';

/** What happens in an orchestrator run, told to every window. */
export type { SupervisorStreamEvent };

export interface WorkflowEvents {
  'workflow:onTaskUpdate': WorkflowTaskEvent;
  'chat:supervisorStream': SupervisorStreamEvent;
}
