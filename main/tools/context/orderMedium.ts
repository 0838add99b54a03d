import type { OrderPlace } from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import type { MediaTaskType } from '../../../common/generation';
import { placeKey } from '../../../common/project';
import { isTerminalStatus } from '../../../common/tasks';
import type { ToolContext } from '../../../platform/agents';
import { withKeyedLock } from '../../../platform/files';
import { lastToolOrderOf, paidOrderOf, taskQueueService } from '../../tasks';
import { assertMayOrder } from './limitOrders';
import { type NodeOrderOptions, orderForNode } from './orderForNode';
import { getContextEpisodeId, getContextProjectId, NO_PROJECT } from './projectContext';
import { waitForPicture } from './waitForPicture';
import { getContextWorkflowStep } from './workflowStep';

export const NODE_ID_DESCRIPTION =
  'Canvas node to generate: enough by itself. What the node holds (prompt, size, model, voice) wins over the other fields, and it fills itself when the job ends.';
export const PROMPT_WITHOUT_NODE = 'needed without a nodeId';

interface MediumOrder {
  type: MediaTaskType;
  /** As the answer calls it: "Image generation". */
  name: string;
  nodeId?: string;
  /** What the job takes when it is for no node. */
  args: Record<string, unknown>;
  forNode: Omit<NodeOrderOptions, 'step'> & {
    /** Waits for the pictures that the node is made from. Other orders go on meanwhile. */
    waitsForPictures?: boolean;
    /** What else the model should know of the order. */
    describe?(): string | undefined;
  };
}

export interface OrderAnswer {
  success: boolean;
  taskId?: string;
  message?: string;
  error?: string;
}

/**
 * Puts a media job into the queue and answers at once. Project, episode and workflow step are those of the run: a
 * model names none of them.
 */
export async function orderMedium(context: ToolContext, order: MediumOrder): Promise<OrderAnswer> {
  const { type, name, nodeId, args } = order;
  const projectId = getContextProjectId(context);
  const episodeId = getContextEpisodeId(context);
  const step = getContextWorkflowStep(context);
  const { waitsForPictures, describe, ...options } = order.forNode;
  try {
    assertMayOrder(context, nodeId);
    if (!nodeId) {
      if (!args.prompt) throw new Error('Give a nodeId, or say what is to be made');
      const job = { ...args, projectId: projectId ?? '', episodeId, nodeId: '', source: 'agent' };
      const last = lastToolOrderOf(type, job);
      // Whoever asks again while the first is being made wants another take.
      const paid = last && isTerminalStatus(last.status) ? paidOrderOf(last, job) : undefined;
      const taskId = taskQueueService.enqueue(type, job, { ...step, paid });
      return { success: true, taskId, message: `${name} queued. Task ID: ${taskId}` };
    }
    if (!projectId) throw new Error(NO_PROJECT);
    const { taskId } = await afterEarlierOrders({ projectId, episodeId, nodeId }, async (place, earlier) => {
      // Of two orders for one node the first is taken.
      await earlier.get(nodeId);
      if (waitsForPictures) await waitForPicture(place, earlier, context.abortSignal);
      return inOrderOfAgents(projectId, () => {
        // Waiting takes minutes: the run may have been stopped meanwhile, or the node made.
        context.abortSignal.throwIfAborted();
        assertMayOrder(context, nodeId);
        return orderForNode(place, { ...options, step });
      });
    });
    const message = [
      `${name} queued. Task ID: ${taskId}.`,
      describe?.(),
      `Node ${nodeId} fills itself when the job ends: do not write its status or result.`,
    ];
    return { success: true, taskId, message: message.filter(Boolean).join(' ') };
  } catch (error) {
    return { success: false, error: messageOf(error) };
  }
}

/** Agents place one order after the other: `work` finds those before it in the queue, and no half of one. */
export function inOrderOfAgents<Result>(projectId: string, work: () => Promise<Result>): Promise<Result> {
  return withKeyedLock(`orders-of-agents:${projectId}`, work);
}

/** The orders that are not in the queue yet, by canvas and node. */
const underWay = new Map<string, Map<string, Promise<unknown>>>();

/**
 * Models call for a picture and for the film made from it in one breath: `work` is given those that were called for
 * before it. Never the later ones, or two orders would wait for each other.
 */
function afterEarlierOrders<Result>(
  place: OrderPlace,
  work: (place: OrderPlace, earlier: Map<string, Promise<unknown>>) => Promise<Result>,
): Promise<Result> {
  const canvas = placeKey(place);
  const orders = underWay.get(canvas) ?? new Map<string, Promise<unknown>>();
  underWay.set(canvas, orders);
  const order = work(place, new Map(orders));
  const settled = order.then(
    () => undefined,
    () => undefined,
  );
  orders.set(place.nodeId, settled);
  void settled.then(() => {
    if (orders.get(place.nodeId) === settled) orders.delete(place.nodeId);
    if (orders.size === 0 && underWay.get(canvas) === orders) underWay.delete(canvas);
  });
  return order;
}
