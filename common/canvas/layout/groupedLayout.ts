/*
 * Lays out a canvas from the inside out. The members of an expanded group are placed first,
 * because the frame around them decides how much room the group takes. Groups and ungrouped nodes
 * are then laid out together, with the links of members counted for their groups. The result mixes
 * two origins: members are placed from the corner of their group, everything else from that of the
 * canvas.
 */
import type { CanvasNode } from '../CanvasDocument';
import {
  GROUP_COLLAPSED_HEIGHT,
  GROUP_COLLAPSED_WIDTH,
  GROUP_CONTENT_ORIGIN,
  groupFrameSize,
  isCollapsed,
  isGroup,
  membersByGroup,
} from '../groups/frame';
import { estimateNodeSize, type Size } from '../nodes/nodeSize';
import { componentLayout, type Link, layeredLayout, linksBetween, resolveOverlaps } from './layeredLayout';
import { columnLayout, type PlacedNode } from './simpleLayouts';

/**
 * Members are laid out inside their groups, and the groups as boxes among the other nodes. `frames` says how large
 * the groups become.
 */
export function groupedLayout(
  nodes: CanvasNode[],
  edges: readonly Link[],
): { placed: PlacedNode[]; frames: Map<string, Size> } {
  const members = membersByGroup(nodes);
  const placedMembers: PlacedNode[] = [];
  const boxes = nodes.filter(isGroup).map((group) => {
    const own = members.get(group.id) ?? [];
    if (isCollapsed(group)) {
      // The members of a collapsed group get no entry in `placed`, so they stay where they are
      // inside it.
      return boxOf(group, { width: GROUP_COLLAPSED_WIDTH, height: GROUP_COLLAPSED_HEIGHT });
    }
    const placed = layoutGroupMembers(own, edges);
    placedMembers.push(...placed);
    const places = new Map(placed.map(({ id, position }) => [id, position]));
    const moved = own.map((node) => ({
      ...node,
      measured: estimateNodeSize(node),
      position: places.get(node.id)!,
    }));
    return boxOf(group, groupFrameSize(moved));
  });
  const free = nodes.filter((node) => !isGroup(node) && node.parentId === undefined);
  const placed = componentLayout([...free, ...boxes], liftEdgesToGroups(edges, members));
  const frames = new Map(boxes.map((group) => [group.id, estimateNodeSize(group)]));
  return { placed: [...placed, ...placedMembers], frames };
}

/**
 * Overwrites both sizes, so that no earlier measurement of the group outlives its new frame.
 */
const boxOf = (group: CanvasNode, size: Size): CanvasNode => ({ ...group, measured: size, style: size });

function layoutGroupMembers(members: CanvasNode[], edges: readonly Link[]): PlacedNode[] {
  const links = linksBetween(new Set(members.map(({ id }) => id)), edges);
  const box = { ...GROUP_CONTENT_ORIGIN, width: 0, height: 0 };
  // The box has no width, so a column centred on it starts half a width left of the origin: 140
  // for a widest node of 280. The shift below takes that back.
  const placed = links.length > 0 ? layeredLayout(members, links, box) : columnLayout(members, box);
  const sizes = new Map(members.map((node) => [node.id, estimateNodeSize(node)]));
  const apart = resolveOverlaps(placed, (id) => sizes.get(id)!);
  // The frame starts where its members do: else it would not stay where it is put.
  const x = Math.min(...apart.map(({ position }) => position.x)) - GROUP_CONTENT_ORIGIN.x;
  const y = Math.min(...apart.map(({ position }) => position.y)) - GROUP_CONTENT_ORIGIN.y;
  // Without members both shifts are infinite, but then there is no node to apply them to.
  return apart.map(({ id, position }) => ({ id, position: { x: position.x - x, y: position.y - y } }));
}

/** Links of members count for their groups, once for each pair. */
function liftEdgesToGroups(edges: readonly Link[], members: ReadonlyMap<string, CanvasNode[]>): Link[] {
  const groupOf = new Map([...members].flatMap(([group, own]) => own.map(({ id }) => [id, group] as const)));
  const lifted = new Map<string, Link>();
  for (const edge of edges) {
    const source = groupOf.get(edge.source) ?? edge.source;
    const target = groupOf.get(edge.target) ?? edge.target;
    // As JSON the pair stays unambiguous whatever characters the ids contain. A link within one
    // group would become a loop and is dropped.
    const key = JSON.stringify([source, target]);
    if (source !== target && !lifted.has(key)) lifted.set(key, { source, target });
  }
  return [...lifted.values()];
}
