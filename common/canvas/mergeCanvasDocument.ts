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

const extrasOf = ({ viewport, meta }: CanvasWrite) => ({
  ...(viewport !== undefined && { viewport }),
  ...(meta !== undefined && { meta }),
});

/** An agent's write over its file: replaces nodes and edges and keeps what else the document holds. */
export function mergeCanvasDocument(
  existing: CanvasEnvelope | undefined,
  write: CanvasWrite,
): CanvasEnvelope {
  return { ...existing, nodes: write.nodes, edges: write.edges ?? [], ...extrasOf(write) };
}

export type CanvasAppendResult =
  { ok: true; doc: CanvasEnvelope } | { ok: false; errors: CanvasValidationIssue[] };

/** Adds nodes and edges; an id that is taken refuses the whole write. */
export function appendToCanvasDocument(
  existing: CanvasEnvelope | undefined,
  write: CanvasWrite,
): CanvasAppendResult {
  const { nodes, edges } = existing ?? { nodes: [], edges: [] };
  const incomingEdges = write.edges ?? [];
  const errors = [
    ...takenIds(nodes, write.nodes).map((id) =>
      conflict(
        `nodes[${id}]`,
        `nodeId conflict: ${id}`,
        'use patch_canvas_json updateNode to modify existing nodes, or use a new unique nodeId',
      ),
    ),
    ...takenIds(edges, incomingEdges).map((id) =>
      conflict(`edges[${id}]`, `edgeId conflict: ${id}`, 'use a new unique edge id for append mode'),
    ),
  ];
  if (errors.length > 0) return { ok: false, errors };
  const doc = {
    ...existing,
    nodes: [...nodes, ...write.nodes],
    edges: [...edges, ...incomingEdges],
    ...extrasOf(write),
  };
  return { ok: true, doc };
}

function takenIds(existing: unknown[], incoming: unknown[]): unknown[] {
  const idsOf = (items: unknown[]) =>
    items.filter(isPlainObject).flatMap(({ id }) => (typeof id === 'string' && id !== '' ? [id] : []));
  const taken = new Set(idsOf(existing));
  return idsOf(incoming).filter((id) => taken.has(id));
}

function conflict(path: string, message: string, suggestion: string): CanvasValidationIssue {
  return { path, code: 'id_conflict', message, suggestion };
}
