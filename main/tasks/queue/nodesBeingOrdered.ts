import type { PlaceFields } from '../../../common/project';

export interface OrderedNode extends PlaceFields {
  nodeId: string;
}

const ordered = new Set<OrderedNode>();

/**
 * The nodes for which somebody places an order now. They say that they are being made before their task is stored, and an
 * upload may take its time: nobody should take them for lost.
 */
export function listNodesBeingOrdered(projectId?: string): OrderedNode[] {
  return [...ordered].filter((node) => projectId === undefined || node.projectId === projectId);
}

/** `order` ends when the task is in the queue, or will never be. */
export async function whileOrdering<Result>(
  { projectId, episodeId, nodeId }: Partial<OrderedNode>,
  order: () => Promise<Result>,
): Promise<Result> {
  if (!projectId || !nodeId) return order();
  const node = { projectId, episodeId, nodeId };
  ordered.add(node);
  try {
    return await order();
  } finally {
    ordered.delete(node);
  }
}
