import type { CanvasNode } from '../CanvasDocument';
import { mapNodes, patchData } from './boxes';
import { isAiNodeType, nodeHasResult } from './kinds';

/**
 * Frees the nodes that say "generating" while no job for them is under way: the order never left, or its job is
 * gone. With a result they are done, else they can be started again.
 */
export function settleGenerating(nodes: CanvasNode[], isUnderWay: (nodeId: string) => boolean): CanvasNode[] {
  return mapNodes(nodes, (node) => {
    const waits = isAiNodeType(node.type) && node.data.status === 'generating';
    if (!waits || isUnderWay(node.id)) return node;
    return patchData(node, { status: nodeHasResult(node.type, node.data) ? 'done' : 'idle' });
  });
}
