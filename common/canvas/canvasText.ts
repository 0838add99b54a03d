/*
 * Turns the text of a canvas into nodes and edges that can be used as they stand, and turns them
 * back into text. On reading, nodes are mended one by one, then group links, child counts and
 * order are put right, and at last groups are moved to fit their members; edges are mended
 * separately. On writing, only a fixed set of fields is kept and node data is normalized again, so
 * state that lives only in an open window stays out of the text. Ids are settled first on reading,
 * because the group steps find members by them.
 */
import { isPlainObject, parseJson } from '../json';
import type { CanvasEdge, CanvasNode, NodeStyle } from './CanvasDocument';
import { orderGroupsFirst, refreshGroupChildCounts, repairGroupLinks } from './groups/editGroups';
import { refitExpandedGroups } from './groups/frame';
import { type CanvasNodeData, freeId } from './nodes/data';
import { type CanvasNodeType, isCanvasNodeType } from './nodes/kinds';
import { normalizeNodeData } from './nodes/normalizeNodeData';
import { storyboardNodeMinWidth } from './nodes/storyboardColumns';

/** An open canvas. */
export interface Canvas {
  nodes: CanvasNode[];
  edges: CanvasEdge[];
}

/** The look of every link. */
export const EDGE_MARKER = { type: 'arrowclosed', width: 12, height: 12 } as const;

/**
 * The canvas that a text holds, as a window opens it and orders are read from it. Raises an error only for a text that is no canvas at all; a node,
 * a link or a field that cannot be used as it stands is mended alone.
 */
export function readOpenCanvas(text: string): Canvas {
  const document: unknown = parseJson(text);
  // The defaults stand in for missing lists only; `nodes: null` is still refused below.
  const { nodes = [], edges = [] } = isPlainObject(document) ? document : {};
  // The document is tested again because the empty fallback above would let a list or a number
  // pass as an empty canvas.
  if (!isPlainObject(document) || !Array.isArray(nodes) || !Array.isArray(edges)) {
    throw new Error('canvas.json must be an object with lists of nodes and edges');
  }
  // The order matters: links are compared by mended ids, and members are counted only after dead
  // links and empty groups are gone.
  const stored = orderGroupsFirst(refreshGroupChildCounts(repairGroupLinks(normalizeNodes(nodes))));
  return { nodes: fitStoredGroups(stored), edges: normalizeEdges(edges) };
}

/** The text to write. The same nodes and edges always give the same text. */
export function serializeCanvasDocument(
  nodes: CanvasNode[],
  edges: CanvasEdge[],
  /** Top-level fields of other programs, such as `viewport`. */
  others: Record<string, unknown> = {},
): string {
  // `others` is spread first, so a `nodes` or `edges` field in it cannot replace the real lists.
  const document = { ...others, nodes: nodes.map(storedNode), edges: edges.map(storedEdge) };
  // Fields that are `undefined` are left out by `JSON.stringify`, so optional ones need no test of
  // their own.
  return JSON.stringify(document, null, 2);
}

/** What the file keeps of a node. */
function storedNode(node: CanvasNode): CanvasNode {
  const { id, type, position, data, style, sourcePosition, targetPosition } = node;
  // The optional fields are written only when set, so `hidden: false` gives the same text as no
  // `hidden`. The zIndex is tested by type instead, since 0 must be kept.
  const { parentId, extent, expandParent, hidden, zIndex } = node;
  return {
    id,
    type,
    position: { x: position.x, y: position.y },
    data: isCanvasNodeType(type) ? normalizeNodeData(type, data, id) : data,
    style,
    sourcePosition,
    targetPosition,
    ...(parentId && { parentId }),
    ...(extent && { extent }),
    ...(expandParent && { expandParent }),
    ...(hidden && { hidden }),
    ...(typeof zIndex === 'number' && { zIndex }),
  };
}

/**
 * Picks fields by name, as for nodes, so marks such as a selection are not written.
 */
function storedEdge(edge: CanvasEdge): CanvasEdge {
  const { id, source, target, sourceHandle, targetHandle, type, markerEnd, style } = edge;
  return { id, source, target, sourceHandle, targetHandle, type, markerEnd, style };
}

function normalizeNodes(stored: unknown[]): CanvasNode[] {
  const taken = new Set<string>();
  // Entries that are not objects go before the numbering, so `[null, {}]` gives `node-1`.
  return stored.filter(isPlainObject).map((node, index) => {
    // The first node with an id keeps it, and later ones get a free variant such as `a-2`. Links
    // that name `a` therefore stay with the first.
    const id = freeId(idOf(node.id) ?? `node-${index + 1}`, taken);
    taken.add(id);
    return normalizeCanvasNode({ ...node, id });
  });
}

/**
 * Mends one node, field by field. The fallback id serves callers that pass a node without one; the
 * list reader above has already given each node its id.
 */
export function normalizeCanvasNode(stored: Record<string, unknown>): CanvasNode {
  const id = idOf(stored.id) ?? 'node-unknown';
  const type: CanvasNodeType = isCanvasNodeType(stored.type) ? stored.type : 'canvasScene';
  // Missing or `null` data gets first values; any other data, however broken, is left to the
  // normalizer of its kind.
  const data = normalizeNodeData(type, stored.data ?? firstData(type, id), id);
  const parentId = idOf(stored.parentId);
  // The fields of membership come as a set: without a parent id, `extent`, `expandParent` and
  // `hidden` are all dropped. `expandParent` is on unless the file says `false`.
  return {
    id,
    type,
    position: positionOf(stored.position),
    data,
    style: styleOf(type, data, stored.style),
    sourcePosition: typeof stored.sourcePosition === 'string' ? stored.sourcePosition : 'right',
    targetPosition: typeof stored.targetPosition === 'string' ? stored.targetPosition : 'left',
    ...(parentId !== undefined && {
      parentId,
      extent: 'parent' as const,
      expandParent: stored.expandParent !== false,
    }),
    ...(stored.hidden === true && parentId !== undefined && { hidden: true }),
    ...(typeof stored.zIndex === 'number' && { zIndex: stored.zIndex }),
  };
}

function firstData(type: CanvasNodeType, id: string) {
  return type === 'nodeGroup' ? {} : { label: id, content: '' };
}

/**
 * Each coordinate is mended alone: `{ x: '5' }` gives 5 and 0.
 */
function positionOf(stored: unknown): CanvasNode['position'] {
  const { x, y } = isPlainObject(stored) ? stored : {};
  return { x: finite(x), y: finite(y) };
}

function styleOf(type: CanvasNodeType, data: object, stored: unknown): NodeStyle {
  // The width follows from the columns, and a stored one is ignored: the 9 in the tests becomes
  // 784.
  if (type === 'storyboard') {
    const { customColumns, columnWidths } = data as CanvasNodeData['storyboard'];
    return { width: storyboardNodeMinWidth(customColumns, columnWidths), height: 'auto' };
  }
  // A stored style is taken whole; its fields are not checked here.
  if (isPlainObject(stored)) return stored as NodeStyle;
  return type === 'nodeGroup' ? { width: 400, height: 300 } : { width: 280, height: 'auto' };
}

/**
 * Groups in a file may lie anywhere around their members, and only their places are mended here: how high the
 * members are is known once they are drawn, and until then a stored frame tells better than a guess.
 */
function fitStoredGroups(stored: CanvasNode[]): CanvasNode[] {
  // Taken before the refit, which replaces the frames.
  const sizes = new Map(stored.map(({ id, style }) => [id, style]));
  return refitExpandedGroups(stored).map((node) => {
    if (node.type !== 'nodeGroup') return node;
    // The sizes that come from estimates are removed, so that they do not pass for measured ones.
    const { measured: _measured, width: _width, height: _height, ...group } = node;
    const { width, height } = sizes.get(node.id) ?? {};
    // Both sides must be numbers; with a height of `auto`, the group keeps the fitted style.
    const isStored = typeof width === 'number' && typeof height === 'number';
    return isStored ? { ...group, style: { ...group.style, width, height } } : group;
  });
}

function normalizeEdges(stored: unknown[]): CanvasEdge[] {
  const byId = new Map<string, CanvasEdge>();
  for (const entry of stored.filter(isPlainObject)) {
    const edge = normalizeCanvasEdge(entry);
    if (!edge) continue;
    const twin = byId.get(edge.id);
    // Compares what the two links join, not their ids. A link with a used id is dropped if it
    // joins the same handles of the same nodes, and otherwise gets an id of its own, as `e`
    // becomes `e-2`.
    const isRepeated = twin && edgeId(twin) === edgeId(edge);
    if (!isRepeated) {
      const id = freeId(edge.id, byId);
      byId.set(id, id === edge.id ? edge : { ...edge, id });
    }
  }
  return [...byId.values()];
}

/** Nothing for a link that does not say what it joins. */
export function normalizeCanvasEdge(stored: Record<string, unknown>): CanvasEdge | undefined {
  const [source, target] = [idOf(stored.source), idOf(stored.target)];
  if (source === undefined || target === undefined) return undefined;
  // Missing handles arrive as `undefined`, so the default parameters fill in `source` and
  // `target`.
  const made = createCanvasEdge(source, target, idOf(stored.sourceHandle), idOf(stored.targetHandle));
  return {
    ...made,
    id: idOf(stored.id) ?? made.id,
    type: typeof stored.type === 'string' ? stored.type : made.type,
    markerEnd: stored.markerEnd ?? made.markerEnd,
  };
}

/**
 * The id follows from the ends: `a` to `b` gives `edge-a-source-b-target`, so making the same link
 * twice gives the same id.
 */
export function createCanvasEdge(
  source: string,
  target: string,
  sourceHandle = 'source',
  targetHandle = 'target',
): CanvasEdge {
  const edge = { source, target, sourceHandle, targetHandle, type: 'default', markerEnd: EDGE_MARKER };
  return { id: edgeId(edge), ...edge };
}

const edgeId = ({ source, sourceHandle, target, targetHandle }: Omit<CanvasEdge, 'id'>) =>
  `edge-${source}-${sourceHandle}-${target}-${targetHandle}`;

/**
 * Numbers count as ids and become text, 0 included; an empty text counts as no id.
 */
function idOf(value: unknown): string | undefined {
  const id = typeof value === 'number' ? String(value) : value;
  return typeof id === 'string' && id !== '' ? id : undefined;
}

/**
 * Texts that hold a number are converted; a blank text, `null`, `NaN` or an infinite value becomes
 * 0.
 */
function finite(value: unknown): number {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return Number.isFinite(number) ? (number as number) : 0;
}
