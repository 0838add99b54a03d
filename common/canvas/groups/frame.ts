/*
 * Holds the geometry of groups: how large a frame is, and how places convert between the canvas
 * and the inside of a group. Members store their places relative to their group, so whenever a
 * frame moves, its members must move the opposite way to stay put on the canvas. Fitting does both
 * in one pass and leaves collapsed groups alone. Sizes come from the node estimates, so a frame is
 * only as exact as they are.
 */
import type { CanvasNode } from '../CanvasDocument';
import { mapNodes, moveNode, type Point, setNodeBox } from '../nodes/boxes';
import { estimateNodeHeight, estimateNodeWidth } from '../nodes/nodeSize';

/** The inner margin of a group's frame. */
export const GROUP_MARGIN = 24;
/** The strip with the group's name. */
export const GROUP_HEADER_HEIGHT = 36;
/**
 * The size of a collapsed group, and also of an expanded one without members.
 */
export const GROUP_COLLAPSED_WIDTH = 240;
export const GROUP_COLLAPSED_HEIGHT = 160;
/** Where the top left member sits in a fitted group. */
export const GROUP_CONTENT_ORIGIN: Point = { x: GROUP_MARGIN, y: GROUP_MARGIN + GROUP_HEADER_HEIGHT };

/**
 * A single member of 280 by 120 comes to exactly this: 280 + 48 = 328, and 120 + 48 + 36 = 204.
 */
const LEAST_FRAME = { width: 328, height: 204 };
const EMPTY_FRAME = { width: GROUP_COLLAPSED_WIDTH, height: GROUP_COLLAPSED_HEIGHT };

export const isGroup = (node: CanvasNode) => node.type === 'nodeGroup';
export const isCollapsed = (group: CanvasNode) => Boolean(group.data.collapsed);

export function groupMembers(nodes: CanvasNode[], groupId: string): CanvasNode[] {
  return nodes.filter(({ parentId }) => parentId === groupId);
}

/** Every group's members, found in one pass. */
export function membersByGroup(nodes: CanvasNode[]): Map<string, CanvasNode[]> {
  // Groups without members get an empty list, so `has` also tells whether an id belongs to a
  // group.
  const members = new Map<string, CanvasNode[]>(nodes.filter(isGroup).map(({ id }) => [id, []]));
  // A node whose parent is missing or is no group is skipped.
  for (const node of nodes) if (node.parentId !== undefined) members.get(node.parentId)?.push(node);
  return members;
}

/**
 * The two minima may come from different nodes. An empty list would give `Infinity`, so callers
 * make sure that there is a node.
 */
export function topLeft(nodes: readonly CanvasNode[]): Point {
  return {
    x: Math.min(...nodes.map(({ position }) => position.x)),
    y: Math.min(...nodes.map(({ position }) => position.y)),
  };
}

/**
 * Only the spread of the members counts, not where they lie in the frame. Two members 280 wide at
 * x 24 and 424 reach to 704, which gives 704 - 24 + 48 = 728.
 */
export function groupFrameSize(members: CanvasNode[]): { width: number; height: number } {
  if (members.length === 0) return EMPTY_FRAME;
  const { x, y } = topLeft(members);
  const right = Math.max(...members.map((node) => node.position.x + estimateNodeWidth(node)));
  const bottom = Math.max(...members.map((node) => node.position.y + estimateNodeHeight(node)));
  return {
    width: Math.max(right - x + 2 * GROUP_MARGIN, LEAST_FRAME.width),
    height: Math.max(bottom - y + 2 * GROUP_MARGIN + GROUP_HEADER_HEIGHT, LEAST_FRAME.height),
  };
}

/** From the canvas into a group. */
export function toGroupPosition(position: Point, group: Point): Point {
  // Release undoes exactly this, so the header must be added here and subtracted there. With the
  // group at (76, 40), a node at (100, 100) gets (24, 96).
  return { x: position.x - group.x, y: position.y - group.y + GROUP_HEADER_HEIGHT };
}

/** Out of its group: the node at the place on the canvas that it had before it was grouped. */
export function releaseFromGroup(node: CanvasNode, group: Point): CanvasNode {
  // `hidden` goes too, or a member freed from a collapsed group would stay out of sight.
  const { parentId: _parent, extent: _extent, expandParent: _expand, hidden: _hidden, ...free } = node;
  const { x, y } = node.position;
  return { ...free, position: { x: group.x + x, y: group.y + y - GROUP_HEADER_HEIGHT } };
}

/** An expanded group lies around its members, which keep their places on the canvas. */
export function fitGroupToMembers(nodes: CanvasNode[], groupId: string): CanvasNode[] {
  const group = nodes.find(({ id }) => id === groupId);
  return group && isGroup(group) ? fitGroups(nodes, [group]) : nodes;
}

/** Fits every expanded group. */
export function refitExpandedGroups(nodes: CanvasNode[]): CanvasNode[] {
  return fitGroups(nodes, nodes.filter(isGroup));
}

/**
 * Moves each expanded group to its members' corner and takes the same shift off the members. A
 * group at (76, 40) whose top left member is at (24, 96) shifts by (0, 36): the group goes to (76,
 * 76) and the member to (24, 60).
 */
function fitGroups(nodes: CanvasNode[], groups: CanvasNode[]): CanvasNode[] {
  const expanded = groups.filter((group) => !isCollapsed(group));
  if (expanded.length === 0) return nodes;
  const members = membersByGroup(nodes);
  const shifts = new Map<string, Point>();
  const fitted = new Map<string, CanvasNode>();
  for (const group of expanded) {
    const own = members.get(group.id) ?? [];
    const { width, height } = groupFrameSize(own);
    // Without members the corner is the content origin itself, so the shift is zero and only the
    // size changes.
    const corner = own.length > 0 ? topLeft(own) : GROUP_CONTENT_ORIGIN;
    const shift = { x: corner.x - GROUP_CONTENT_ORIGIN.x, y: corner.y - GROUP_CONTENT_ORIGIN.y };
    shifts.set(group.id, shift);
    const { x, y } = group.position;
    fitted.set(group.id, moveNode(setNodeBox(group, width, height), { x: x + shift.x, y: y + shift.y }));
  }
  return mapNodes(nodes, (node) => {
    const shift = node.parentId === undefined ? undefined : shifts.get(node.parentId);
    // Nodes without a shift are fitted groups or are left as they are. Groups are never nested, so
    // no node needs both changes.
    if (!shift) return fitted.get(node.id) ?? node;
    return moveNode(node, { x: node.position.x - shift.x, y: node.position.y - shift.y });
  });
}
