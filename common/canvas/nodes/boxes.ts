import type { CanvasNode } from '../CanvasDocument';

export interface Point {
  x: number;
  y: number;
}

/** The node with this size in every place where the graph widget and the file look for one. */
export function setNodeBox(node: CanvasNode, width: number, height: number): CanvasNode {
  const isSet = [node.style, node.measured, node].every(
    (place) => place?.width === width && place?.height === height,
  );
  if (isSet) return node;
  return { ...node, width, height, measured: { width, height }, style: { ...node.style, width, height } };
}

/** The nodes after a change of some: the others stay the same objects, and so does a list in which none changed. */
export function mapNodes(
  nodes: CanvasNode[],
  change: (node: CanvasNode, index: number) => CanvasNode,
): CanvasNode[] {
  const changed = nodes.map(change);
  return changed.some((node, index) => node !== nodes[index]) ? changed : nodes;
}

/** The same list when the new one holds the same objects in the same order. */
export function keepList<Item>(before: Item[], after: Item[]): Item[] {
  const isSame = before.length === after.length && after.every((item, index) => item === before[index]);
  return isSame ? before : after;
}

export function moveNode(node: CanvasNode, { x, y }: Point): CanvasNode {
  return node.position.x === x && node.position.y === y ? node : { ...node, position: { x, y } };
}

/** The node's data with some fields replaced; the node itself when they were so already. */
export function patchData(node: CanvasNode, patch: Record<string, unknown>): CanvasNode {
  const isSame = Object.entries(patch).every(([key, value]) => Object.is(node.data[key], value));
  return isSame ? node : { ...node, data: { ...node.data, ...patch } };
}

/** The same for several nodes, by their ids. */
export function patchNodes(
  nodes: CanvasNode[],
  patches: ReadonlyMap<string, Record<string, unknown>>,
): CanvasNode[] {
  return patches.size === 0 ? nodes : mapNodes(nodes, (node) => patchData(node, patches.get(node.id) ?? {}));
}
