import { isPlainObject, truncateToolResult, tryParseJson } from '../json';
import type { MessagePart } from './ChatMessage';
import { picturesInAnswer, toCallEnd } from './callEnd';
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
  for await (const event of readStreamChunks(stream)) {
    const chunk = mapAgentStreamEvent(event);
    if (chunk?.type === 'text') texts.push(chunk.content ?? '');
  }
  return texts.join('');
}

/**
 * The chunk for one event of an agent's stream, long results cut; nothing for what no chat shows. What asks or ends is
 * the business of who reads the stream.
 */
export function mapAgentStreamEvent(event: unknown): StreamChunk | undefined {
  if (!isAgentEvent(event)) return undefined;
  const { type } = event;
  const payload = isPlainObject(event.payload) ? event.payload : {};
  const toolName = toOptionalString(payload.toolName) || 'unknown';
  const toolCallId = toOptionalString(payload.toolCallId)?.trim() || undefined;
  switch (type) {
    case 'text-delta': {
      const content = toOptionalString(payload.text);
      return content ? { type: 'text', content } : undefined;
    }
    case 'text-taken-back':
      return { type, content: toOptionalString(payload.text) };
    case 'tool-call':
      return { type, toolName, toolCallId, content: toDisplayText(payload.args ?? {}) };
    case 'tool-result': {
      const end = toCallEnd(payload.status);
      const pictures = picturesInAnswer(payload.result);
      return {
        type,
        toolName,
        toolCallId,
        content: truncateToolResult(toDisplayText(payload.result ?? {})),
        ...(end && { end }),
        ...(pictures.length > 0 && { pictures }),
      };
    }
    case 'error':
      return { type, content: extractStreamErrorMessage(event) ?? UNKNOWN_STREAM_ERROR };
    default:
      return toGatewayNotice(event);
  }
}

export const UNKNOWN_STREAM_ERROR = 'Unknown streaming error';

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
  return (
    error === UNKNOWN_STREAM_ERROR && parts.some((part) => part.type === 'tool-result' && saysSuccess(part))
  );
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

/** Texts as they are, everything else as JSON where that is possible. */
function toDisplayText(value: unknown): string {
  if (typeof value === 'string') return value;
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}
