export {
  type EnqueueAnswer,
  enqueueForNode,
  lastToolOrderOf,
  paidOrderOf,
  resumeForNode,
} from './enqueueForNode';
export { isLostAnswer, isPassingStatus, LostAnswer, ServiceLocked } from './isLostAnswer';
export { listNodesBeingOrdered, whileOrdering } from './nodesBeingOrdered';
export { isTooEarly } from './PaidOrder';
export type { TaskQueueUpdate } from './QueueUpdates';
export {
  type RemoteJob,
  type RemoteTaskHandler,
  type RunTaskHandler,
  type TaskHandler,
  type TaskPollResult,
  TaskRejected,
  type TaskRunContext,
} from './TaskHandler';
export { type EnqueueOptions, TaskQueueService, taskQueueService } from './TaskQueueService';
export type { TaskQueueFilter } from './TaskTable';
