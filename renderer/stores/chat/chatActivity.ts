import { type ChatMessage, isFinishedCanvas, parsePhaseMilestone } from '../../../common/chat';
import { belongsTo, type PlaceFields } from '../../../common/project';

/** The stage under which the orchestrator's own chat runs. */
export const ORCHESTRATOR_STAGE_ID = 'topic';

/** What other screens read of the chat's state. `Approval` is a tool call that waits for the user. */
export interface ChatActivity<Approval = unknown> {
  isSendingOrchestrator: boolean;
  isReattachingOrchestrator: boolean;
  orchestratorMessages: ChatMessage[];
  /** Shown in place of the current ones while the user reads back. */
  frozenOrchestratorMessages: ChatMessage[] | null;
  streamingStageIds: readonly string[];
  streamingMessageId: string | null;
  lastDelegationAgentId: string | null;
  activeSubAgentStageId: string;
  subAgentMessages: Record<string, ChatMessage[]>;
  /** By stage. */
  pendingApprovals: Record<string, Approval>;
  interactionGate: { active: boolean };
}

// One list for all: a new empty one at each call would wake every subscriber.
const NO_MESSAGES: ChatMessage[] = [];

export function selectIsChatBusy(chat: ChatActivity): boolean {
  return (
    chat.isSendingOrchestrator ||
    chat.isReattachingOrchestrator ||
    chat.streamingStageIds.length > 0 ||
    isAnyStreaming(chat.orchestratorMessages)
  );
}

let lastLook: { messages: ChatMessage[]; isAny: boolean } | undefined;

/** A dozen parts of the page ask at each key, of a list that may hold ten thousand. */
function isAnyStreaming(messages: ChatMessage[]): boolean {
  if (lastLook?.messages !== messages) {
    lastLook = { messages, isAny: messages.some((message) => message.isStreaming) };
  }
  return lastLook.isAny;
}

let canvases: { messages: ChatMessage[]; newest: Map<string, ChatMessage | undefined> } | undefined;

/** The newest reply under which a canvas waits to be made into media: of this episode, or of any. */
export function selectCanvasMessage(
  { orchestratorMessages: messages }: ChatActivity,
  episodeId = '',
): ChatMessage | undefined {
  if (canvases?.messages !== messages) canvases = { messages, newest: new Map() };
  const { newest } = canvases;
  if (!newest.has(episodeId)) {
    newest.set(
      episodeId,
      messages.findLast((message) => hasCanvas(message, episodeId)),
    );
  }
  return newest.get(episodeId);
}

function hasCanvas({ parts = [] }: ChatMessage, episodeId: string): boolean {
  return parts.some(({ type, content }) => {
    const milestone = type === 'phase-milestone' ? parsePhaseMilestone(content) : undefined;
    if (!milestone || !isFinishedCanvas(milestone)) return false;
    // Older replies do not name theirs.
    return !episodeId || !milestone.episodeId || milestone.episodeId === episodeId;
  });
}

/** Whether the last reply was broken off before it was done, and was about this place. */
export function selectIsBrokenOff(chat: ChatActivity, place: PlaceFields): boolean {
  const last = chat.orchestratorMessages.at(-1);
  const isHere = belongsTo(place, { projectId: place.projectId, episodeId: last?.episodeId });
  return last?.role === 'assistant' && last.isInterrupted === true && isHere;
}

export function selectActiveSubAgentMessages(chat: ChatActivity): ChatMessage[] {
  return chat.subAgentMessages[chat.activeSubAgentStageId] ?? NO_MESSAGES;
}

export function selectActiveSubAgentApproval<Approval>(chat: ChatActivity<Approval>): Approval | undefined {
  return chat.pendingApprovals[chat.activeSubAgentStageId];
}

export function selectOrchestratorApproval<Approval>(chat: ChatActivity<Approval>): Approval | undefined {
  return chat.pendingApprovals[ORCHESTRATOR_STAGE_ID];
}

export function selectInteractionGate(chat: ChatActivity) {
  return chat.interactionGate;
}

export function selectVisibleOrchestratorMessages(chat: ChatActivity): ChatMessage[] {
  return chat.frozenOrchestratorMessages ?? chat.orchestratorMessages;
}

export function selectIsStreamingReply(chat: ChatActivity): boolean {
  return chat.streamingMessageId !== null && selectIsChatBusy(chat);
}

export function selectIsInputBlocked(chat: ChatActivity): boolean {
  return chat.interactionGate.active || selectIsStreamingReply(chat);
}

export function createMessageId(now = Date.now(), random = Math.random()): string {
  return `msg_${now}_${random.toString(36).slice(2, 8)}`;
}
