import type { CanvasNode } from '../CanvasDocument';
import { isAiNodeType, nodeHasResult } from './kinds';

/** The newest medium that was wished for by itself and is still to be made: the user was told to look for it. */
export function findWish(nodes: readonly CanvasNode[]): CanvasNode | undefined {
  return nodes
    .filter(
      ({ parentId, position, type, data }) =>
        parentId === undefined && position.x < 0 && isAiNodeType(type) && !nodeHasResult(type, data),
    )
    .reduce<CanvasNode | undefined>((best, node) => (best && !isFirst(node, best) ? best : node), undefined);
}

/** Whether a node lies before another on the way from the upper left corner. */
export function isFirst({ position: one }: CanvasNode, { position: other }: CanvasNode): boolean {
  return one.x + one.y < other.x + other.y;
}
