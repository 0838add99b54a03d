import type { NodeResultFields } from '../generation/kinds';
import type { ModelExchange } from '../tasks';
import type { CanvasNode } from './CanvasDocument';
import { nodeHasResult } from './nodes/kinds';

/** How a generation of a node ended. */
export interface NodeResult extends NodeResultFields {
  status: 'done' | 'error' | 'cancelled' | 'idle';
  errorMessage?: string;
  /** The service did not know the ordered model: the node goes on with the other, unless another was picked since. */
  otherModel?: ModelExchange;
  /** The order was undone: status and message are those from before it. */
  isTakenBack?: true;
  /** The id of the task: a medium that is made again keeps its address. */
  madeBy?: string;
}

/**
 * Whether a node takes what its generation gave: it waits for it, or it has nothing yet although somebody, an agent for
 * instance, has changed its status. What was chosen for it meanwhile stays.
 */
export function takesResult({ type, data }: CanvasNode, { status, isTakenBack }: NodeResult): boolean {
  return (
    data?.status === 'generating' || (!isTakenBack && status === 'done' && !nodeHasResult(type, data ?? {}))
  );
}

/**
 * The node with what its generation gave. A later failure leaves an earlier result in place, with the message
 * beside it.
 */
export function withTaskResult(node: CanvasNode, result: NodeResult): CanvasNode {
  const { status, errorMessage, isTakenBack, otherModel, ...fields } = result;
  const { orderedFrom, ...kept } = node.data;
  if (isTakenBack) return { ...node, data: { ...kept, status, ...(errorMessage && { errorMessage }) } };
  if (status === 'error') {
    const hasResult = nodeHasResult(node.type, node.data);
    const message = errorMessage || (hasResult ? 'Generation failed' : undefined);
    const data = { ...kept, status: hasResult ? 'done' : 'error' };
    return { ...node, data: message ? { ...data, errorMessage: message } : data };
  }
  const made = Object.entries(fields).filter(([, value]) => value !== undefined && value !== '');
  const data: CanvasNode['data'] = { ...kept, ...Object.fromEntries(made), status };
  delete data.errorMessage;
  if (status === 'done') {
    if (otherModel && data.model === otherModel.ordered) data.model = otherModel.taken;
    // What came another way, such as a sound of the library, was made from nothing here.
    if (orderedFrom) data.madeFrom = orderedFrom;
    else delete data.madeFrom;
    if (!result.madeBy) delete data.madeBy;
  }
  return { ...node, data };
}
