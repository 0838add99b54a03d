import type { CanvasEdge, CanvasNode } from '../CanvasDocument';
import type { Point } from '../nodes/boxes';
import { DEFAULT_NODE_HEIGHT, DEFAULT_NODE_WIDTH, estimateNodeSize, type Size } from '../nodes/nodeSize';

export type Box = Point & Size;

/** Where a layout puts a node; nodes without an entry stay. */
export interface PlacedNode {
  id: string;
  position: Point;
}

export const LAYOUT_GAP = 40;
const TREE_LEVEL_OFFSET = 300;
/** Between the children of one parent, and between one tree or part and the next. */
export const STACK_GAP = 120;
export const COMPONENT_GAP = 120;

export interface SizedNode extends PlacedNode, Size {}

export const withSize = (node: CanvasNode): SizedNode => ({
  id: node.id,
  position: node.position,
  ...estimateNodeSize(node),
});

const place = (id: string, x: number, y: number): PlacedNode => ({ id, position: { x, y } });
const byX = (a: PlacedNode, b: PlacedNode) => a.position.x - b.position.x;
const byY = (a: PlacedNode, b: PlacedNode) => a.position.y - b.position.y;
const widest = (nodes: SizedNode[]) => Math.max(DEFAULT_NODE_WIDTH, ...nodes.map(({ width }) => width));
const highest = (nodes: SizedNode[]) => Math.max(DEFAULT_NODE_HEIGHT, ...nodes.map(({ height }) => height));

/** From the smallest corner to the largest; no nodes give a box without size. */
export function boundsOf(nodes: readonly SizedNode[]): Box {
  if (nodes.length === 0) return { x: 0, y: 0, width: 0, height: 0 };
  const x = Math.min(...nodes.map(({ position }) => position.x));
  const y = Math.min(...nodes.map(({ position }) => position.y));
  const right = Math.max(...nodes.map(({ position, width }) => position.x + width));
  const bottom = Math.max(...nodes.map(({ position, height }) => position.y + height));
  return { x, y, width: right - x, height: bottom - y };
}

export function gridLayout(nodes: CanvasNode[], corner: Point): PlacedNode[] {
  const sized = nodes.map(withSize);
  const [width, height] = [widest(sized) + LAYOUT_GAP, highest(sized) + LAYOUT_GAP];
  const columns = Math.ceil(Math.sqrt(nodes.length));
  return sized
    .sort((a, b) => byY(a, b) || byX(a, b))
    .map(({ id }, index) =>
      place(id, corner.x + (index % columns) * width, corner.y + Math.floor(index / columns) * height),
    );
}

/** Side by side, with their top edges on one line. */
export function rowLayout(nodes: CanvasNode[], box: Box): PlacedNode[] {
  const sized = nodes.map(withSize);
  const y = box.y + box.height / 2 - highest(sized) / 2;
  let { x } = box;
  return sized.sort(byX).map(({ id, width }) => {
    const placed = place(id, x, y);
    x += width + LAYOUT_GAP;
    return placed;
  });
}

/** One below the other, with their left edges on one line. */
export function columnLayout(nodes: CanvasNode[], box: Box): PlacedNode[] {
  const sized = nodes.map(withSize);
  const x = box.x + box.width / 2 - widest(sized) / 2;
  let { y } = box;
  return sized.sort(byY).map(({ id, height }) => {
    const placed = place(id, x, y);
    y += height + LAYOUT_GAP;
    return placed;
  });
}

/**
 * Closes the gaps between the nodes, to the left and then upwards. What lies on another one is pushed off it where there
 * is room: none leaves the box that they had together, which their neighbours keep free.
 */
export function compactLayout(nodes: CanvasNode[], box: Box): PlacedNode[] {
  const close = (boxes: SizedNode[], axis: Axis, across: Axis) => {
    const [start, size] = [box[axis], SIDE[axis]];
    const placed: SizedNode[] = [];
    for (const node of boxes.toSorted((a, b) => a.position[axis] - b.position[axis])) {
      const before = placed.filter((other) => overlap(other, node, across));
      const taken = Math.max(...before.map((other) => other.position[axis] + other[size]), -Infinity);
      const own = node.position[axis];
      const next = before.length > 0 ? taken + LAYOUT_GAP : start;
      const last = start + box[size] - node[size];
      // Never away from the others, unless it would hide one of them.
      const at =
        next <= own || taken <= own ? Math.min(next, own) : taken <= last ? Math.min(next, last) : own;
      placed.push({ ...node, position: { ...node.position, [axis]: at } });
    }
    return placed;
  };
  const closed = close(close(nodes.map(withSize), 'x', 'y'), 'y', 'x');
  return closed.map(({ id, position }) => place(id, position.x, position.y));
}

type Axis = 'x' | 'y';
const SIDE = { x: 'width', y: 'height' } as const;

function overlap(one: SizedNode, other: SizedNode, axis: Axis): boolean {
  const [from, size] = [one.position[axis], SIDE[axis]];
  return from < other.position[axis] + other[size] && other.position[axis] < from + one[size];
}

/** Children to the right of their parents. */
export function treeLayout(nodes: CanvasNode[], edges: CanvasEdge[], box: Box): PlacedNode[] {
  const sized = new Map(nodes.map((node) => [node.id, withSize(node)]));
  const children = new Map<string, string[]>(nodes.map(({ id }) => [id, []]));
  const hasParent = new Set<string>();
  for (const { source, target } of edges) {
    if (!sized.has(source) || !sized.has(target)) continue;
    children.get(source)?.push(target);
    hasParent.add(target);
  }
  const leftmost = [...sized.values()].reduce<SizedNode | undefined>(
    (best, node) => (best && best.position.x <= node.position.x ? best : node),
    undefined,
  );
  const roots = nodes.map(({ id }) => id).filter((id) => !hasParent.has(id));
  if (roots.length === 0 && leftmost) roots.push(leftmost.id);

  const placed = new Map<string, PlacedNode>();
  let top = box.y;
  for (const root of [...roots, ...sized.keys()]) {
    if (placed.has(root)) continue;
    const tree = [place(root, box.x, top)];
    placed.set(root, tree[0]!);
    for (const { id, position } of tree) {
      let { y } = position;
      for (const child of children.get(id) ?? []) {
        if (placed.has(child)) continue;
        const node = place(child, position.x + TREE_LEVEL_OFFSET, y);
        y += sized.get(child)!.height + STACK_GAP;
        placed.set(child, node);
        tree.push(node);
      }
    }
    const bottoms = tree.map(({ id, position }) => position.y + sized.get(id)!.height);
    top = Math.max(...bottoms) + COMPONENT_GAP;
  }
  return nodes.map(({ id }) => placed.get(id)!);
}
