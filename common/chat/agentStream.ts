import { isPlainObject, truncateToolResult, tryParseJson } from '../json';
import type { MessagePart, StoredToolCall } from './ChatMessage';
import { toGatewayNotice } from './gatewayTrouble';
import type { StreamChunk } from './StreamChunk';

// From the events of an agent's stream to the chunks and parts of a chat.

/** What the agents' layer streams, as far as it is read here. */
interface AgentEvent {
  type: string;
  payload?: unknown;
}

/** One event at a time, until the stream ends or the signal is set. */
export async function* readStreamChunks<Event>(
  stream: ReadableStream<Event>,
  signal?: AbortSignal,
): AsyncGenerator<Event, void, undefined> {
  const reader = stream.getReader();
  const cancel = () => void reader.cancel().catch(() => {});
  signal?.addEventListener('abort', cancel, { once: true });
  try {
    while (!signal?.aborted) {
      const { done, value } = await reader.read();
      if (done || signal?.aborted) return;
      yield value;
    }
  } finally {
    signal?.removeEventListener('abort', cancel);
    reader.releaseLock();
  }
}

/** Everything an agent says in its stream. */
export async function collectStreamText(stream: ReadableStream<unknown>): Promise<string> {
  const texts: string[] = [];
  for await (const event of readStreamChunks(stream)) mapAgentStreamEvent(event, texts, [], new Map());
  return texts.join('');
}

/**
 * The chunk for one event of an agent's stream; nothing for what no chat shows. Fills the caller's lists on the way.
 * Approvals are the caller's own affair.
 */
export function mapAgentStreamEvent(
  event: unknown,
  texts: string[],
  parts: MessagePart[],
  toolCalls: Map<string, StoredToolCall>,
): StreamChunk | undefined {
  if (!isAgentEvent(event)) return undefined;
  const payload = isPlainObject(event.payload) ? event.payload : {};
  const toolName = toOptionalString(payload.toolName) || 'unknown';
  switch (event.type) {
    case 'text-delta': {
      const content = toOptionalString(payload.text) ?? '';
      texts.push(content);
      parts.push({ type: 'text', content });
      return { type: 'text', content };
    }
    case 'tool-call': {
      const content = stringifyForDisplay(payload.args);
      const toolCallId = toOptionalString(payload.toolCallId) ?? crypto.randomUUID();
      toolCalls.set(toolCallId, { id: toolCallId, name: toolName, input: content, status: 'running' });
      parts.push({ type: 'tool-call', content, toolName, toolCallId, status: 'running' });
      return { type: 'tool-call', content, toolName, toolCallId };
    }
    case 'tool-result': {
      const content = truncateToolResult(stringifyForDisplay(payload.result));
      const toolCallId = toOptionalString(payload.toolCallId)?.trim() || undefined;
      if (toolCallId) completeCall(toolCallId, content, parts, toolCalls);
      parts.push({ type: 'tool-result', content, toolName, toolCallId, status: 'complete' });
      return { type: 'tool-result', content, toolName, toolCallId };
    }
    case 'error':
      return { type: 'error', content: extractStreamErrorMessage(event) ?? UNKNOWN_ERROR };
    default:
      return toGatewayNotice(event);
  }
}

function completeCall(
  id: string,
  output: string,
  parts: MessagePart[],
  toolCalls: Map<string, StoredToolCall>,
): void {
  const call = toolCalls.get(id);
  if (call) toolCalls.set(id, { ...call, status: 'complete', output });
  parts.forEach((part, at) => {
    if (part.type === 'tool-call' && part.toolCallId === id) parts[at] = { ...part, status: 'complete' };
  });
}

const UNKNOWN_ERROR = 'Unknown streaming error';

/** What an "error" event says, in whichever of its fields it says it. */
export function extractStreamErrorMessage(event: unknown): string | undefined {
  if (!isPlainObject(event)) return undefined;
  const payload = isPlainObject(event.payload) ? event.payload : {};
  for (const value of [payload.error, payload.message, event.error, event.message]) {
    const text = isNonNullObject(value) ? (value as { message?: unknown }).message : value;
    if (typeof text === 'string' && text.trim()) return text;
  }
  return undefined;
}

/** A stream may break off without a reason after the work was done: a tool has reported success by then. */
export function isBenignStreamError(error: string, parts: readonly MessagePart[]): boolean {
  return error === UNKNOWN_ERROR && parts.some((part) => part.type === 'tool-result' && saysSuccess(part));
}

function saysSuccess({ content }: MessagePart): boolean {
  const result = tryParseJson(content);
  return isPlainObject(result) && result.success === true;
}

function isAgentEvent(value: unknown): value is AgentEvent {
  return isPlainObject(value) && typeof value.type === 'string';
}

/** Lists count too. */
function isNonNullObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null;
}

function toOptionalString(value: unknown): string | undefined {
  return value === undefined || value === null ? undefined : String(value);
}

/** Texts as they are, everything else as indented JSON where that is possible. */
function stringifyForDisplay(value: unknown): string {
  if (value === undefined) return '';
  if (typeof value === 'string') return value;
  try {
    return JSON.stringify(value, null, 2) ?? String(value);
  } catch {
    return String(value);
  }
}
