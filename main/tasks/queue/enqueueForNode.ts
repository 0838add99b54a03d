import { generationKindOf } from '../../../common/generation';
import { textOf } from '../../../common/json';
import { episodeOf, nodeKey, type Place, type PlaceFields, placeFields } from '../../../common/project';
import {
  type BackgroundTask,
  canResumePoll,
  isPollTimeoutError,
  isTaskOfNode,
  isTerminalStatus,
  modelExchangeOf,
  type TaskStatus,
  type TaskType,
  UNFINISHED,
} from '../../../common/tasks';
import { fingerprintOf, withKeyedLock } from '../../../platform/files';
import { findPlace, resolveAssetUrlToPath } from '../../projects';
import { isSameWish } from './isSameWish';
import { whileOrdering } from './nodesBeingOrdered';
import { type EnqueueOptions, taskQueueService } from './TaskQueueService';

export type EnqueueAnswer = { success: true; taskId: string } | { success: false; error: string };

type TaskArgs = BackgroundTask['args'];
interface OrderingNode {
  projectId?: string;
  nodeId?: string;
  episodeId?: string;
  batchId?: string;
  /** Arguments that are new each time, such as the addresses of uploads. Others must tell which media are meant. */
  newEachTime?: readonly string[];
}

/**
 * Enqueues a task unless its node has an unfinished one of the same type. `makeArgs` may take its time: another
 * request for the node waits until this one is stored, and is then refused. What the node's last task has paid for and
 * not brought home is fetched when the same is asked for again; a tool window that asks for what is being made gets that
 * task. The task keeps the episode for which it was ordered, whichever is open at its end; throws for one that the series
 * does not have.
 */
export function enqueueForNode(
  type: TaskType,
  node: OrderingNode,
  makeArgs: () => TaskArgs | Promise<TaskArgs>,
  options: EnqueueOptions = {},
): Promise<EnqueueAnswer> {
  return whileOrdering(node, () => orderOnce(type, node, makeArgs, options));
}

async function orderOnce(
  type: TaskType,
  node: OrderingNode,
  makeArgs: () => TaskArgs | Promise<TaskArgs>,
  options: EnqueueOptions,
): Promise<EnqueueAnswer> {
  const { projectId, nodeId, batchId, newEachTime } = node;
  // What is made for no node may belong to the whole series. Under a lock, since two requests keep their order.
  const place =
    projectId && (nodeId || node.episodeId)
      ? await withKeyedLock(`place-of-order:${projectId}`, () => findPlace(projectId, node.episodeId))
      : undefined;
  const enqueue = async (args: TaskArgs, paid = options.paid): Promise<EnqueueAnswer> => ({
    success: true,
    taskId: await taskQueueService.enqueueDurable(type, args, { ...options, paid }),
  });
  const argsForPlace = async (): Promise<TaskArgs> => ({
    ...(await makeArgs()),
    episodeId: place && episodeOf(place),
  });
  // The pieces of one long film are made side by side.
  if (!place || !nodeId || batchId) {
    const args = await argsForPlace();
    if (args.source !== 'tool' || nodeId || batchId) return enqueue(args);
    const last = lastToolOrderOf(type, args, newEachTime);
    // Pressed twice, or once more in a window that was closed meanwhile.
    if (last && !isTerminalStatus(last.status)) return { success: true, taskId: last.id };
    return enqueue(args, options.paid ?? paidOrderOf(last, args, newEachTime));
  }
  const ofNode = { ...placeFields(place), nodeId };
  const order = async () => {
    const wanted = await argsForPlace();
    const mediaVersions = await versionsOfMedia(wanted);
    const args = mediaVersions ? { ...wanted, mediaVersions } : wanted;
    const last = tasksOfNode(type, ofNode).at(-1);
    return enqueue(args, options.paid ?? paidOrderOf(last, args, newEachTime));
  };
  return whileNodeIsFree(type, place, nodeId, order, options.lookedAt);
}

/**
 * Goes on waiting for a remote job that was given up for time, unless its node waits for another one by now. The older
 * file never takes the newer one's place: once the node has that, what still comes lies among the assets.
 */
export async function resumeForNode(
  taskId: string,
): Promise<{ success: true } | { success: false; error: string }> {
  const task = taskQueueService.getTaskById(taskId);
  const { projectId, episodeId, nodeId, batchId } = (task?.args ?? {}) as OrderingNode;
  if (!task || !projectId || !nodeId || batchId) return taskQueueService.resumePoll(taskId);
  const place = await findPlace(projectId, episodeId);
  return whileNodeIsFree(task.type, place, nodeId, async () => {
    const tasks = tasksOfNode(task.type, { ...placeFields(place), nodeId });
    const later = tasks.slice(tasks.findIndex(({ id }) => id === taskId) + 1);
    if (canResumePoll(task) && later.some(({ status }) => status === 'completed')) {
      taskQueueService.leaveNode(task);
    }
    return taskQueueService.resumePoll(taskId);
  });
}

/** One order after the other for each node; refused while a job for it is unfinished, where that matters for its kind. */
function whileNodeIsFree<Answer>(
  type: TaskType,
  place: Place,
  nodeId: string,
  order: () => Promise<Answer>,
  lookedAt?: number,
): Promise<Answer | { success: false; error: string }> {
  const node = { ...placeFields(place), nodeId };
  return withKeyedLock(`task-of-node:${type}:${nodeKey(node)}`, async () => {
    const busy = generationKindOf(type)?.busyText;
    const hasEnded = () =>
      lookedAt !== undefined && tasksOfNode(type, node).some(({ updatedAt }) => updatedAt > lookedAt);
    const isBusy = busy && (tasksOfNode(type, node, UNFINISHED).length > 0 || hasEnded());
    return isBusy ? { success: false, error: busy } : order();
  });
}

function tasksOfNode(
  type: TaskType,
  node: PlaceFields & { nodeId: string },
  status?: readonly TaskStatus[],
): BackgroundTask[] {
  const { projectId, nodeId } = node;
  const tasks = taskQueueService.getQueue({ type, projectId, nodeId, status });
  return tasks.filter((task) => isTaskOfNode(task, node));
}

/** What the media of an order hold: one that is made again keeps its name, and a film of the old one is not wanted. */
async function versionsOfMedia(args: TaskArgs): Promise<string[] | undefined> {
  const addresses = textsIn(args).filter((text) => /^(asset|projectfile):\/\//.test(text));
  const versions = await Promise.all(
    addresses.map(async (address) => fingerprintOf(await resolveAssetUrlToPath(address))),
  ).catch(() => []); // What is missing is told when the job takes it up.
  return versions.length > 0 ? [...new Set(versions)] : undefined;
}

/** Some orders hold whole timelines. */
function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value];
  return value && typeof value === 'object' ? Object.values(value).flatMap(textsIn) : [];
}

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
  return isSameOrder(earlier, args, ignored) ? taskQueueService.planRetry(earlier).paid : undefined;
}

/** Whoever picks the model by hand that has taken the order in place of another means the same order. */
function isSameOrder(
  { args, result }: BackgroundTask,
  wanted: TaskArgs,
  ignored?: readonly string[],
): boolean {
  const { taken } = modelExchangeOf({ result: result?.order as TaskArgs | undefined }) ?? {};
  return (
    isSameWish(args, wanted, ignored) ||
    (taken !== undefined && isSameWish({ ...args, model: taken }, wanted, ignored))
  );
}

/** Tool windows and agents order for no node: their last order of the same wish counts, whatever came since. */
export function lastToolOrderOf(
  type: TaskType,
  args: TaskArgs,
  ignored?: readonly string[],
): BackgroundTask | undefined {
  const orders = taskQueueService.getQueue({ type, projectId: textOf(args.projectId) });
  return orders.findLast((task) => !task.args.nodeId && isSameOrder(task, args, ignored));
}
