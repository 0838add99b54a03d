import { latestSegmentTasks } from '../../../../common/generation';
import { toVideoQueueItem, type VideoQueueItem } from '../../../../common/tasks';
import { taskQueueService } from '../../../tasks';

/** The newest task of each piece of a long film, in its order. */
export function latestTasksOfBatch(batchId: string): VideoQueueItem[] {
  const tasks = taskQueueService
    .getQueue({ type: 'generate-video' })
    .filter(({ args }) => args.batchId === batchId)
    .flatMap((task) => toVideoQueueItem(task) ?? []);
  return latestSegmentTasks(tasks, batchId);
}
