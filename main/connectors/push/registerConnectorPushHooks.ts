/*
 * Listens for finished tasks in the queue and turns some of them into notices. Scheduled runs go
 * one way, whatever their status, and sort out success and failure there; media tasks are told
 * only when completed. Notices are started but not waited for, so slow sending does not hold up
 * the hook.
 */
import { textOf } from '../../../common/json';
import { type BackgroundTask, isMediaQueueTaskType } from '../../../common/tasks';
import { readProjectById } from '../../projects';
import { findNewFailure } from '../../schedule';
import { taskQueueService } from '../../tasks';
import { nameOf, oneLine } from '../messageTexts';
import type { ConnectorPushDispatcher } from './ConnectorPushDispatcher';

/** Announces finished media and the runs of scheduled tasks. Answers the way to end it. */
export function registerConnectorPushHooks(push: ConnectorPushDispatcher): () => void {
  return taskQueueService.registerTaskCompleteHook(async (task) => {
    if (task.type === 'run-scheduled-task') pushScheduledRun(push, task);
    else if (task.status === 'completed' && isMediaQueueTaskType(task.type)) await pushMedia(push, task);
  });
}

async function pushMedia(push: ConnectorPushDispatcher, { type, args }: BackgroundTask): Promise<void> {
  const projectId = textOf(args.projectId);
  const project = projectId ? await readProjectById(projectId) : null;
  // Can be left unawaited because `dispatch` catches its own errors; no rejection goes unhandled.
  void push.dispatch('media_task_completed', {
    projectId,
    projectTopic: project ? nameOf(project) : undefined,
    eventLabel: '媒体任务完成',
    body: textOf(args.label) ?? type,
  });
}

/** Of failures in a row only the first one is told. */
function pushScheduledRun(push: ConnectorPushDispatcher, { status, args }: BackgroundTask): void {
  // A label that is missing or only white space gives an empty line, and the general name takes
  // its place.
  const name = oneLine(textOf(args.label) ?? '') || '定时任务';
  if (status === 'completed') {
    void push.dispatch('scheduled_task_completed', { eventLabel: '定时任务完成', body: name });
  } else if (status === 'failed') {
    // `undefined` means there is nothing new to tell. A run that was cancelled counts neither as
    // completed nor, in the test of these notices, as a break in a row of failures.
    const error = findNewFailure(String(args.scheduledRunId));
    if (error === undefined) return;
    void push.dispatch('scheduled_task_completed', { eventLabel: '定时任务失败', body: `${name}：${error}` });
  }
}
