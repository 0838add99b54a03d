import type { ChatMessage, MessagePart } from './ChatMessage';
import { gatewayTroubleAfter } from './gatewayTrouble';
import { appendStreamChunk } from './mergeMessagePart';
import { completePendingToolCalls } from './messageParts';
import type { StreamChunk } from './StreamChunk';

/** What changes of a message while its reply streams. */
export type GrowingReply = Pick<
  ChatMessage,
  'content' | 'parts' | 'isStreaming' | 'gatewayTrouble' | 'streamSuperseded'
>;

const STREAM_ERROR = 'Stream error';

export function endsStream({ type }: StreamChunk): boolean {
  return type === 'done' || type === 'error';
}

/** A reply after one more chunk of its stream. Whoever follows a reply, in any process, lets it grow by this. */
export function growReply<Reply extends GrowingReply>(reply: Reply, chunk: StreamChunk): Reply {
  const { content = '' } = chunk;
  const parts = partsOf(reply);
  switch (chunk.type) {
    case 'done':
      return {
        ...reply,
        isStreaming: false,
        streamSuperseded: reply.streamSuperseded || chunk.doneReason === 'superseded',
        parts: reply.parts && completePendingToolCalls(reply.parts),
      };
    case 'stream-notice':
      return { ...reply, gatewayTrouble: gatewayTroubleAfter(reply.gatewayTrouble, chunk) };
    case 'error': {
      const reason = chunk.code || content || STREAM_ERROR;
      const part: MessagePart = { type: 'error', content: reason, status: 'failed' };
      // Not as the reply's text as well: it would be told twice.
      return { ...reply, isStreaming: false, parts: [...parts, part] };
    }
    case 'text':
      if (!content) return reply;
      return { ...reply, content: reply.content + content, parts: appendStreamChunk(parts, chunk) };
    case 'text-taken-back': {
      const last = parts.at(-1);
      const isLast = content && last?.type === 'text' && last.content.endsWith(content);
      if (!isLast || !reply.content.endsWith(content)) return reply;
      const rest = { ...last, content: last.content.slice(0, -content.length) };
      return {
        ...reply,
        content: reply.content.slice(0, -content.length),
        parts: [...parts.slice(0, -1), ...(rest.content ? [rest] : [])],
      };
    }
    // What the agents' memory has condensed is stored as a message of its own.
    case 'context-memory-notice':
      return reply;
    case 'warning':
      return { ...reply, parts: appendStreamChunk(parts, chunk) };
    default:
      return { ...reply, isStreaming: true, parts: appendStreamChunk(parts, chunk) };
  }
}

/** Older messages have their text beside the parts only. */
function partsOf({ parts, content }: GrowingReply): MessagePart[] {
  if (parts?.length) return parts;
  return content ? [{ type: 'text', content }] : [];
}
