import type { CanvasNode } from '../CanvasDocument';
import { keepList, mapNodes, type Point, patchData, setNodeBox } from '../nodes/boxes';
import { estimateNodeHeight, estimateNodeWidth } from '../nodes/nodeSize';
import {
  fitGroupToMembers,
  GROUP_COLLAPSED_HEIGHT,
  GROUP_COLLAPSED_WIDTH,
  GROUP_CONTENT_ORIGIN,
  groupFrameSize,
  groupMembers,
  isCollapsed,
  isGroup,
  membersByGroup,
  releaseFromGroup,
  toGroupPosition,
  topLeft,
} from './frame';

/** The gap below the lowest member for a node that joins. */
const STACK_GAP = 16;

const findGroup = (nodes: CanvasNode[], groupId: string | undefined) =>
  nodes.find((node) => node.id === groupId && isGroup(node));
const settle = (nodes: CanvasNode[]) => orderGroupsFirst(refreshGroupChildCounts(nodes));

/** Whether a node can be taken into a group: groups are never nested, and a member has its group already. */
export function canJoinGroup(node: CanvasNode): boolean {
  return !isGroup(node) && !node.parentId;
}

export function groupableNodes(nodes: CanvasNode[]): CanvasNode[] {
  return nodes.filter(canJoinGroup);
}

/** Puts the nodes into a new group. Nothing when there are fewer than two, or when one of them cannot join. */
export function createGroup(
  nodes: CanvasNode[],
  nodeIds: readonly string[],
  groupId: string,
  /** Its number follows. */
  name = '分组',
): CanvasNode[] | undefined {
  const wanted = new Set(nodeIds);
  const chosen = nodes.filter(({ id }) => wanted.has(id));
  if (chosen.length < 2 || !chosen.every(canJoinGroup)) return undefined;
  const corner = topLeft(chosen);
  const position = { x: corner.x - GROUP_CONTENT_ORIGIN.x, y: corner.y - GROUP_CONTENT_ORIGIN.y };
  const members = chosen.map((node) =>
    join({ ...node, position: toGroupPosition(node.position, position) }, groupId, false),
  );
  const { width, height } = groupFrameSize(members);
  const group: CanvasNode = {
    id: groupId,
    type: 'nodeGroup',
    position,
    data: {
      label: `${name} ${nodes.filter(isGroup).length + 1}`,
      collapsed: false,
      childCount: members.length,
    },
    sourcePosition: 'right',
    targetPosition: 'left',
    zIndex: -1,
  };
  const others = nodes.filter(({ id }) => !wanted.has(id));
  return settle([...others, setNodeBox(group, width, height), ...members]);
}

/** Dissolves a group; its members return to the canvas. */
export function ungroupGroup(nodes: CanvasNode[], groupId: string): CanvasNode[] {
  const group = findGroup(nodes, groupId);
  return group ? settle(dissolve(nodes, [group])) : nodes;
}

export function toggleGroupCollapse(nodes: CanvasNode[], groupId: string): CanvasNode[] {
  const group = findGroup(nodes, groupId);
  if (!group) return nodes;
  if (isCollapsed(group)) return expand(nodes, group);
  return mapNodes(nodes, (node) => {
    if (node === group) {
      return patchData(setNodeBox(group, GROUP_COLLAPSED_WIDTH, GROUP_COLLAPSED_HEIGHT), { collapsed: true });
    }
    return node.parentId === groupId ? { ...node, hidden: true } : node;
  });
}

function expand(nodes: CanvasNode[], group: CanvasNode): CanvasNode[] {
  const { width, height } = groupFrameSize(groupMembers(nodes, group.id));
  return mapNodes(nodes, (node) => {
    if (node === group) return patchData(setNodeBox(group, width, height), { collapsed: false });
    if (node.parentId !== group.id || !node.hidden) return node;
    const { hidden: _hidden, ...shown } = node;
    return shown;
  });
}

/** Opens the collapsed group that hides the node. */
export function expandGroupOfNode(
  nodes: CanvasNode[],
  nodeId: string,
): { nodes: CanvasNode[]; changed: boolean } {
  const group = findGroup(nodes, nodes.find(({ id }) => id === nodeId)?.parentId);
  const changed = group !== undefined && isCollapsed(group);
  return { nodes: changed ? expand(nodes, group) : nodes, changed };
}

/** Moves a node from the canvas into a group, below the group's lowest member. */
export function moveNodeIntoGroup(nodes: CanvasNode[], nodeId: string, groupId: string): CanvasNode[] {
  const group = findGroup(nodes, groupId);
  const node = nodes.find(({ id }) => id === nodeId);
  if (!group || !node) return nodes;
  if (node.parentId === groupId) return settle(fitGroupToMembers(nodes, groupId));
  if (!canJoinGroup(node)) return nodes;
  const bottoms = groupMembers(nodes, groupId).map(
    (member) => member.position.y + estimateNodeHeight(member),
  );
  const y = bottoms.length > 0 ? Math.max(...bottoms) + STACK_GAP : GROUP_CONTENT_ORIGIN.y;
  const joined = join({ ...node, position: { x: GROUP_CONTENT_ORIGIN.x, y } }, groupId, isCollapsed(group));
  const withMember = nodes.map((other) => (other === node ? joined : other));
  return settle(fitGroupToMembers(withMember, groupId));
}

export function addNodesToGroup(
  nodes: CanvasNode[],
  groupId: string,
  nodeIds: readonly string[],
): CanvasNode[] {
  return nodeIds.reduce((current, nodeId) => placeNewNodeInGroup(current, nodeId, groupId), nodes);
}

/** Takes one member out. A group with a single member left dissolves. */
export function removeNodeFromGroup(nodes: CanvasNode[], groupId: string, nodeId: string): CanvasNode[] {
  const group = findGroup(nodes, groupId);
  const member = nodes.find(({ id, parentId }) => id === nodeId && parentId === groupId);
  if (!group || !member) return nodes;
  const without = nodes.map((node) => (node === member ? releaseFromGroup(node, group.position) : node));
  return settle(dissolveSingleMemberGroups(fitGroupToMembers(without, groupId)));
}

export function dissolveSingleMemberGroups(nodes: CanvasNode[]): CanvasNode[] {
  const members = membersByGroup(nodes);
  return dissolve(
    nodes,
    nodes.filter((node) => members.get(node.id)?.length === 1),
  );
}

function dissolve(nodes: CanvasNode[], groups: CanvasNode[]): CanvasNode[] {
  if (groups.length === 0) return nodes;
  const places = new Map(groups.map(({ id, position }) => [id, position]));
  return nodes
    .filter(({ id }) => !places.has(id))
    .map((node) => {
      const place = node.parentId === undefined ? undefined : places.get(node.parentId);
      return place ? releaseFromGroup(node, place) : node;
    });
}

/** Frees nodes whose group is gone, and drops groups without members. */
export function repairGroupLinks(nodes: CanvasNode[]): CanvasNode[] {
  const members = membersByGroup(nodes);
  const repaired = nodes
    .filter((node) => !isGroup(node) || members.get(node.id)?.some((member) => !isGroup(member)))
    .map((node) => {
      if (node.parentId === undefined || (members.has(node.parentId) && !isGroup(node))) return node;
      const { parentId: _parent, extent: _extent, expandParent: _expand, hidden: _hidden, ...free } = node;
      return free;
    });
  return keepList(nodes, repaired);
}

export function refreshGroupChildCounts(nodes: CanvasNode[]): CanvasNode[] {
  const members = membersByGroup(nodes);
  return mapNodes(nodes, (node) =>
    isGroup(node) ? patchData(node, { childCount: members.get(node.id)?.length ?? 0 }) : node,
  );
}

/** Groups, then members, then the rest: the graph widget needs a group before its members. */
export function orderGroupsFirst(nodes: CanvasNode[]): CanvasNode[] {
  const members = membersByGroup(nodes);
  const rank = (node: CanvasNode) => {
    if (isGroup(node)) return 0;
    return node.parentId !== undefined && members.has(node.parentId) ? 1 : 2;
  };
  return keepList(
    nodes,
    [0, 1, 2].flatMap((wanted) => nodes.filter((node) => rank(node) === wanted)),
  );
}

/** The smallest group under a point of the canvas. */
export function findGroupAtPoint(nodes: CanvasNode[], { x, y }: Point): string | undefined {
  const area = (group: CanvasNode) => estimateNodeWidth(group) * estimateNodeHeight(group);
  const under = nodes.filter((node) => {
    const { position } = node;
    const [right, bottom] = [position.x + estimateNodeWidth(node), position.y + estimateNodeHeight(node)];
    return isGroup(node) && x >= position.x && x <= right && y >= position.y && y <= bottom;
  });
  return under.sort((a, b) => area(a) - area(b))[0]?.id;
}

/** The group that a new child joins: the one asked for, else its parent's. */
export function groupOfNewChild(
  nodes: CanvasNode[],
  parent: CanvasNode | undefined,
  groupId: string | undefined,
): string | undefined {
  return groupId ?? findGroup(nodes, parent?.parentId)?.id;
}

/** Below the lowest member; a collapsed group opens, so that the new node is seen. */
export function placeNewNodeInGroup(
  nodes: CanvasNode[],
  nodeId: string,
  groupId: string | undefined,
): CanvasNode[] {
  if (groupId === undefined) return nodes;
  return expandGroupOfNode(moveNodeIntoGroup(nodes, nodeId, groupId), nodeId).nodes;
}

function join(node: CanvasNode, groupId: string, hidden: boolean): CanvasNode {
  return { ...node, parentId: groupId, extent: 'parent', expandParent: true, ...(hidden && { hidden }) };
}
