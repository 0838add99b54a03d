import type { CanvasEdge, CanvasNode } from '../CanvasDocument';
import type { Canvas } from '../canvasText';
import {
  canJoinGroup,
  dissolveSingleMemberGroups,
  orderGroupsFirst,
  refreshGroupChildCounts,
} from '../groups/editGroups';
import {
  isCollapsed,
  isGroup,
  refitExpandedGroups,
  releaseFromGroup,
  toGroupPosition,
} from '../groups/frame';
import { withoutLooseEdges } from '../merge/mergeCanvases';
import type { Point } from './boxes';

/** What a deletion took away, enough to put back that alone. */
export interface DeletedNodes {
  /** Those that were asked for, and the members of groups among them. */
  nodes: CanvasNode[];
  edges: CanvasEdge[];
  /** Groups that dissolved since a single member was left, with that member's id. */
  dissolved: { group: CanvasNode; memberId: string }[];
  /** Where the groups of the deleted nodes lay. */
  groupPlaces: Map<string, Point>;
}

export function deleteNodes(
  { nodes, edges }: Canvas,
  ids: readonly string[],
): { canvas: Canvas; deleted: DeletedNodes } {
  const wanted = new Set(ids);
  const goes = ({ id, parentId }: CanvasNode) =>
    wanted.has(id) || (parentId !== undefined && wanted.has(parentId));
  const staying = nodes.filter((node) => !goes(node));
  const remaining = orderGroupsFirst(refreshGroupChildCounts(dissolveSingleMemberGroups(staying)));
  const left = new Set(remaining.map(({ id }) => id));
  const isTied = ({ source, target }: CanvasEdge) => left.has(source) && left.has(target);
  const gone = nodes.filter(goes);
  return {
    canvas: { nodes: remaining, edges: edges.filter(isTied) },
    deleted: {
      nodes: gone,
      edges: edges.filter((edge) => !isTied(edge)),
      dissolved: staying
        .filter(({ id }) => !left.has(id))
        .map((group) => ({ group, memberId: staying.find(({ parentId }) => parentId === group.id)!.id })),
      groupPlaces: new Map(nodes.filter(isGroup).map(({ id, position }) => [id, position])),
    },
  };
}

/** Puts back what a deletion took, among all that has changed since. */
export function restoreNodes({ nodes, edges }: Canvas, deleted: DeletedNodes): Canvas {
  const present = new Set(nodes.map(({ id }) => id));
  const back = deleted.nodes.filter(({ id }) => !present.has(id));
  const regrouped = deleted.dissolved.filter(({ group }) => !present.has(group.id));
  const groups = new Map(
    [...nodes, ...back, ...regrouped.map(({ group }) => group)]
      .filter(isGroup)
      .map((group) => [group.id, group]),
  );
  const groupOfMember = new Map(regrouped.map(({ group, memberId }) => [memberId, group]));

  const rejoined = nodes.map((node) => {
    const group = groupOfMember.get(node.id);
    return group && canJoinGroup(node) ? joinAgain(node, group) : node;
  });
  const returned = back.map((node) => {
    const place = node.parentId === undefined ? undefined : deleted.groupPlaces.get(node.parentId);
    if (!place) return node;
    const free = releaseFromGroup(node, place);
    const group = groups.get(node.parentId!);
    return group ? joinAgain(free, group) : free;
  });
  const all = [...rejoined, ...returned, ...regrouped.map(({ group }) => group)];
  const restored = orderGroupsFirst(refreshGroupChildCounts(refitExpandedGroups(all)));
  const known = new Set(edges.map(({ id }) => id));
  const links = deleted.edges.filter(({ id }) => !known.has(id));
  return { nodes: restored, edges: withoutLooseEdges(restored, [...edges, ...links]) };
}

/** In the group, at the node's place on the canvas. */
function joinAgain(node: CanvasNode, group: CanvasNode): CanvasNode {
  return {
    ...node,
    position: toGroupPosition(node.position, group.position),
    parentId: group.id,
    extent: 'parent',
    expandParent: true,
    ...(isCollapsed(group) && { hidden: true }),
  };
}
