import { Graph, layout as layOut } from '@dagrejs/dagre';
import type { CanvasEdge, CanvasNode } from '../CanvasDocument';
import type { Point } from '../nodes/boxes';
import { estimateNodeSize, type Size } from '../nodes/nodeSize';
import { boundsOf, COMPONENT_GAP, gridLayout, LAYOUT_GAP, type PlacedNode, withSize } from './simpleLayouts';

export type Link = Pick<CanvasEdge, 'source' | 'target' | 'sourceHandle'>;

/** The links whose two ends are both among these nodes. */
export function linksBetween(ids: { has(id: string): boolean }, edges: readonly Link[]): Link[] {
  return edges.filter(({ source, target }) => ids.has(source) && ids.has(target));
}

/** Connected nodes in layers from left to right; unconnected ones in a grid. */
export function layeredLayout(nodes: CanvasNode[], edges: readonly Link[], origin: Point): PlacedNode[] {
  const [only] = nodes;
  if (!only || nodes.length === 1) return nodes.map(({ id }) => ({ id, position: origin }));
  const sized = nodes.map(withSize);
  const links = linksBetween(new Set(nodes.map(({ id }) => id)), edges);
  if (links.length === 0) return gridLayout(nodes, origin);

  const graph = new Graph();
  graph.setDefaultEdgeLabel(() => ({}));
  graph.setGraph({
    rankdir: 'LR',
    nodesep: LAYOUT_GAP + Math.round(0.2 * Math.max(...sized.map(({ height }) => height))),
    ranksep: LAYOUT_GAP + Math.round(0.4 * Math.max(...sized.map(({ width }) => width))),
    edgesep: LAYOUT_GAP,
    marginx: LAYOUT_GAP,
    marginy: LAYOUT_GAP,
  });
  for (const { id, width, height } of sized) graph.setNode(id, { width, height });
  for (const { source, target } of links) graph.setEdge(source, target);
  layOut(graph);
  return sized.map(({ id, width, height }) => {
    const { x = width / 2, y = height / 2 } = graph.node(id) as Partial<Point>;
    return { id, position: { x: origin.x + x - width / 2, y: origin.y + y - height / 2 } };
  });
}

/** Moves nodes right or down, whichever is less, until any two are a gap apart. */
export function resolveOverlaps(placed: PlacedNode[], sizeOf: (id: string) => Size): PlacedNode[] {
  const boxes = placed.map(({ id, position }) => ({ id, ...position, ...sizeOf(id) }));
  // Each pass moves nodes away from the corner only. A canvas settles within a few; the limit is for odd ones.
  for (let pass = 0, moved = true; moved && pass < boxes.length; pass += 1) {
    moved = false;
    for (const [index, a] of boxes.entries()) {
      for (const b of boxes.slice(index + 1)) {
        const overX = Math.min(a.x + a.width + LAYOUT_GAP - b.x, b.x + b.width + LAYOUT_GAP - a.x);
        const overY = Math.min(a.y + a.height + LAYOUT_GAP - b.y, b.y + b.height + LAYOUT_GAP - a.y);
        if (overX <= 0 || overY <= 0) continue;
        moved = true;
        if (overX <= overY) (a.x <= b.x ? b : a).x += overX;
        else (a.y <= b.y ? b : a).y += overY;
      }
    }
  }
  return boxes.map(({ id, x, y }) => ({ id, position: { x, y } }));
}

/** The nodes that hang together, part by part. */
export function connectedComponents(ids: readonly string[], edges: readonly Link[]): string[][] {
  const neighbours = new Map(ids.map((id) => [id, new Set<string>()]));
  for (const { source, target } of linksBetween(neighbours, edges)) {
    neighbours.get(source)?.add(target);
    neighbours.get(target)?.add(source);
  }
  const visited = new Set<string>();
  return ids.flatMap((first) => {
    if (visited.has(first)) return [];
    const component: string[] = [];
    const stack = [first];
    for (let id = stack.pop(); id !== undefined; id = stack.pop()) {
      if (visited.has(id)) continue;
      visited.add(id);
      component.push(id);
      stack.push(...[...(neighbours.get(id) ?? [])].filter((next) => !visited.has(next)));
    }
    return [component];
  });
}

/** Each part in layers, one below the other from the origin of the canvas. */
export function componentLayout(nodes: CanvasNode[], edges: readonly Link[]): PlacedNode[] {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const sizeOf = (id: string) => estimateNodeSize(byId.get(id)!);
  let y = 0;
  const placed = connectedComponents([...byId.keys()], edges).flatMap((ids) => {
    const part = layeredLayout(
      ids.map((id) => byId.get(id)!),
      edges,
      { x: 0, y },
    );
    const { height } = boundsOf(part.map((node) => ({ ...node, ...sizeOf(node.id) })));
    y += height + COMPONENT_GAP;
    return part;
  });
  return resolveOverlaps(placed, sizeOf);
}
