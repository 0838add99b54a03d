import type { OrderPlace } from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import type { MediaTaskType } from '../../../common/generation';
import type { ToolContext } from '../../../platform/agents';
import { withKeyedLock } from '../../../platform/files';
import { taskQueueService } from '../../tasks';
import { type NodeOrderOptions, orderForNode } from './orderForNode';
import { getContextEpisodeId, getContextProjectId, NO_PROJECT } from './projectContext';
import { getContextWorkflowStep } from './workflowStep';

export const NODE_ID_DESCRIPTION =
  'Canvas node to generate. What the node holds (prompt, size, model, voice) wins over the other fields, and it fills itself when the job ends.';

interface MediumOrder {
  type: MediaTaskType;
  /** As the answer calls it: "Image generation". */
  name: string;
  nodeId?: string;
  /** What the job takes when it is for no node. */
  args: Record<string, unknown>;
  forNode: Omit<NodeOrderOptions, 'step'> & {
    /** Waits for what the node is made from. Other orders go on meanwhile. */
    waitForInputs?(place: OrderPlace): Promise<void>;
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
  const { waitForInputs, describe, ...options } = order.forNode;
  try {
    if (!nodeId) {
      const job = { ...args, projectId: projectId ?? '', episodeId, nodeId: '', source: 'agent' };
      const taskId = taskQueueService.enqueue(type, job, step);
      return { success: true, taskId, message: `${name} queued. Task ID: ${taskId}` };
    }
    if (!projectId) throw new Error(NO_PROJECT);
    const place = { projectId, episodeId, nodeId };
    // Models call for a picture and for the film made from it in one breath: the later call must see the earlier order.
    const inTurn = <Result>(work: () => Promise<Result>) =>
      withKeyedLock(`orders-of-agents:${projectId}`, work);
    if (waitForInputs) {
      await inTurn(async () => undefined);
      await waitForInputs(place);
    }
    const { taskId } = await inTurn(() => orderForNode(place, { ...options, step }));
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
