import { type ProjectAsset, toProjectAssetUrl } from '../../assets';
import { isPlainObject, presentFields } from '../../json';
import type { CanvasEdge, CanvasNode } from '../CanvasDocument';
import { shotOfLink } from '../canvasGraph';
import { type Canvas, createCanvasEdge } from '../canvasText';
import { groupOfNewChild, placeNewNodeInGroup } from '../groups/editGroups';
import type { Point } from './boxes';
import type { CanvasNodeType } from './kinds';
import { type CanvasSurroundings, newNodeData, newNodeStyle } from './newNodeData';
import { DEFAULT_NODE_HEIGHT, estimateNodeHeight, estimateNodeWidth } from './nodeSize';
import { normalizeNodeData } from './normalizeNodeData';

/** Where a node goes that hangs under no other. */
const FIRST_PLACE: Point = { x: 280, y: 200 };
const CHILD_OFFSET = 300;
const SIBLING_OFFSET = 120;
const SCENE_OFFSET = 200;
const PANE_STEP = 50;
/** Between a new child and what it would have covered. */
const FREE = 40;

export interface NewCanvasNode {
  id: string;
  kind: CanvasNodeType;
  /** The node it hangs under: it lies beside that one, linked to it, and in the same group. */
  parentId?: string;
  /** "shot-<id>" for a row of a storyboard. */
  sourceHandle?: string;
  groupId?: string;
  /** For a node without a parent. */
  position?: Point;
  /** The fields of its data that the caller knows. */
  data?: Record<string, unknown>;
}

/** `now` in milliseconds; `count` tells apart what is made at the same moment. */
export const canvasNodeId = (now: number, count: number) => `node-${now}-${count}`;

export function addCanvasNode(
  canvas: Canvas,
  { id, kind, parentId, sourceHandle, groupId, position, data: given = {} }: NewCanvasNode,
  surroundings: CanvasSurroundings,
): Canvas {
  const { nodes, edges } = canvas;
  const parent = parentId === undefined ? undefined : nodes.find((node) => node.id === parentId);
  const mustHang = ['canvasScene', 'image', 'video', 'audio'].includes(kind);
  if (parentId !== undefined && !parent && mustHang) return canvas;
  const data = normalizeNodeData(kind, newNodeData(kind, presentFields(given), parent, surroundings), id);
  const node: CanvasNode = {
    id,
    type: kind,
    position:
      kind === 'canvasScene' && parent
        ? placeOfChildScene(parent, edges)
        : childNodePosition(parent, siblingIndexOfNewChild(parent, edges, sourceHandle), position),
    data,
    style: newNodeStyle(kind, data),
    sourcePosition: 'right',
    targetPosition: 'left',
  };
  if (parent) node.position = besideOthers(node, parent, nodes);
  const group = groupOfNewChild(nodes, parent, groupId);
  const edge = parent && edgeToChild(parent, node, sourceHandle);
  return {
    nodes: placeNewNodeInGroup([...nodes, node], id, group),
    edges: edge ? [...edges, edge] : edges,
  };
}

/** Files of the project dropped on the empty canvas, each a little further down; what is no media is left out. */
export function addAssetNodes(
  canvas: Canvas,
  assets: readonly (Pick<ProjectAsset, 'name' | 'type'> & { path?: string })[],
  place: { projectId: string; newId: () => string; groupId?: string; position?: Point },
  surroundings: CanvasSurroundings,
): Canvas {
  const { x, y } = place.position ?? FIRST_PLACE;
  return assets.reduce((current, asset, index) => {
    const { type } = asset;
    if (type !== 'image' && type !== 'video' && type !== 'audio') return current;
    const position = { x: x + PANE_STEP * index, y: y + PANE_STEP * index };
    const data = assetNodeData(place.projectId, { ...asset, type });
    const node = { id: place.newId(), kind: type, groupId: place.groupId, position, data };
    return addCanvasNode(current, node, surroundings);
  }, canvas);
}

/** What a node holds that shows this file. */
export function assetNodeData(
  projectId: string,
  { name, type, path = '' }: { name: string; type: 'image' | 'video' | 'audio'; path?: string },
): { label: string; [address: string]: string } {
  return { label: name, [`${type}Url`]: toProjectAssetUrl(projectId, { name, type, path }) };
}

/** A dialogue is not made from the node it was added at, and a cloned voice takes its sound at a handle of its own. */
function edgeToChild(parent: CanvasNode, { id, type }: CanvasNode, handle?: string): CanvasEdge | undefined {
  if (type === 'aiMultiDialogue') return undefined;
  return createCanvasEdge(parent.id, id, handle, type === 'aiVoiceClone' ? 'audio' : 'target');
}

const outgoing = ({ id }: CanvasNode, edges: CanvasEdge[]) => edges.filter(({ source }) => source === id);

/** How many places below its first sibling a new child lies. At a storyboard the order of the shots counts. */
export function siblingIndexOfNewChild(
  parent: CanvasNode | undefined,
  edges: CanvasEdge[],
  sourceHandle?: string,
): number {
  if (!parent) return 0;
  const links = outgoing(parent, edges);
  const row = shotsInOrder(parent).findIndex(({ id }) => sourceHandle === `shot-${id}`);
  if (row < 0) return links.length;
  return links.filter((edge) => shotOfLink(edge) === undefined).length + row;
}

/** The shots of a storyboard by number; none for every other node. */
export function shotsInOrder({ type, data }: Pick<CanvasNode, 'type' | 'data'>): { id: string }[] {
  const shots = type === 'storyboard' && Array.isArray(data.shots) ? data.shots.filter(isPlainObject) : [];
  const numberOf = ({ shotNumber }: Record<string, unknown>) => Number(shotNumber) || 0;
  return shots.toSorted((a, b) => numberOf(a) - numberOf(b)) as { id: string }[];
}

export function childNodePosition(
  parent: CanvasNode | undefined,
  index = 0,
  otherwise: Point = FIRST_PLACE,
): Point {
  if (!parent) return otherwise;
  return { x: parent.position.x + CHILD_OFFSET, y: parent.position.y + SIBLING_OFFSET * index };
}

/** Nothing is covered: neither a parent that is wide, as a storyboard is, nor the children that it has. */
function besideOthers(node: CanvasNode, parent: CanvasNode, nodes: CanvasNode[]): Point {
  let { x, y } = node.position;
  const edge = parent.position.x + estimateNodeWidth(parent);
  if (x > parent.position.x && x < edge) x = edge + FREE;
  const right = x + estimateNodeWidth(node);
  const inColumn = nodes.filter(
    (other) =>
      other.parentId === parent.parentId &&
      other.position.x < right &&
      other.position.x + estimateNodeWidth(other) > x,
  );
  for (const other of inColumn.sort((a, b) => a.position.y - b.position.y)) {
    const bottom = other.position.y + estimateNodeHeight(other);
    // As low as an empty node may be: it should find a place between two rows.
    if (other.position.y < y + DEFAULT_NODE_HEIGHT && bottom > y) y = bottom + FREE;
  }
  return { x, y };
}

function placeOfChildScene(parent: CanvasNode, edges: CanvasEdge[]): Point {
  const { x, y } = parent.position;
  return { x, y: y + SCENE_OFFSET + SIBLING_OFFSET * outgoing(parent, edges).length };
}
