export { backfillPhaseMilestones, readDiskMilestoneParts } from './history/backfillPhaseMilestones';
export {
  ChatSessionReadWorkerClient,
  chatSessionReadWorkerClient,
} from './history/ChatSessionReadWorkerClient';
export { ChatSessionWriter } from './history/ChatSessionWriter';
export {
  type ChatReadOps,
  type ChatReadResult,
  rowToChatMessage,
  runChatSessionReadOp,
} from './history/chatSessionReadLogic';
export { PersistScheduler } from './history/PersistScheduler';
export { readChatSessions } from './history/readChatSessions';
export { agentStatusTracker } from './status/AgentStatusTracker';
export { registerAgentStatusHandlers } from './status/registerAgentStatusHandlers';
