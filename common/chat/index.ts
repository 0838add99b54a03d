export type { ChatMessage, ChatSession, MessagePart, MessagePartType, StoredToolCall } from './ChatMessage';
export {
  applyQueueMarker,
  completePendingToolCalls,
  isQueueMarker,
  normalizeMessageParts,
  ORCHESTRATOR_QUEUE_MARKER,
} from './messageParts';
export { MESSAGE_CONTENT_LIMIT, truncateText, truncateToolResultForStorage } from './truncateText';
