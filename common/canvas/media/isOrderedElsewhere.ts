import { isPlainObject } from '../../json';
import type { GraphNode } from '../canvasGraph';
import { isSetBack } from '../nodes/kinds';

/**
 * Of a node for which this machine's queue knows no job: whether its last order went out all the same. The project is shared
 * with another machine, which may be making the medium just now. A refused order is told in its node.
 */
export function isOrderedElsewhere(node: Pick<GraphNode, 'type' | 'data'>): boolean {
  const { orderedFrom, status } = node.data ?? {};
  return isPlainObject(orderedFrom) && status !== 'error' && !isSetBack(node);
}
