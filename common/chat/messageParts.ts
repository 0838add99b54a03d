import { MESSAGE_CONTENT_LIMIT, truncateText } from '../json';
import type { MessagePart } from './ChatMessage';

/** Stands in an orchestrator reply that still waits in the run queue. */
export const ORCHESTRATOR_QUEUE_MARKER = '__orchestrator_queue__';

/** The state of an answer that only lets the run go on, and holds no words of the user. */
export const APPROVED = 'approved';

/** Tools that ask the user to confirm. */
const CONFIRMATION_TOOL_NAMES = ['confirm_creative_choices', 'confirm_short_drama_adaptation'];

export function isQueueMarker(part: MessagePart): boolean {
  return part.type === 'data-progress' && part.content === ORCHESTRATOR_QUEUE_MARKER;
}

/** The parts with the queue marker set or taken away; nothing when no part is left. */
export function applyQueueMarker(
  parts: MessagePart[] | undefined,
  queued: boolean,
): MessagePart[] | undefined {
  const others = (parts ?? []).filter((part) => !isQueueMarker(part));
  if (queued) {
    return [...others, { type: 'data-progress', content: ORCHESTRATOR_QUEUE_MARKER, status: 'queued' }];
  }
  return others.length > 0 ? others : undefined;
}

/** The normal form of a stored part list: long contents cut, tool calls marked as far as their results show. */
export function normalizeMessageParts(parts: MessagePart[] | undefined): MessagePart[] | undefined {
  if (!parts?.length) return parts;
  return completeAnsweredConfirmCalls(markToolCalls(truncateLongPartContents(parts)));
}

/** What was said is to be read, and a script can be long; of a tool's result the beginning says enough. */
const LONGEST_TEXT = 200_000;

export function truncateLongPartContents(parts: readonly MessagePart[]): MessagePart[] {
  return parts.map((part) => {
    const { type, content } = part;
    if (typeof content !== 'string') return part;
    const shown = truncateText(content, type === 'text' ? LONGEST_TEXT : MESSAGE_CONTENT_LIMIT);
    return shown === content ? part : { ...part, content: shown };
  });
}

export function isTruncatedContent(text: string): boolean {
  return text.includes('… (truncated,') && text.includes('chars total)');
}

/** A result belongs to the call of its id, or without one to the call before it. */
function markToolCalls(parts: readonly MessagePart[]): MessagePart[] {
  const calls = new Map<string, MessagePart>();
  let openCall: MessagePart | undefined;
  return parts.map((part) => {
    const { toolCallId: id = '' } = part;
    if (part.type === 'tool-call') {
      openCall = { ...part, status: part.status ?? 'running' };
      if (id) calls.set(id, openCall);
      return openCall;
    }
    if (part.type !== 'tool-result') return part;
    const call = calls.get(id) ?? openCall;
    if (call) call.status = 'complete';
    if (call === openCall) openCall = undefined;
    return part;
  });
}

/** The user answers these tools in words: a reply that goes on with a text has had its answer. */
export function completeAnsweredConfirmCalls(parts: readonly MessagePart[]): MessagePart[] {
  const lastText = parts.findLastIndex(({ type, content }) => type === 'text' && !!content?.trim());
  return parts.map((part, at) =>
    at < lastText && part.type === 'tool-call' && isInteractiveConfirmTool(part.toolName)
      ? { ...part, status: 'complete' }
      : part,
  );
}

export function isInteractiveConfirmTool(toolName: string | undefined): boolean {
  return CONFIRMATION_TOOL_NAMES.includes(toolName ?? '');
}

/** For a reply that has ended: no tool call is left running. */
export function completePendingToolCalls(parts: readonly MessagePart[]): MessagePart[] {
  return parts.map((part) => (part.type === 'tool-call' ? { ...part, status: 'complete' } : part));
}
