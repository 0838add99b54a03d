import type { ChatMessage } from './ChatMessage';
import type { ProjectRunState } from './ProjectRunState';
import type { PendingGate, SuspendedRun } from './runQuestions';

/** What a window needs to follow a project whose run began without it. */
export interface ProjectRunSyncPayload {
  state: ProjectRunState;
  /** The chat of the active run, else of the next request; "topic" without either. */
  stageId: string;
  activeStreamId?: string;
  activeAssistantMessageId?: string;
  activeRunId?: string;
  /** All that the run has said and done by now. What it sends afterwards comes on top. */
  activeReply?: Pick<ChatMessage, 'content' | 'parts' | 'gatewayTrouble'>;
  /** The same of the agents that work for it now; `stage` names the chat of each. */
  agentReplies?: ChatMessage[];
  /** The question that the project waits on, whether it was asked just now or before a restart. */
  pendingGate?: PendingGate;
  suspendedRun?: SuspendedRun;
}
