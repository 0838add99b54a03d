import { type StreamChunk, toGatewayNotice } from '../../../common/chat';
import { textOf, truncateToolResult } from '../../../common/json';
import type { StreamEvent } from '../../../platform/agents';

/** What an agent says or does, as the chat shows it; nothing for its other events. Long results are cut. */
export function toStreamChunk(event: StreamEvent): StreamChunk | undefined {
  const { type, payload } = event;
  const toolName = textOf(payload.toolName) ?? 'unknown';
  const toolCallId = textOf(payload.toolCallId);
  switch (type) {
    case 'text-delta': {
      const content = textOf(payload.text);
      return content ? { type: 'text', content } : undefined;
    }
    case 'tool-call':
      return { type, toolName, toolCallId, content: toJsonText(payload.args) };
    case 'tool-result':
      return { type, toolName, toolCallId, content: truncateToolResult(toJsonText(payload.result)) };
    default:
      return toGatewayNotice(event);
  }
}

export function toJsonText(value: unknown): string {
  return JSON.stringify(value ?? {}) ?? '{}';
}
