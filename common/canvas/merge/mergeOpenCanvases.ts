import { isPlainObject, isSame, parseJson, tryParseJson } from '../../json';
import type { CanvasEdge, CanvasNode } from '../CanvasDocument';
import { type Canvas, readOpenCanvas, serializeCanvasDocument } from '../canvasText';
import { orderGroupsFirst, refreshGroupChildCounts, repairGroupLinks } from '../groups/editGroups';
import { isCollapsed, isGroup, refitExpandedGroups, releaseFromGroup } from '../groups/frame';
import { keepList, mapNodes, moveNode, type Point } from '../nodes/boxes';
import { isAiNodeType, OUTCOME_FIELDS } from '../nodes/kinds';
import { mergeFields, mergeLists, mergeValues } from './mergeValues';

// The window, the agents and the ends of jobs change one canvas at the same time. What the window changed since
// `base`, the canvas that it last read or wrote, stands; all else is as the file has it by now.

/** The text to write for a window's canvas when the file may have changed since the window last saw it. */
export function mergeCanvasTexts(base: string | undefined, mine: string, theirs: string | undefined): string {
  if (theirs === undefined || theirs === mine) return mine;
  const stored = tryParseJson(theirs);
  const { nodes: _nodes, edges: _edges, ...others } = isPlainObject(stored) ? stored : {};
  // The usual save, and of a large canvas: nobody else has written, and nothing need be looked into.
  if (theirs === base) {
    const hasOthers = Object.keys(others).length > 0;
    return hasOthers ? JSON.stringify({ ...others, ...parseJson(mine) }, null, 2) : mine;
  }
  const file = readOrNothing(theirs);
  // Nobody can work with what is no canvas any more, and the window still holds all that it was.
  if (!file) return mine;
  const known = (base !== undefined && readOrNothing(base)) || { nodes: [], edges: [] };
  const merged = mergeOpenCanvases(known, readOpenCanvas(mine), file);
  return serializeCanvasDocument(merged.nodes, merged.edges, others);
}

function readOrNothing(text: string): Canvas | undefined {
  try {
    return readOpenCanvas(text);
  } catch {
    return undefined;
  }
}

/**
 * The open canvas with what others have changed. Nodes and links in which nothing is new stay the same objects,
 * with all that the graph widget keeps in them.
 */
export function mergeOpenCanvases(base: Canvas, mine: Canvas, theirs: Canvas): Canvas {
  const merged = mergeLists(base.nodes, mine.nodes, theirs.nodes, idOf, mergeNode, isNodeEdited);
  const nodes = keepList(mine.nodes, tidyGroups(releaseOrphans(merged, [mine, theirs, base])));
  const there = new Set(theirs.nodes.map(idOf));
  // A link that went along with a node stays when the node stays after all.
  const wentWithNode = (_: CanvasEdge, { source, target }: CanvasEdge) =>
    !there.has(source) || !there.has(target);
  const edges = mergeLists(base.edges, mine.edges, theirs.edges, idOf, mergeEdge, wentWithNode);
  return { nodes, edges: keepList(mine.edges, withoutLooseEdges(nodes, edges)) };
}

/** What one edit has changed, as the canvas was before and after it. */
export interface CanvasStep {
  before: Canvas;
  after: Canvas;
}

/** The canvas as if that edit had not been made. What has been changed since, by whomever, stays. */
export function takeBack({ before, after }: CanvasStep, now: Canvas): Canvas {
  const { nodes, edges } = mergeOpenCanvases(inFramesOf(now, after), now, inFramesOf(now, before));
  return { nodes: refitExpandedGroups(nodes), edges };
}

/**
 * The same places on the canvas, counted from where the open groups lie in `now`: their frames follow from their members,
 * and may have changed for many reasons.
 */
function inFramesOf(now: Canvas, { nodes, edges }: Canvas): Canvas {
  const isOpen = (node: CanvasNode) => isGroup(node) && !isCollapsed(node);
  const frames = new Map(now.nodes.filter(isOpen).map(({ id, position }) => [id, position]));
  const shifts = new Map<string | undefined, Point>();
  for (const { id, position } of nodes.filter(isOpen)) {
    const frame = frames.get(id);
    if (frame) shifts.set(id, { x: position.x - frame.x, y: position.y - frame.y });
  }
  const shifted = mapNodes(nodes, (node) => {
    const [own, ofGroup] = [shifts.get(node.id), shifts.get(node.parentId)];
    const { x, y } = node.position;
    if (own) return moveNode(node, { x: x - own.x, y: y - own.y });
    return ofGroup ? moveNode(node, { x: x + ofGroup.x, y: y + ofGroup.y }) : node;
  });
  return { nodes: shifted, edges };
}

const idOf = ({ id }: { id: string }) => id;

function mergeNode(base: CanvasNode | undefined, mine: CanvasNode, theirs: CanvasNode): CanvasNode {
  const place = isSame(placeOf(theirs), base && placeOf(base)) || isMoved(base, mine) ? mine : theirs;
  const fields = mergeFields(fieldsOf(base), fieldsOf(mine), fieldsOf(theirs));
  const data = mergeData(base, mine, theirs);
  const isMine = place === mine && data === mine.data && isSame(fields, fieldsOf(mine));
  if (isMine) return mine;
  const { parentId: _parent, extent: _extent, expandParent: _expand, ...rest } = mine;
  const merged = { ...rest, ...fields, ...placeOf(place), data };
  const isFolded = isGroup(theirs) && isCollapsed(merged) !== isCollapsed(mine);
  if (isFolded) merged.style = theirs.style;
  if (isSame(merged.style, mine.style)) return merged;
  // What the widget has measured counts more than the style, and is of the old size.
  const { width: _width, height: _height, measured: _measured, ...resized } = merged;
  return resized;
}

/** A place counts from a group's corner, so the two belong together. */
function placeOf({ position: { x, y }, parentId, extent, expandParent }: CanvasNode) {
  return { position: { x, y }, ...(parentId !== undefined && { parentId, extent, expandParent }) };
}

function isMoved(base: CanvasNode | undefined, mine: CanvasNode): boolean {
  return !base || !isSame(placeOf(base), placeOf(mine));
}

/** The frame of an open group follows from its members, and how large they are only the window knows. */
function fieldsOf(node: CanvasNode | undefined): Partial<CanvasNode> {
  if (!node) return {};
  const { type, style, sourcePosition, targetPosition, zIndex } = node;
  const isFrame = isGroup(node) && !isCollapsed(node);
  return { type, sourcePosition, targetPosition, zIndex, ...(!isFrame && { style }) };
}

/** A job that ended in the file has ended: what it made goes together with what it says about it. */
function mergeData(base: CanvasNode | undefined, mine: CanvasNode, theirs: CanvasNode) {
  const merged = mergeFields(base?.data ?? {}, mine.data, theirs.data);
  if (!base || !isAiNodeType(theirs.type)) return merged;
  const outcomeOf = ({ data }: CanvasNode) =>
    Object.fromEntries(Object.entries(data).filter(([key]) => OUTCOME_FIELDS.has(key)));
  const outcome = outcomeOf(theirs);
  if (isSame(outcome, outcomeOf(base)) || isSame(outcome, outcomeOf(mine))) return merged;
  const others = Object.entries(merged).filter(([key]) => !OUTCOME_FIELDS.has(key));
  return { ...Object.fromEntries(others), ...outcome };
}

function isNodeEdited(base: CanvasNode, mine: CanvasNode): boolean {
  const ownOf = ({ data }: CanvasNode) => ({ ...data, childCount: undefined });
  return isMoved(base, mine) || !isSame(fieldsOf(base), fieldsOf(mine)) || !isSame(ownOf(base), ownOf(mine));
}

function mergeEdge(base: CanvasEdge | undefined, mine: CanvasEdge, theirs: CanvasEdge): CanvasEdge {
  return mergeValues(base, mine, theirs) as CanvasEdge;
}

/** Members whose group is gone stay where they were seen. */
function releaseOrphans(nodes: CanvasNode[], sources: Canvas[]): CanvasNode[] {
  const groups = new Set(nodes.filter(isGroup).map(idOf));
  return mapNodes(nodes, (node) => {
    if (node.parentId === undefined || groups.has(node.parentId)) return node;
    const known = sources.flatMap((canvas) => canvas.nodes.filter(({ id }) => id === node.parentId));
    return known[0] ? releaseFromGroup(node, known[0].position) : node;
  });
}

function tidyGroups(nodes: CanvasNode[]): CanvasNode[] {
  const repaired = repairGroupLinks(nodes);
  const collapsed = new Map(repaired.filter(isGroup).map((group) => [group.id, isCollapsed(group)]));
  const shown = mapNodes(repaired, (node) => {
    const hidden = node.parentId !== undefined && collapsed.get(node.parentId) === true;
    if (hidden === Boolean(node.hidden)) return node;
    const { hidden: _hidden, ...rest } = node;
    return hidden ? { ...rest, hidden } : rest;
  });
  return orderGroupsFirst(refreshGroupChildCounts(shown));
}

/** The links whose ends are there: the nodes, and the row of the storyboard that a link leaves from. */
export function withoutLooseEdges(nodes: readonly CanvasNode[], edges: CanvasEdge[]): CanvasEdge[] {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const hasRow = ({ type, data }: CanvasNode, handle: string) =>
    type !== 'storyboard' ||
    !handle.startsWith('shot-') ||
    (data.shots as { id: string }[]).some(({ id }) => handle === `shot-${id}`);
  const tied = edges.filter(({ source, target, sourceHandle }) => {
    const from = byId.get(source);
    return from && byId.has(target) && hasRow(from, sourceHandle ?? 'source');
  });
  return keepList(edges, tied);
}
