import type { CallEnd, MessagePart, MessagePartType } from './ChatMessage';

/** What a reply is made of, and what is said about it on the way. */
export type StreamChunkType =
  | Exclude<MessagePartType, 'data-progress'>
  /** Its text was told last, and was only a thought of the model. */
  | 'text-taken-back'
  | 'stream-notice'
  | 'done';

/** What ends an orchestrator run other than its own last word. */
export const STREAM_IDLE_TIMEOUT = 'STREAM_IDLE_TIMEOUT';
export const INCOMPLETE_DELEGATION = 'INCOMPLETE_DELEGATION';
export const STREAM_INCOMPLETE_WARNING = 'STREAM_INCOMPLETE_WARNING';

/** One step of a chat that streams, as the windows receive it. */
export interface StreamChunk {
  type: StreamChunkType;
  /** The piece of text, or what the kind holds as JSON text. */
  content?: string;
  toolName?: string;
  toolCallId?: string;
  /** Of a tool's result, as the part has them. */
  end?: CallEnd;
  pictures?: string[];
  /** Of an answer of the user, as the part has them. */
  question?: string;
  saidAt?: string;
  /** Of a milestone. */
  stageStatus?: string;
  /** Of a notice, and of an answer of the user. */
  status?: string;
  /** On the error or warning that ends an orchestrator run. */
  code?: string;
  /** On a direct agent chat: the stage that the window asked with. */
  stage?: string;
  /** On the "done" of a workflow message. */
  doneReason?: 'complete' | 'superseded';
}

/** The part that shows and stores a chunk; "done" and notices of the stream itself leave none. */
export function toUiStreamChunk(chunk: StreamChunk): MessagePart | undefined {
  const { type, content = '', toolName, toolCallId } = chunk;
  switch (type) {
    case 'done':
    case 'stream-notice':
    case 'text-taken-back':
      return undefined;
    case 'text':
      return { type, content };
    case 'tool-call':
      return { type, content, toolName, toolCallId, status: 'running' };
    case 'tool-result': {
      const { end, pictures } = chunk;
      const more = { ...(end && { end }), ...(pictures && { pictures }) };
      return { type, content, toolName, toolCallId, status: 'complete', ...more };
    }
    case 'tool-approval':
      return { type, content, toolName, toolCallId, status: 'pending' };
    case 'user-decision': {
      const { status = 'complete', question, saidAt } = chunk;
      return { type, content, toolCallId, status, question, saidAt };
    }
    case 'phase-milestone':
      return { type, content, status: chunk.stageStatus };
    case 'context-memory-notice':
      return { type, content, status: 'complete' };
    case 'zeravuraru-render-ready':
      return { type, content, status: chunk.status ?? 'complete' };
    case 'warning':
      return { type, content: chunk.code ?? content };
    default:
      return { type: 'error', content: content || 'Stream error' };
  }
}
