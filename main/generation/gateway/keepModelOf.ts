import { textOf } from '../../../common/json';
import { type BackgroundTask, isMediaTaskType } from '../../../common/tasks';
import { payerAt, resolveNewApiCredentials } from '../../settings';
import { taskQueueService } from '../../tasks';

/**
 * Notes with a waiting order whose gateway knows the model that it names: somebody may sign in or out before its turn.
 * `requireGatewayOf` reads it.
 */
export async function keepModelOf({ id, type, args }: BackgroundTask): Promise<void> {
  if (!isMediaTaskType(type) || !textOf(args.model)?.trim() || 'modelOf' in args) return;
  const credentials = await resolveNewApiCredentials();
  // It fails for want of a gateway. Whichever is set up then may take it at the next try.
  if (!credentials.apiKey) return;
  const task = taskQueueService.getTaskById(id);
  if (task) taskQueueService.updateTask(id, { args: { ...task.args, modelOf: payerAt(credentials) } });
}
