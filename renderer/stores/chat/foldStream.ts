import {
  type ChatMessage,
  completePendingToolCalls,
  growReply,
  normalizeMessageParts,
  type StreamChunk,
} from '../../../common/chat';
import { findStageByAgentId, normalizeAgentId } from '../../../common/pipeline';
import { isWorkflowSubAgentId } from './chatMessages';
import type { WorkflowChunk } from './chatSessionFacts';

/** The messages after these chunks of one message's stream; the very list when there is no such message. */
export function applyStreamChunks(
  messages: ChatMessage[],
  messageId: string,
  chunks: readonly StreamChunk[],
): ChatMessage[] {
  return changeMessage(messages, messageId, (message) => chunks.reduce(growReply, message));
}

/** The list with one message changed; the very list when it has no such message, or nothing changes. */
export function changeMessage(
  messages: ChatMessage[],
  messageId: string | null | undefined,
  change: (message: ChatMessage) => ChatMessage,
): ChatMessage[] {
  // What changes is almost always the last one, and there may be ten thousand.
  const at = messageId ? messages.findLastIndex(({ id }) => id === messageId) : -1;
  const before = messages[at];
  if (!before) return messages;
  const after = change(before);
  return after === before ? messages : messages.with(at, after);
}

/** The message that an agent begins in its stage's chat. */
export function newWorkflowReply(event: WorkflowChunk): ChatMessage {
  return {
    id: event.messageId,
    role: 'assistant',
    content: '',
    parts: [],
    timestamp: new Date().toISOString(),
    workflowRunId: event.runId,
    workflowStepId: event.stepId,
    workflowAgentId: event.agentId,
    isStreaming: true,
  };
}

/** An empty reply of the orchestrator, which its stream fills. */
export function newReply(id: string, more?: Partial<ChatMessage>): ChatMessage {
  return {
    id,
    role: 'assistant',
    content: '',
    timestamp: new Date().toISOString(),
    stage: 'topic',
    workflowAgentId: 'orchestrator',
    isStreaming: true,
    ...more,
  };
}

/** Stored messages as the window shows them. */
export function normalizeHistory(messages: readonly ChatMessage[] = []): ChatMessage[] {
  return messages.flatMap((message) => {
    if (message.role === 'system') return [];
    const parts = normalizeMessageParts(message.parts);
    const isStepOver = isWorkflowSubAgentId(message.workflowAgentId) && parts;
    return { ...message, parts: isStepOver ? completePendingToolCalls(parts) : parts };
  });
}

/** Parts the orchestrator's talk from what agents wrote into it for their stages. */
export function splitHistoryByAgent(messages: readonly ChatMessage[], kind?: string) {
  const orchestratorMessages: ChatMessage[] = [];
  const subAgentMessagesByStage: Record<string, ChatMessage[]> = {};
  for (const message of messages) {
    const { role, workflowAgentId: agentId } = message;
    if (role === 'system') continue;
    const stage =
      agentId && isWorkflowSubAgentId(agentId)
        ? findStageByAgentId(normalizeAgentId(agentId), kind)?.stageId
        : undefined;
    if (!stage || stage === 'topic') {
      orchestratorMessages.push(message);
      continue;
    }
    subAgentMessagesByStage[stage] ??= [];
    subAgentMessagesByStage[stage].push(message);
  }
  return { orchestratorMessages, subAgentMessagesByStage };
}

/** After a merge: what is stored stands as it is stored, what only this window knows stays behind its neighbour. */
export function inStoredOrder(messages: ChatMessage[]): ChatMessage[] {
  let last = -1;
  const isInOrder = messages.every(({ sortOrder = last }) => {
    const follows = sortOrder >= last;
    last = sortOrder;
    return follows;
  });
  if (isInOrder) return messages;
  last = -1;
  const places = messages.map((message) => {
    last = message.sortOrder ?? last;
    return { message, place: last };
  });
  return places.sort((a, b) => a.place - b.place).map(({ message }) => message);
}
