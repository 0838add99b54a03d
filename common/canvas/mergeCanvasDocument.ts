/*
 * Combines an agent's write with an existing canvas document, either by replacement or by
 * appending. An append sorts the incoming nodes into new ones and further parts of storyboards
 * already there, checks the ids of nodes, shots and edges, and builds the grown document only if
 * none clashes. Both ways return a new object and leave the existing one as it was.
 */
import { isPlainObject } from '../json';
import type { CanvasEnvelope } from './CanvasDocument';
import type { CanvasValidationIssue } from './validateCanvasDocument';

/** What an agent wants written. */
export interface CanvasWrite {
  nodes: unknown[];
  edges?: unknown[];
  viewport?: unknown;
  meta?: unknown;
}

/**
 * A key left undefined is omitted, since spreading it would overwrite the stored value; null
 * counts as given and replaces it.
 */
const extrasOf = ({ viewport, meta }: CanvasWrite) => ({
  ...(viewport !== undefined && { viewport }),
  ...(meta !== undefined && { meta }),
});

/** An agent's write over its file: replaces nodes and edges and keeps what else the document holds. */
export function mergeCanvasDocument(
  existing: CanvasEnvelope | undefined,
  write: CanvasWrite,
): CanvasEnvelope {
  // Later spreads win, so a write without edges empties the old ones, while an omitted viewport or
  // meta survives.
  return { ...existing, nodes: write.nodes, edges: write.edges ?? [], ...extrasOf(write) };
}

export type CanvasAppendResult =
  { ok: true; doc: CanvasEnvelope } | { ok: false; errors: CanvasValidationIssue[] };

/**
 * Adds nodes and edges; an id that is taken refuses the whole write. Only a storyboard may come again, with more shots: a
 * long one comes in parts.
 */
export function appendToCanvasDocument(
  existing: CanvasEnvelope | undefined,
  write: CanvasWrite,
): CanvasAppendResult {
  const { nodes, edges } = existing ?? { nodes: [], edges: [] };
  const incomingEdges = write.edges ?? [];
  const boards = new Map(nodes.filter(hasShotList).map((board) => [board.id, board.data.shots]));
  const isPart = (node: unknown): node is Storyboard => hasShotList(node) && boards.has(node.id);
  const parts = write.nodes.filter(isPart);
  // A storyboard with a taken id but no shots array is no part, so it lands here and is refused as
  // a conflict.
  const added = write.nodes.filter((node) => !isPart(node));
  // All clashes are gathered before refusing, so one answer names each of them; the delegation
  // hint goes only on the first node conflict.
  const errors = [
    ...takenIds(nodes, added).map((id, at) =>
      conflict(`nodes[${id}]`, `nodeId conflict: ${id}`, at === 0 ? CHANGE_NODES + DELEGATE : CHANGE_NODES),
    ),
    ...parts.flatMap(({ id, data }) =>
      takenIds(boards.get(id) ?? [], data.shots).map((shotId) =>
        conflict(
          `nodes[${id}].data.shots[${shotId}]`,
          `shotId conflict: ${shotId}`,
          'append only the new shots; change others with patch_canvas_json updateNode',
        ),
      ),
    ),
    ...takenIds(edges, incomingEdges).map((id) =>
      conflict(`edges[${id}]`, `edgeId conflict: ${id}`, 'use a new unique edge id for append mode'),
    ),
  ];
  if (errors.length > 0) return { ok: false, errors };
  const grown = nodes.map((node) => {
    const more = hasShotList(node) ? parts.filter(({ id }) => id === node.id) : [];
    if (!hasShotList(node) || more.length === 0) return node;
    // Several parts for one board join in the order written: s1, s2 in the file plus parts [s3]
    // and [s4] give s1 to s4. Only shots are taken from a part; its other fields are dropped.
    const shots = [...node.data.shots, ...more.flatMap(({ data }) => data.shots)];
    return { ...node, data: { ...node.data, shots } };
  });
  const doc = {
    ...existing,
    nodes: [...grown, ...added],
    edges: [...edges, ...incomingEdges],
    ...extrasOf(write),
  };
  return { ok: true, doc };
}

const CHANGE_NODES = 'use patch_canvas_json updateNode to modify existing nodes, or use a new unique nodeId';
/** The orchestrator has no such tool for a film. */
const DELEGATE = '; without that tool delegate the change to assetGraphBuilder';

interface Storyboard {
  id: unknown;
  data: { shots: unknown[] };
}

const hasShotList = (node: unknown): node is Storyboard =>
  isPlainObject(node) &&
  node.type === 'storyboard' &&
  isPlainObject(node.data) &&
  Array.isArray(node.data.shots);

/**
 * Entries that are no objects, or whose id is empty or no string, are skipped and so never
 * conflict.
 */
function takenIds(existing: unknown[], incoming: unknown[]): unknown[] {
  const idsOf = (items: unknown[]) =>
    items.filter(isPlainObject).flatMap(({ id }) => (typeof id === 'string' && id !== '' ? [id] : []));
  const taken = new Set(idsOf(existing));
  return idsOf(incoming).filter((id) => taken.has(id));
}

function conflict(path: string, message: string, suggestion: string): CanvasValidationIssue {
  return { path, code: 'id_conflict', message, suggestion };
}
