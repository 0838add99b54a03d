import type {
  ChatMessage,
  ContextUsageEstimate,
  ContextUsageRequest,
  ProjectRunSyncPayload,
  SuspendedRun,
} from '../../common/chat';
import type { PlaceFields, ProjectType } from '../../common/project';
import type { AdaptationResume } from '../../common/series/adaptation';
import type { IpcFlat, IpcResult } from '../envelope';

/** The project as the window knows it; what is missing is read from the project's record. */
interface ProjectFacts {
  projectTopic?: string;
  projectType?: ProjectType;
  publishPlatform?: string[];
}

/**
 * A message to the orchestrator. Its ids are the window's own, so that it can show both messages at once. It is for the
 * episode that was open when it was sent, however long it waits for its turn.
 */
export interface OrchestratorMessage extends ProjectFacts, PlaceFields {
  /** The chat that receives the messages: "topic". */
  stageId: string;
  streamId: string;
  /** Sent again with the id of a stored message, the request is a retry: its failed reply is replaced. */
  userMessageId: string;
  assistantMessageId: string;
  message: string;
  activeSkills?: string[];
  stage?: string;
  mentionedAgentIds?: string[];
  model?: string;
}

/** A message to one agent in the chat of its stage. */
export interface AgentMessage extends ProjectFacts, PlaceFields {
  stageId: string;
  message: string;
  agentId?: string;
  streamId?: string;
  userMessageId?: string;
  assistantMessageId?: string;
  activeSkills?: string[];
  stage?: string;
  /** Stages whose documents go along. */
  attachmentStageIds?: string[];
  outputFormat?: string;
  mentionedAgentIds?: string[];
  model?: string;
}

/** Answers to `SupervisorSuspendRequest`: to the creative choices, and to the adaptation proposal. */
export type SuspendAnswer = { userInput: string; confirmed?: boolean } | AdaptationResume;

/** A step of an orchestrator run: what one agent did in it. */
export interface SupervisorStep {
  runId: string;
  agentId: string;
  status: string;
  createdAt: string;
  completedAt?: string;
  error?: string;
}

export interface ChatRequests {
  /** Answered at once. The run is followed by "chat:streamMessage" and "chat:projectRunStateChanged". */
  'chat:enqueueOrchestratorRun': {
    ask: OrchestratorMessage;
    /** `queued`: another run of the project goes first, or a question waits. */
    answer: IpcResult<{ projectId: string; streamId: string; queued: boolean }>;
  };
  /**
   * A direct chat is answered when the agent's stream has ended, its chunks come on "chat:streamMessage". A
   * message for "orchestrator" is queued as above.
   */
  'chat:sendMessage': {
    ask: AgentMessage;
    answer: IpcResult<{ projectId: string; streamId: string; queued?: boolean }>;
  };
  /** Stops the stream's run and takes back its questions. Queued requests stay. */
  'chat:abortStream': {
    ask: { projectId: string; streamId: string };
    answer: IpcResult<{ projectId: string }>;
  };
  /** For a window that opens a project: the run to follow and the question to answer. Null: nothing yet. */
  'chat:syncProjectRunState': {
    ask: { projectId: string };
    answer: IpcResult<ProjectRunSyncPayload | null>;
  };
  'chat:estimateContextUsage': { ask: ContextUsageRequest; answer: IpcResult<ContextUsageEstimate> };
  /** The plan files that were made from an older version of an earlier one. */
  'chat:planFilesBehind': { ask: PlaceFields; answer: IpcResult<{ files: string[] }> };

  // The answers to the three questions. A refused answer leaves the question open.
  'chat:toolApprovalResponse': {
    ask: { projectId: string; streamId: string; toolCallId: string; approved: boolean; runId?: string };
    answer: IpcResult;
  };
  'chat:stageApprovalResponse': {
    ask: {
      projectId: string;
      streamId: string;
      runId: string;
      stageId: string;
      action: 'approve' | 'revise';
      /** What to change; "revise" is refused without it. */
      feedback?: string;
    };
    answer: IpcResult;
  };
  /** Also answers a question that has waited since before a restart. */
  'chat:supervisorSuspendResponse': {
    ask: { streamId: string; runId: string; resumeData: SuspendAnswer };
    answer: IpcResult;
  };

  'chat:getHistory': { ask: { projectId: string; stageId: string }; answer: IpcResult<ChatMessage[]> };
  /**
   * The messages by stage; a stage without a chat is missing. `newest`: no more than the last so many of each, or with
   * `before` the last ones before this place.
   */
  'chat:getProjectHistories': {
    ask: { projectId: string; stageIds: string[]; newest?: number; before?: number };
    answer: IpcResult<{ histories: Record<string, ChatMessage[]> }>;
  };
  'chat:getHistorySince': {
    ask: { projectId: string; stageId: string; afterSortOrder: number };
    answer: IpcResult<ChatMessage[]>;
  };
  /** The reply that a lost run left behind in its files, now stored as a message; null without one. */
  'chat:recoverOrchestratorHistory': { ask: { projectId: string }; answer: IpcResult<ChatMessage | null> };
  /** Kept for older pages: memory condenses itself. */
  'chat:compact': { ask: { projectId: string }; answer: IpcResult<{ projectId: string }> };
  /**
   * Takes the message back with all that followed it, in the stages' chats as well ("all", the default), or
   * with the orchestrator's own messages only. Runs of the project are ended first.
   */
  'chat:revert': {
    ask: { projectId: string; stageId: string; messageId: string; scope?: 'all' | 'orchestrator-only' };
    answer: IpcResult<{ projectId: string; messageId: string }>;
  };
  'chat:delete': { ask: { projectId: string; stageId: string }; answer: IpcResult<{ projectId: string }> };
  'chat:deleteMessage': {
    ask: { projectId: string; stageId: string; messageId: string };
    answer: IpcResult<{ projectId: string; messageId: string }>;
  };

  /** The runs of a project that wait in storage for their answer. */
  'chat:listSuspendedRuns': { ask: { projectId: string }; answer: IpcResult<{ runs: SuspendedRun[] }> };
  /** Answered when the resumed run has ended, with its final status. */
  'chat:supervisorResume': {
    ask: { runId: string; projectId: string; stageId: string; resumeData?: Record<string, unknown> };
    answer: IpcResult<{ projectId: string; runId: string; status: string }>;
  };
  /** The newest 50. */
  'chat:supervisorSteps': { ask: { projectId: string }; answer: IpcResult<{ steps: SupervisorStep[] }> };
  /** Asked with two texts: the project's id and the stage in which the workflow was started. */
  'chat:resumeWorkflowStreams': {
    ask: string;
    answer: IpcFlat<{
      runs: { runId: string; sourceStageId: string; activeStepId: string | null; messages: ChatMessage[] }[];
    }>;
  };
}
