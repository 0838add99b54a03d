import { MESSAGE_CONTENT_LIMIT, truncateText } from '../json';
import type { MessagePart } from './ChatMessage';

/** Stands in an orchestrator reply that still waits in the run queue. */
export const ORCHESTRATOR_QUEUE_MARKER = '__orchestrator_queue__';

/** Tools that ask the user to confirm; a reply that goes on after them has had its answer. */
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
export function normalizeMessageParts(parts: readonly MessagePart[]): MessagePart[] {
  const normalized = parts.map((part) => ({ ...part, content: cutOnce(part.content ?? '') }));
  let openCall: MessagePart | undefined;
  for (const part of normalized) {
    if (part.type === 'tool-call') {
      part.status ??= 'running';
      openCall = part;
    } else if (part.type === 'tool-result' && openCall) {
      openCall.status = 'complete';
      openCall = undefined;
    }
  }

  const lastText = normalized.findLastIndex((part) => part.type === 'text' && part.content.trim() !== '');
  for (const part of normalized.slice(0, Math.max(lastText, 0))) {
    if (part.type === 'tool-call' && CONFIRMATION_TOOL_NAMES.includes(part.toolName ?? '')) {
      part.status = 'complete';
    }
  }
  return normalized;
}

/** A text that was cut before is a little longer than the limit, and must not lose its note. */
function cutOnce(text: string): string {
  if (text.length <= MESSAGE_CONTENT_LIMIT) return text;
  const rest = text.slice(MESSAGE_CONTENT_LIMIT, MESSAGE_CONTENT_LIMIT + 100);
  return /^\n\n… \(truncated, [^()]+ chars total\)$/.test(rest) ? text : truncateText(text);
}

/** For a reply that has ended: no tool call is left running. */
export function completePendingToolCalls(parts: readonly MessagePart[]): MessagePart[] {
  return parts.map((part) => (part.type === 'tool-call' ? { ...part, status: 'complete' } : part));
}
