export type { ChatMessage, ChatSession, MessagePart, MessagePartType, StoredToolCall } from './ChatMessage';
export * from './messageParts';
export type * from './ProjectRunState';
export * from './phaseMilestones';
