export { type ChatMatch, type ChatReply, type ChatRequest, messageText } from './ChatScript';
export { GatewayDouble, isSound, type MediaMakers } from './GatewayDouble';
export { type GatewayJob, pollAnswer } from './TaskScript';
