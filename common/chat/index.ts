export * from './agentStream';
export * from './autoApproval';
export type {
  ChatMessage,
  ChatSession,
  GatewayTrouble,
  MessagePart,
  MessagePartType,
  StoredToolCall,
} from './ChatMessage';
export { hasCallFailed, pathNamedIn } from './callEnd';
export * from './contextUsage';
export * from './explainModelError';
export * from './gatewayTrouble';
export * from './growReply';
export * from './mergeMessagePart';
export * from './messageParts';
export * from './notices';
export type * from './ProjectRunState';
export type * from './ProjectRunSync';
export * from './phaseMilestones';
export type * from './runQuestions';
export * from './StreamChunk';
export type * from './SupervisorStreamEvent';
export { formatSuspendPayloadText } from './suspendText';
export { toolTitle } from './toolTitle';
