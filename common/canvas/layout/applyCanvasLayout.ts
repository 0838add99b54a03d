import type { CanvasEdge, CanvasNode } from '../CanvasDocument';
import { refitExpandedGroups } from '../groups/frame';
import { mapNodes, moveNode } from '../nodes/boxes';
import { LayoutDraft } from './draft';
import { groupedLayout } from './groupedLayout';
import { alignMediaTargets, arrangeShotLanes, orderTargetsBySources, storyboardShotLanes } from './shotLanes';
import {
  boundsOf,
  columnLayout,
  compactLayout,
  gridLayout,
  type PlacedNode,
  rowLayout,
  treeLayout,
  withSize,
} from './simpleLayouts';

export type CanvasLayout = 'grid' | 'row' | 'column' | 'tree' | 'compact' | 'auto';

/** New places for the nodes; nothing is changed yet. "auto" wants the whole canvas. */
export function applyCanvasLayout(
  layout: CanvasLayout,
  nodes: CanvasNode[],
  edges: CanvasEdge[],
): PlacedNode[] {
  if (nodes.length === 0) return [];
  const box = boundsOf(nodes.map(withSize));
  switch (layout) {
    case 'grid':
      return gridLayout(nodes, box);
    case 'row':
      return rowLayout(nodes, box);
    case 'column':
      return columnLayout(nodes, box);
    case 'compact':
      return compactLayout(nodes, box);
    case 'tree':
      return treeLayout(nodes, edges, box);
    case 'auto':
      return autoLayoutCanvas(nodes, edges);
    default:
      return [];
  }
}

/** From left to right: what was made from what, each shot in its own band, each film beside its picture. */
export function autoLayoutCanvas(nodes: CanvasNode[], edges: CanvasEdge[]): PlacedNode[] {
  const { placed, frames } = groupedLayout(nodes, edges);
  const draft = new LayoutDraft(new Map(nodes.map((node) => [node.id, node])), placed, frames);
  const lanes = storyboardShotLanes(nodes, edges);
  orderTargetsBySources(draft, edges);
  arrangeShotLanes(draft, edges, lanes);
  alignMediaTargets(draft, edges, (id) => lanes.get(id)?.size === 1);
  return draft.results();
}

/** The nodes at their new places, with the groups fitted around theirs. */
export function moveToLayout(nodes: CanvasNode[], placed: readonly PlacedNode[]): CanvasNode[] {
  const places = new Map(placed.map(({ id, position }) => [id, position]));
  return refitExpandedGroups(
    mapNodes(nodes, (node) => {
      const place = places.get(node.id);
      return place ? moveNode(node, place) : node;
    }),
  );
}
