import type { BackgroundTask } from '../../../common/tasks';
import { markGatewayChoices } from '../../settings';
import { taskQueueService } from '../../tasks';

/** Notes with the order of a node what was chosen for the gateway then: with other choices it may go out again. */
export async function keepChoices({ id, args }: BackgroundTask): Promise<void> {
  if (!args.orderedFrom) return;
  const orderedWith = await markGatewayChoices();
  const task = taskQueueService.getTaskById(id);
  // Since when it stands so is counted from its own changes.
  if (task)
    taskQueueService.updateTask(id, { args: { ...task.args, orderedWith }, updatedAt: task.updatedAt });
}
