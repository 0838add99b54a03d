import type { Database } from '../../platform/database';
import { taskQueueService } from '../tasks';
import { inspirationBadgeService } from './InspirationBadgeService';
import { type ScheduledTaskHandler, scheduledTaskService } from './ScheduledTaskService';
import { scheduledTaskRunHandler, scheduledTaskRunsBroadcast } from './scheduledTaskRuns';

/**
 * Readies everything that the queue of background tasks needs to run scheduled tasks. The answer starts the clocks, once the
 * queue is open, and answers the way to stop them.
 */
export function prepareSchedule(database: Database, handlers: ScheduledTaskHandler[]): () => () => void {
  scheduledTaskService.init(database);
  for (const handler of handlers) scheduledTaskService.registerHandler(handler);
  taskQueueService.registerHandler(scheduledTaskRunHandler);
  taskQueueService.registerTaskCompleteHook((task) => {
    if (task.type !== 'run-scheduled-task' || !task.args.scheduledTaskId) return;
    scheduledTaskService.closeRunOf(task);
    scheduledTaskRunsBroadcast.broadcast(String(task.args.scheduledTaskId));
    inspirationBadgeService.refresh();
  });
  return () => {
    scheduledTaskService.start((taskId) => scheduledTaskRunsBroadcast.broadcast(taskId));
    const stopBadge = inspirationBadgeService.start();
    return () => {
      stopBadge();
      scheduledTaskService.stop();
    };
  };
}
