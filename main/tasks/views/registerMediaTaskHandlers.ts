import { type AnswerOf, type AskOf, IPC_CHANNELS, ipcFail } from '../../../bridge';
import {
  isMediaQueueTaskType,
  type MediaTaskItem,
  mediaTaskTypeLabel,
  toMediaTaskItem,
} from '../../../common/tasks';
import { answer, registerIpcHandler } from '../../requests';
import { enqueueForNode, taskQueueService } from '../queue';
import { broadcastMediaTaskQueue } from './broadcasts';
import { followQueue } from './followQueue';
import { registerQueueRequests } from './registerQueueRequests';

const channels = IPC_CHANNELS.mediaTask;

/** What windows may ask about media tasks, and their list after every change. */
export function registerMediaTaskHandlers(): void {
  registerQueueRequests(channels);
  registerIpcHandler(channels.getQueue, answer('Failed to list media tasks', listMediaTasks));
  registerIpcHandler(channels.retry, answer('Failed to retry the task', retryMediaTask));
  listed = followQueue(broadcastMediaTaskQueue, toMediaTaskItem);
}

let listed: () => MediaTaskItem[] = () => [];

/** Newest first. */
function listMediaTasks(ask: AskOf<'mediaTask:getQueue'>): AnswerOf<'mediaTask:getQueue'> {
  const { projectId, status = [], offset = 0, limit } = ask ?? {};
  const tasks = listed()
    .filter((item) => projectId === undefined || item.projectId === projectId)
    .sort((first, second) => second.createdAt - first.createdAt)
    .filter((item) => status.length === 0 || status.includes(item.status));
  return { success: true, tasks: tasks.slice(offset, limit === undefined ? undefined : offset + limit) };
}

/** Enqueues the same work anew, or what is left of it when it is paid for; the old task stays as it is. */
async function retryMediaTask({ taskId }: AskOf<'mediaTask:retry'>): Promise<AnswerOf<'mediaTask:retry'>> {
  const task = taskQueueService.getTaskById(taskId);
  if (!task || !isMediaQueueTaskType(task.type)) return ipcFail('Task not found');
  const { refusal, paid } = taskQueueService.planRetry(task);
  if (refusal) return ipcFail(refusal);
  const text = (value: unknown, fallback: string) => (typeof value === 'string' ? value : fallback);
  const args = {
    ...task.args,
    source: text(task.args.source, 'canvas'),
    nodeId: text(task.args.nodeId, ''),
    label: text(task.args.label, mediaTaskTypeLabel(task.type)),
  };
  return enqueueForNode(task.type, args, () => args, { paid });
}
