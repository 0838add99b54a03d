import type {
  ChatMessage,
  MessagePart,
  StageApprovalAnswer,
  StageApprovalRequest,
  StreamChunk,
  SupervisorSuspendRequest,
  SuspendedRun,
  ToolApprovalRequest,
} from '../../../common/chat';
import type { PipelineKind, PlaceFields } from '../../../common/project';
import type { VisualSpec } from '../../../common/visualSpec';
import type { WorkflowRunSummary } from '../../../common/workflow';
import type { Agent } from '../../../platform/agents';
import type { Database } from '../../../platform/database';
import type { ProjectContextFields } from '../../instructions';
import type { sendToAllWindows } from '../../requests';
import type { DelegationProof } from '../../tools';
import type { ChatSessions } from '../sessions/ChatSessions';
import type { WorkflowMessages } from '../sessions/WorkflowMessages';

// What the orchestrator's runs and the rest of the chat say to each other:
//
//   const supervisor = createSupervisor(services);           once, at the start
//   const result = await supervisor.run(turn, callbacks);    a message of the user, from its start to its stored reply
//   const result = await supervisor.resume(waiting, callbacks);    a run that waited in storage over a restart
//
// Both resolve when the reply is stored; a run that could not start is a failed one. The caller queues the runs, shows
// the project's state and ends the stream for the windows with `closingChunks(result)`.

/** What the window knows of the project; what it does not say is read from the project's record. */
type GivenFacts = Omit<ProjectContextFields, 'aspectRatio'>;

/** A message to the orchestrator. It is stored, and so is the empty reply that the run fills. */
export interface SupervisorTurn extends GivenFacts, PlaceFields {
  /** The chat in which the user wrote. */
  stageId: string;
  /** Under which the windows follow the reply. */
  streamId: string;
  assistantMessageId: string;
  /** The agents' memory knows by it what belongs to this message. */
  userMessageId?: string;
  message: string;
  /** The request that was interrupted, where the message only says to go on with it. */
  continues?: string;
  /** What the user was being asked when he wrote a message that had to wait. The orchestrator may have asked more since. */
  openQuestion?: string;
  /** Stored with the reply. */
  stage?: string;
  activeSkills?: string[];
  mentionedAgentIds?: string[];
  /** In place of the project's chat model. */
  model?: string;
  visualSpec?: VisualSpec;
  pipelineKind?: PipelineKind;
}

/** A run found in storage, with the answer to its question. */
export interface SupervisorResumption {
  run: Pick<SuspendedRun, 'runId' | 'projectId' | 'stageId'>;
  streamId: string;
  /** The reply of the run, which goes on where it stopped; a message of this id may exist. */
  assistantMessageId: string;
  answer:
    | { kind: 'approval'; toolCallId: string; approved: boolean }
    /** What the asking tool takes. */
    | { kind: 'resume'; toolCallId?: string; resumeData: unknown };
}

/** One run as its caller sees it. */
export interface SupervisorRunCallbacks {
  /** Ends the run. The reason "user" marks a stop by the user; the run then ends "aborted", whatever it waited for. */
  signal: AbortSignal;
  /** The run has its id; nothing of its stream was handled yet. */
  onStarted?(run: LiveRun): void;
  /** For the windows that follow the reply, on "chat:streamMessage". */
  sendChunk(chunk: StreamChunk): void;
  /**
   * Put the question to the windows, show the project as waiting, and resolve with the user's answer. A run has one
   * open question at a time; when its signal aborts it no longer waits, and the caller forgets the question.
   */
  approveTool(request: ToolApprovalRequest): Promise<boolean>;
  /** Resolves with the `resumeData` of the answer. */
  answerSuspension(request: SupervisorSuspendRequest): Promise<unknown>;
  approveStage(request: StageApprovalRequest): Promise<StageApprovalAnswer>;
}

export interface LiveRun {
  runId: string;
  /** The memory thread. */
  threadId: string;
  /** The one that it works on. */
  episodeId?: string;
  /** What it has said and done so far. */
  reply: Readonly<ReplyContent & Pick<ChatMessage, 'gatewayTrouble'>>;
  /** Records an answer of the user in the reply; resolves when it is stored and sent. A blank text records nothing. */
  addDecision(text: string, to: Pick<MessagePart, 'question' | 'toolCallId' | 'status'>): Promise<void>;
}

export interface SupervisorStreamResult {
  /** Missing when the run could not start. */
  runId?: string;
  status: 'completed' | 'aborted' | 'failed' | 'suspended';
  /** Names the outcome, for the log. */
  message: string;
  /** With "failed". */
  error?: string;
  errorCode?: string;
  warningCode?: string;
  /** With "suspended": nobody was there to ask. The run waits in storage. */
  suspension?: PendingSuspension;
}

export interface PendingSuspension {
  toolCallId: string;
  toolName: string;
  suspendPayload: unknown;
}

/** One delegated step of a run. Steps of one run and agent key are one record. */
export interface SupervisorRunStep {
  runId: string;
  projectId: string;
  /** The key under which the orchestrator delegated: "viralWriter", "textGenerator". */
  agentKey: string;
  /** Its canonical id: "viral-writer". */
  agentId: string;
  status: 'running' | 'completed' | 'error' | 'aborted';
  error?: string;
  proof?: DelegationProof;
}

/** What the chat's stored side does for a run. */
export interface SupervisorChat {
  sessions: Pick<
    ChatSessions,
    'findMessage' | 'getProjectHistories' | 'storeReply' | 'upsertMessageInSession'
  >;
  /** The messages that show a sub-agent at work in its own stage. */
  workflowMessages: Pick<WorkflowMessages, 'create' | 'hear' | 'textOf' | 'complete' | 'cancel'>;
  persistSupervisorStep(step: SupervisorRunStep): void;
}

/** Given once, at the start of the program. */
export interface SupervisorServices {
  getOrchestrator(): Agent;
  /** The database of the agents' memory. */
  database: Database;
  send: typeof sendToAllWindows;
  chat: SupervisorChat;
  /** Runs the work with the models of this request; the given one, when there is one, is every agent's. */
  withModels?<T>(model: string | undefined, work: () => Promise<T>): Promise<T>;
  /** What the orchestrator is told about the tool servers; nothing when there are none. */
  describeToolServers?(): Promise<string | undefined>;
  /** The section about the skills that the user switched on. */
  describeActiveSkills?(skillIds: string[]): Promise<string | undefined>;
  /** The workflow runs of a project, the last changed first. */
  listRuns?(projectId: string): Promise<WorkflowRunSummary[]>;
  /** Looks over a canvas that was just written; a text for the orchestrator, empty when all is well. */
  checkCanvas?(projectId: string, episodeId: string | undefined): Promise<string>;
}

export interface Supervisor {
  run(turn: SupervisorTurn, callbacks: SupervisorRunCallbacks): Promise<SupervisorStreamResult>;
  resume(
    resumption: SupervisorResumption,
    callbacks: SupervisorRunCallbacks,
  ): Promise<SupervisorStreamResult>;
  /** Runs of the project that wait in storage, those of earlier processes included. */
  listSuspended(projectId: string): Promise<SuspendedRun[]>;
}

/** The parts of a reply with its text. */
export interface ReplyContent {
  parts: MessagePart[];
  text: string;
}
