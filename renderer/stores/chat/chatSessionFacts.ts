import type { EventPayload } from '../../../bridge';
import type {
  ChatMessage,
  ContextUsageEstimate,
  StageApprovalRequest,
  SupervisorSuspendRequest,
  ToolApprovalRequest,
} from '../../../common/chat';
import type { SkillDoc } from '../../../common/skills';
import type { ChatAttachment } from '../pipeline/pipelineAttachments';
import type { ChatActivity } from './chatActivity';

/** The questions for the user. */
export type GateKind = 'supervisor_suspend' | 'stage_approval' | 'tool_approval';

export type WorkflowChunk = EventPayload<'chat:workflow-chunk'>;

/** A stage's chat that is to be brought up to date with what is stored. */
export interface PendingMerge {
  stageId: string;
  /** Messages that are known, and have changed since. New ones are found anyway. */
  changedIds: readonly string[];
}

/** What the user is about to say. Each project keeps its own. */
export interface ComposerDraft {
  draftInput: string;
  attachments: ChatAttachment[];
  /** They go along with the next message, and stay for those after it. */
  activeSkills: SkillDoc[];
  /** Half an answer to the question that waits. `to` names it: the next question begins with an empty reply. */
  answerDraft: { to: string; text: string } | null;
}

export const EMPTY_DRAFT: ComposerDraft = {
  draftInput: '',
  attachments: [],
  activeSkills: [],
  answerDraft: null,
};

/** What the store knows of the chats of the open project. */
export interface ChatSessionFacts extends ChatActivity<ToolApprovalRequest>, ComposerDraft {
  /** Null while no project is open. */
  projectId: string | null;
  /** Why the chats could not be read. */
  historyError: string | null;
  /** Why the last message could not be sent. It stands in the composer again by then. */
  sendError: string | null;

  // How far a window is that takes up a run which began without it.
  reattachPhase: 'restoring' | 'connecting' | 'waiting-first-chunk' | null;

  /** The run whose reply streams into the message `streamingMessageId`. Both are set, or neither. */
  activeOrchestratorStreamId: string | null;
  /** The episode that the orchestrator works on, or asks about. Missing for the series as a whole. */
  workedEpisodeId?: string;

  // The questions that wait, besides `pendingApprovals`.
  pendingSupervisorSuspend: SupervisorSuspendRequest | null;
  pendingStageApproval: StageApprovalRequest | null;
  /** Why the last answer was refused. Its question is back. */
  answerError: string | null;
  /** Open while a question of the orchestrator waits: the talk then stands still, and the composer is locked. */
  interactionGate: { active: boolean; kind: GateKind | null };
  /** What came meanwhile, to be shown afterwards. */
  pendingWorkflowChunks: WorkflowChunk[];
  pendingMerges: PendingMerge[];

  contextUsageEstimate: ContextUsageEstimate | null;
  contextUsageLoading: boolean;
  contextUsageError: string | null;
}

export const NO_CHAT_SESSION: ChatSessionFacts = {
  ...EMPTY_DRAFT,
  projectId: null,
  orchestratorMessages: [],
  frozenOrchestratorMessages: null,
  subAgentMessages: {},
  activeSubAgentStageId: '',
  streamingStageIds: [],
  lastDelegationAgentId: null,
  isSendingOrchestrator: false,
  historyError: null,
  sendError: null,
  isReattachingOrchestrator: false,
  reattachPhase: null,
  activeOrchestratorStreamId: null,
  workedEpisodeId: undefined,
  streamingMessageId: null,
  pendingApprovals: {},
  pendingSupervisorSuspend: null,
  pendingStageApproval: null,
  answerError: null,
  interactionGate: { active: false, kind: null },
  pendingWorkflowChunks: [],
  pendingMerges: [],
  contextUsageEstimate: null,
  contextUsageLoading: false,
  contextUsageError: null,
};

/** How the parts of the store see it. */
export interface ChatStoreAccess {
  get(): ChatSessionFacts;
  set(change: Partial<ChatSessionFacts> | ((chat: ChatSessionFacts) => Partial<ChatSessionFacts>)): void;
}

/** The messages of a stage's chat; "topic" is the orchestrator's. */
export function messagesOfStage(chat: ChatSessionFacts, stageId: string): ChatMessage[] {
  return (stageId === 'topic' ? chat.orchestratorMessages : chat.subAgentMessages[stageId]) ?? [];
}

export function withStageMessages(
  chat: ChatSessionFacts,
  stageId: string,
  messages: ChatMessage[],
): Partial<ChatSessionFacts> {
  if (stageId === 'topic') return { orchestratorMessages: messages };
  return { subAgentMessages: { ...chat.subAgentMessages, [stageId]: messages } };
}

export function withStreamingStage(
  { streamingStageIds }: ChatSessionFacts,
  stageId: string,
  isStreaming: boolean,
): Pick<ChatSessionFacts, 'streamingStageIds'> {
  if (streamingStageIds.includes(stageId) === isStreaming) {
    return { streamingStageIds };
  }
  return {
    streamingStageIds: isStreaming
      ? [...streamingStageIds, stageId]
      : streamingStageIds.filter((id) => id !== stageId),
  };
}
