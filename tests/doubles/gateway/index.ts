export { type ChatMatch, type ChatReply, type ChatRequest, messageText } from './ChatScript';
export { GatewayDouble } from './GatewayDouble';
export { type GatewayJob, pollAnswer } from './TaskScript';
