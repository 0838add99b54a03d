import { type ChatMessage, endsStream, type StreamChunk } from '../../../common/chat';
import {
  type ChatSessionFacts,
  type ChatStoreAccess,
  messagesOfStage,
  type WorkflowChunk,
  withStageMessages,
  withStreamingStage,
} from './chatSessionFacts';
import { applyStreamChunks, newWorkflowReply } from './foldStream';
import { createStreamBatcher, type StreamBatcher } from './streamBatcher';

/** A reply that streams into the chat of a stage. */
export interface FollowedReply {
  stageId: string;
  messageId: string;
  /** Makes its message when the chat has none. Without it a reply whose message is gone stays away. */
  begin?(): ChatMessage;
  /** A chat with one agent alone: nobody stops or waits for it, so its stage does not count as at work. */
  isAside?: boolean;
}

export function agentReplyOf(event: WorkflowChunk): FollowedReply {
  const { stageId, messageId } = event;
  return { stageId, messageId, begin: () => newWorkflowReply(event) };
}

/** What the store knows after more of a reply. */
export function withReplyChunks(
  chat: ChatSessionFacts,
  { stageId, messageId, begin, isAside }: FollowedReply,
  chunks: readonly StreamChunk[],
): Partial<ChatSessionFacts> {
  const before = messagesOfStage(chat, stageId);
  const isMissing = begin && !before.some(({ id }) => id === messageId);
  const messages = isMissing ? [...before, begin()] : before;
  return {
    ...withStageMessages(chat, stageId, applyStreamChunks(messages, messageId, chunks)),
    ...(!isAside && withStreamingStage(chat, stageId, !chunks.some(endsStream))),
  };
}

/** Follows every reply that streams, whoever writes it: each grows in the chat of its stage, a frame at a time. */
export function createLiveReplies({ set }: ChatStoreAccess) {
  /** By message id. */
  const streams = new Map<string, StreamBatcher>();

  return {
    hear(reply: FollowedReply, chunk: StreamChunk): void {
      const { messageId } = reply;
      const stream =
        streams.get(messageId) ??
        createStreamBatcher((chunks) => set((chat) => withReplyChunks(chat, reply, chunks)));
      streams.set(messageId, stream);
      stream.push(chunk);
      if (endsStream(chunk)) streams.delete(messageId);
    },
    /** Shows at once what has come by now. */
    settle(): void {
      for (const stream of streams.values()) stream.flushSync();
    },
    /** Drops what has come of these replies and is not shown yet, or of all: somebody brings them whole. */
    drop(messageIds: Iterable<string | null> = [...streams.keys()]): void {
      for (const id of messageIds) {
        if (!id) continue;
        streams.get(id)?.cancel();
        streams.delete(id);
      }
    },
  };
}
