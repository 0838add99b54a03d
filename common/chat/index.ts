export type { ChatMessage, ChatSession, MessagePart, MessagePartType, StoredToolCall } from './ChatMessage';
export {
  applyQueueMarker,
  completePendingToolCalls,
  isQueueMarker,
  normalizeMessageParts,
  ORCHESTRATOR_QUEUE_MARKER,
} from './messageParts';
