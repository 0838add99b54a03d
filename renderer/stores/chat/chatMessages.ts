import type { ChatMessage, MessagePart } from '../../../common/chat';

/** What a message says: its text parts, without the tools it used. */
export function getMessageText({ parts, content }: Pick<ChatMessage, 'parts' | 'content'>): string {
  if (!parts?.length) return content.trim();
  return parts
    .filter(({ type }) => type === 'text')
    .map((part) => part.content)
    .join('')
    .trim();
}

/** The parts to show: a message may have its text beside them, or alone. */
export function getDisplayParts({ parts, content }: Pick<ChatMessage, 'parts' | 'content'>): MessagePart[] {
  const hasText = parts?.some((part) => part.type === 'text' && part.content.trim());
  if (parts?.length && (hasText || !content.trim())) return parts;
  return [...(content.trim() ? [{ type: 'text' as const, content }] : []), ...(parts ?? [])];
}

/** Whether the message is the work of an agent in a workflow, and not the orchestrator's own. */
export function isWorkflowSubAgentId(agentId: string | undefined): boolean {
  return !!agentId && agentId !== 'orchestrator' && agentId !== 'supervisor';
}

/** A message that only says that the agents' memory was condensed. It answers nothing. */
export function isMemoryNotice({ parts, content }: ChatMessage): boolean {
  return !content && !!parts?.length && parts.every(({ type }) => type === 'context-memory-notice');
}

export function hasErrorOrWarningPart(parts: readonly MessagePart[] | undefined): boolean {
  return parts?.some(({ type }) => type === 'error' || type === 'warning') ?? false;
}

/** The tool calls that still wait for a result, oldest first. Results without an id come in the order of their calls. */
export function listPendingToolNames(parts: readonly MessagePart[]): string[] {
  const waiting: MessagePart[] = [];
  for (const part of parts) {
    const { type, status, toolCallId } = part;
    if (type === 'tool-call' && status !== 'complete') waiting.push(part);
    if (type !== 'tool-result') continue;
    const at = waiting.findIndex((call) => !call.toolCallId || !toolCallId || call.toolCallId === toolCallId);
    if (at >= 0) waiting.splice(at, 1);
  }
  return waiting.map(({ toolName }) => toolName ?? 'unknown');
}

/** Whether a reply ended while tools were at work. One that has finished properly never did. */
export function analyzeToolCallInterruption(parts: readonly MessagePart[], hasFinished = false) {
  const total = hasFinished ? 0 : parts.filter(({ type }) => type === 'tool-call').length;
  const pending = total === 0 ? [] : listPendingToolNames(parts);
  return { interrupted: pending.length > 0, completed: total - pending.length, total, pending };
}

/**
 * One message out of its stored copy and the copy this window holds, of which the longer is further on.
 * The window's own copy is given back when nothing changes, so that its view is not drawn anew.
 */
export function mergeMessageCopy(stored: ChatMessage, live: ChatMessage): ChatMessage {
  const hasMoreParts = countMessageParts(live) > countMessageParts(stored);
  const saysMore = countLetters(live) > countLetters(stored);
  const isStreaming = !hasErrorOrWarningPart(stored.parts) && !hasErrorOrWarningPart(live.parts);
  const content = live.content || stored.content;
  let merged = stored;
  if (live.isStreaming) {
    // While a text grows its stored copy is some moments behind, with as many parts.
    const isAhead = hasMoreParts || saysMore;
    const { gatewayTrouble } = live;
    merged = { ...stored, isStreaming, gatewayTrouble, ...(isAhead && { parts: live.parts, content }) };
  } else if (hasMoreParts || saysMore) {
    merged = { ...stored, parts: live.parts?.length ? live.parts : stored.parts, content };
  }
  if (!isSameCopy(merged, live)) return merged;
  return live.sortOrder === stored.sortOrder ? live : { ...live, sortOrder: stored.sortOrder };
}

function countMessageParts({ parts, content }: ChatMessage): number {
  return parts?.length || (content ? 1 : 0);
}

/** Of what shows. Beside the parts an agent's finished message has only the summary of its words. */
function countLetters({ parts, content }: ChatMessage): number {
  if (!parts?.length) return content.length;
  return parts.reduce((sum, part) => sum + (part.type === 'text' ? part.content.length : 0), 0);
}

function isSameCopy(a: ChatMessage, b: ChatMessage): boolean {
  return (
    a.content === b.content &&
    !!a.isStreaming === !!b.isStreaming &&
    !!a.isInterrupted === !!b.isInterrupted &&
    hasSameParts(a.parts, b.parts)
  );
}

function hasSameParts(a: MessagePart[] | undefined, b: MessagePart[] | undefined): boolean {
  if (a === b) return true;
  if (a?.length !== b?.length) return false;
  return (a ?? []).every((part, index) => {
    const other = b?.[index];
    return (['type', 'content', 'toolName', 'status'] as const).every(
      (field) => part[field] === other?.[field],
    );
  });
}

/** The stored messages, followed by those that only this window knows yet. */
export function mergeMessagesById(
  stored: readonly ChatMessage[],
  live: readonly ChatMessage[],
): ChatMessage[] {
  return mergeInOrderOf(stored, live, (base, copy) => mergeMessageCopy(base, copy));
}

/** The window's messages with what was stored since; the very list when there is nothing new. */
export function appendMessageDelta(live: ChatMessage[], delta: readonly ChatMessage[]): ChatMessage[] {
  if (delta.length === 0) return live;
  return mergeInOrderOf(live, delta, (copy, stored) => mergeMessageCopy(stored, copy));
}

function mergeInOrderOf(
  base: readonly ChatMessage[],
  added: readonly ChatMessage[],
  merge: (base: ChatMessage, added: ChatMessage) => ChatMessage,
): ChatMessage[] {
  const left = new Map(added.map((message) => [message.id, message]));
  const merged = base.map((message) => {
    const match = left.get(message.id);
    left.delete(message.id);
    return match ? merge(message, match) : message;
  });
  return [...merged, ...left.values()];
}
