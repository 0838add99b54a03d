export { type ChatAgents, createChatServices } from './createChatServices';
export { describeActiveSkills } from './describeActiveSkills';
export { explainCutText } from './explainCut';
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
export type { ChatServices } from './requests/ChatServices';
export { enqueueMessage } from './requests/enqueueMessage';
export { registerChatHandlers } from './requests/registerChatHandlers';
export { isForegroundProject, isInSight } from './runs/foregroundProject';
export { projectMediaActivityService } from './runs/ProjectMediaActivityService';
export type {
  OrchestratorRunRequest,
  ProjectOrchestratorRunService,
  RunFinishedEvent,
} from './runs/ProjectOrchestratorRunService';
export { notifyOrchestratorRunFinished } from './runs/runNotices';
export type { AgentAccess } from './sessions/agentAccess';
export { ChatService } from './sessions/ChatService';
export { withTheirPictures } from './sessions/forgetPictures';
export { type GenerateTextRequest, type GenerateTextResult, generateText } from './sessions/generateText';
export { readUserWords } from './sessions/readUserWords';
export { agentStatusTracker } from './status/AgentStatusTracker';
export { registerAgentStatusHandlers } from './status/registerAgentStatusHandlers';
export { tellPage } from './supervisor/delegation/canvasNotes';
export { attachFile } from './supervisor/delegation/texts';
export { describePictures } from './supervisor/describePictures';
export { keepApproval } from './supervisor/openApprovals';
export { tellWhoPays } from './tellWhoPays';
export { dispatchWorkflow, type WorkflowServices } from './workflows/dispatchWorkflow';
export { STEP_START_KIND } from './workflows/mapWorkflowStreamEvent';
export { mapWorkflowSnapshotStatus, reconcileWorkflowRuns } from './workflows/reconcileWorkflowRuns';
export type { WorkflowIndex, WorkflowRunIndexEntry } from './workflows/WorkflowIndex';
export { type ActiveWorkflowRelay, WorkflowRelays } from './workflows/WorkflowRelays';
