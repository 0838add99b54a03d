/*
 * Answers the windows' requests about media tasks: listing, cancelling, deleting, resuming and
 * retrying. The plain list comes from memory, where `followQueue` keeps it and sends it to the
 * windows after changes; only a request that wants deleted tasks reads the queue itself. A retry
 * runs under a lock for its task, passes several checks and ends in `enqueueForNode`, which makes
 * a new task.
 */
import { type AnswerOf, type AskOf, IPC_CHANNELS, ipcFail } from '../../../bridge';
import { isToolProject } from '../../../common/generation';
import { textOf } from '../../../common/json';
import { findEpisode } from '../../../common/series';
import {
  type BackgroundTask,
  isMediaQueueTaskType,
  type MediaTaskItem,
  mediaTaskTypeLabel,
  toMediaTaskItem,
  UNFINISHED,
} from '../../../common/tasks';
import { withKeyedLock } from '../../../platform/files';
import { readProjectIfNotDeleted } from '../../projects';
import { answer, registerIpcHandler, translateMain } from '../../requests';
import { enqueueForNode, listNodesBeingOrdered, taskQueueService } from '../queue';
import { broadcastMediaTaskQueue } from './broadcasts';
import { followQueue } from './followQueue';
import { registerQueueRequests } from './registerQueueRequests';

const channels = IPC_CHANNELS.mediaTask;

/** What windows may ask about media tasks, and their list after every change. */
export function registerMediaTaskHandlers(): void {
  // Given no list, this leaves `getQueue` alone, which is registered below with paging and a
  // filter by state.
  registerQueueRequests(channels);
  registerIpcHandler(channels.getQueue, answer('Failed to list media tasks', listMediaTasks));
  registerIpcHandler(channels.retry, answer('Failed to retry the task', retryMediaTask));
  listed = followQueue(broadcastMediaTaskQueue, toMediaTaskItem);
}

/**
 * Empty until the handlers are registered. Looked up at each request, so that a later registration
 * counts at once.
 */
let listed: () => MediaTaskItem[] = () => [];

/** Newest first. */
function listMediaTasks(ask: AskOf<'mediaTask:getQueue'>): AnswerOf<'mediaTask:getQueue'> {
  const { projectId, status = [], offset = 0, limit, withDeleted } = ask ?? {};
  const stored = () =>
    taskQueueService.getQueue({ projectId }).flatMap((task) => toMediaTaskItem(task) ?? []);
  // The list in memory leaves deleted tasks out, hence the second source. Paging comes after all
  // filters: an offset of 20 with a limit of 10 gives the matches 21 to 30.
  const tasks = (withDeleted ? stored() : listed())
    .filter((item) => projectId === undefined || item.projectId === projectId)
    .sort((first, second) => second.createdAt - first.createdAt)
    .filter((item) => status.length === 0 || status.includes(item.status));
  // Narrowed by project only, not by state or page: these nodes have no stored task yet.
  const ordering = listNodesBeingOrdered(projectId);
  return {
    success: true,
    tasks: tasks.slice(offset, limit === undefined ? undefined : offset + limit),
    ...(ordering.length > 0 && { ordering }),
  };
}

/**
 * Enqueues the same work anew, or what is left of it when it is paid for; the old task stays as it is. It has one
 * successor at a time: a second press means the first one.
 */
function retryMediaTask({ taskId }: AskOf<'mediaTask:retry'>): Promise<AnswerOf<'mediaTask:retry'>> {
  // `retryOnce` awaits between looking for a successor and enqueueing one. Without the lock two
  // presses could both find none and order twice.
  return withKeyedLock(`retry-of-task:${taskId}`, () => retryOnce(taskId));
}

async function retryOnce(taskId: string): Promise<AnswerOf<'mediaTask:retry'>> {
  const task = taskQueueService.getTaskById(taskId);
  if (!task || !isMediaQueueTaskType(task.type)) return ipcFail('Task not found');
  // Only unfinished tasks count, so that a successor that failed or was cancelled does not bar the
  // next attempt.
  const unfinished = taskQueueService.getQueue({ type: task.type, status: UNFINISHED });
  if (unfinished.some(({ args }) => args.retryOf === taskId)) {
    return ipcFail(translateMain('mediaTasks.retryUnderWay'));
  }
  // Asked before the handler plans anything: work for a deleted project or episode is not ordered
  // again.
  const lack = await findLack(task.args);
  if (lack) return ipcFail(translateMain(lack));
  const { refusal, paid } = taskQueueService.planRetry(task);
  if (refusal) return ipcFail(refusal);
  // Arguments are stored without fixed types, so anything but a string gives way to the fallback.
  const text = (value: unknown, fallback: string) => (typeof value === 'string' ? value : fallback);
  const args = {
    ...task.args,
    source: text(task.args.source, 'canvas'),
    nodeId: text(task.args.nodeId, ''),
    label: text(task.args.label, mediaTaskTypeLabel(task.type)),
    retryOf: taskId,
  };
  return enqueueForNode(task.type, args, () => args, { paid });
}

/** The words for what a task was ordered for, when that is gone. */
async function findLack({ projectId, episodeId }: BackgroundTask['args']): Promise<string | undefined> {
  // Without a project of the user's there is nothing that could have been deleted.
  if (typeof projectId !== 'string' || !projectId || isToolProject(projectId)) return undefined;
  const project = await readProjectIfNotDeleted(projectId);
  if (!project) return 'projects.gone';
  return episodeId && !findEpisode(project, textOf(episodeId)) ? 'series.errors.episodeNotFound' : undefined;
}
