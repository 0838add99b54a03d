export { type ChatMatch, type ChatReply, type ChatRequest, messageText } from './ChatScript';
export { GatewayDouble, isSound, type MediaMakers } from './GatewayDouble';
export type { GatewayLimits } from './limits';
export { type GatewayJob, pollAnswer } from './TaskScript';
