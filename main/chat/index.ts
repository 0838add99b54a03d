export { ChatSessionWriter } from './history/ChatSessionWriter';
export { chatSessionReadWorkerClient, readChatSessions } from './history/chatSessionReader';
export { PersistScheduler } from './history/PersistScheduler';
export { type ChatReadOps, type ChatReadResult, runChatSessionReadOp } from './history/readChatHistory';
export { agentStatusTracker } from './status/AgentStatusTracker';
export { registerAgentStatusHandlers } from './status/registerAgentStatusHandlers';
