import { generationKindOf } from '../../../common/generation';
import { isSame } from '../../../common/json';
import { type BackgroundTask, isPollTimeoutError, type TaskType, UNFINISHED } from '../../../common/tasks';
import { withKeyedLock } from '../../../platform/files';
import { type EnqueueOptions, taskQueueService } from './TaskQueueService';

export type EnqueueAnswer = { success: true; taskId: string } | { success: false; error: string };

type TaskArgs = BackgroundTask['args'];
interface OrderingNode {
  projectId?: unknown;
  nodeId?: unknown;
  episodeId?: unknown;
  batchId?: unknown;
  /** Arguments that are new each time, such as the addresses of uploads. Others must tell which media are meant. */
  newEachTime?: readonly string[];
}

/**
 * Enqueues a task unless its node has an unfinished one of the same type. `makeArgs` may take its time: another
 * request for the node waits until this one is stored, and is then refused. What the node's last task has paid for and
 * not brought home is fetched when the same is asked for again.
 */
export async function enqueueForNode(
  type: TaskType,
  node: OrderingNode,
  makeArgs: () => TaskArgs | Promise<TaskArgs>,
  options: EnqueueOptions = {},
): Promise<EnqueueAnswer> {
  const enqueue = async (args: TaskArgs, paid = options.paid): Promise<EnqueueAnswer> => ({
    success: true,
    taskId: await taskQueueService.enqueueDurable(type, args, { ...options, paid }),
  });
  // The pieces of one long film are made side by side.
  if (!node.nodeId || node.batchId) return enqueue(await makeArgs());
  return withKeyedLock(`task-of-node:${type}:${node.projectId}:${node.nodeId}`, async () => {
    const busy = generationKindOf(type)?.busyText;
    if (busy && hasUnfinishedTask(type, node)) return { success: false, error: busy };
    const args = await makeArgs();
    return enqueue(args, options.paid ?? paidOrderOf(lastTaskOf(type, node), args, node.newEachTime));
  });
}

function hasUnfinishedTask(type: TaskType, { projectId, nodeId, episodeId }: OrderingNode): boolean {
  return taskQueueService.getQueue({ type, projectId: projectId as string, status: UNFINISHED }).some(
    ({ args }) =>
      args.nodeId === nodeId &&
      // Episodes copied from one another share node ids; only music tasks are told apart by it.
      (type !== 'generate-ai-music' || (args.episodeId || undefined) === (episodeId || undefined)),
  );
}

function lastTaskOf(type: TaskType, { projectId, nodeId }: OrderingNode): BackgroundTask | undefined {
  return taskQueueService.getQueue({ type, projectId: projectId as string, nodeId: nodeId as string }).at(-1);
}

/** What a task is called, and where it was ordered, makes nothing different. */
const SAME_WISH = ['label', 'source'];

/**
 * What an earlier task has paid for and not brought home, when the same is wanted again: whoever presses "Generate"
 * once more after a broken download means the same order, not another one. `ignored` names arguments that are new each
 * time.
 */
export function paidOrderOf(
  earlier: BackgroundTask | undefined,
  args: TaskArgs,
  ignored: readonly string[] = [],
): EnqueueOptions['paid'] {
  // A job that did not end in time may never end: it has a button of its own.
  if (!earlier || isPollTimeoutError(earlier.error)) return undefined;
  const wishOf = (wish: TaskArgs) =>
    Object.fromEntries(Object.entries(wish).filter(([name]) => ![...SAME_WISH, ...ignored].includes(name)));
  return isSame(wishOf(earlier.args), wishOf(args)) ? taskQueueService.planRetry(earlier).paid : undefined;
}
