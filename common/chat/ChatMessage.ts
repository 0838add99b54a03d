export type MessagePartType =
  | 'text'
  | 'tool-call'
  | 'tool-result'
  | 'tool-approval'
  | 'user-decision'
  | 'phase-milestone'
  | 'context-memory-notice'
  | 'zeravuraru-render-ready'
  | 'warning'
  | 'error'
  | 'data-progress';

/** How a tool's call ended: it did its work, failed, was refused by the user, or was not carried out. */
export type CallEnd = 'complete' | 'error' | 'declined' | 'skipped';

/** One piece of a message, in the order in which it came. Milestones and notices hold their record as JSON text. */
export interface MessagePart {
  type: MessagePartType;
  content: string;
  toolName?: string;
  toolCallId?: string;
  status?: string;
  /** Of a tool's result. Missing in replies of earlier versions. */
  end?: CallEnd;
  /** The addresses of the pictures in a tool's result. */
  pictures?: string[];
  /** Of an answer of the user: what he was asked, and the ISO time in UTC at which he gave it. */
  question?: string;
  saidAt?: string;
}

/** The model's service fails, and is asked again. */
export interface GatewayTrouble {
  /** How often it was asked again. */
  attempt: number;
  /** In the words of the service, or of the network. */
  reason: string;
}

/** One tool call of a direct agent reply. */
export interface StoredToolCall {
  id: string;
  name: string;
  /** The arguments as indented JSON text. */
  input: string;
  status: 'running' | 'complete';
  output?: string;
}

export interface ChatMessage {
  id: string;
  role: 'user' | 'assistant' | 'system';
  content: string;
  parts?: MessagePart[];
  /** ISO time in UTC. */
  timestamp: string;
  toolCalls?: StoredToolCall[];
  stage?: string;
  /** The episode of a series that it is about. Missing for the series as a whole, and in what earlier versions stored. */
  episodeId?: string;
  activeSkills?: string[];
  isInterrupted?: boolean;
  reasoningContent?: string;
  workflowRunId?: string;
  workflowStepId?: string;
  workflowAgentId?: string;
  /** The message that a reply answers. Stored with its first write and kept from then on; not read back. */
  questionId?: string;
  /** Position in the session. Filled by every read, ignored by the writers. */
  sortOrder?: number;
  /** While an orchestrator reply waits for its turn. Not stored: a marker part says it. */
  orchestratorQueueStatus?: 'queued';
  /** While the reply streams. Not stored. */
  isStreaming?: boolean;
  /** While it streams and the model's service fails. Not stored. */
  gatewayTrouble?: GatewayTrouble;
  /** Another stream took the place of this one. Not stored. */
  streamSuperseded?: boolean;
  /** Its row cannot be read whole, and must stay as it is. Not stored. */
  isDamaged?: boolean;
}

/** The chat of one stage of a project. */
export interface ChatSession {
  id: string;
  projectId: string;
  stageId: string;
  /** The memory thread of direct agent chat in this stage. */
  threadId: string;
  createdAt: string;
  updatedAt: string;
  isCompacted: boolean;
  messages: ChatMessage[];
  /** Stage documents attached to one turn. Not stored. */
  attachments?: { stageId: string; stageName: string; content: string }[];
}
