import { textOf } from '../../../common/json';
import { isMediaQueueTaskType } from '../../../common/tasks';
import { readProjectById } from '../../projects';
import { taskQueueService } from '../../tasks';
import { nameOf } from '../messageTexts';
import type { ConnectorPushDispatcher } from './ConnectorPushDispatcher';

/** Announces finished media and finished runs of scheduled tasks. Answers the way to end it. */
export function registerConnectorPushHooks(push: ConnectorPushDispatcher): () => void {
  return taskQueueService.registerTaskCompleteHook(async ({ type, status, args, result }) => {
    if (status !== 'completed') return;
    if (isMediaQueueTaskType(type)) {
      const projectId = textOf(args.projectId);
      const project = projectId ? await readProjectById(projectId) : null;
      void push.dispatch('media_task_completed', {
        projectTopic: project ? nameOf(project) : undefined,
        eventLabel: '媒体任务完成',
        body: textOf(args.label) ?? type,
      });
    } else if (type === 'run-scheduled-task') {
      const { title, summary } = (result ?? {}) as { title?: unknown; summary?: unknown };
      void push.dispatch('scheduled_task_completed', {
        eventLabel: '定时任务完成',
        body: textOf(title) ?? textOf(summary) ?? '定时任务已完成',
      });
    }
  });
}
