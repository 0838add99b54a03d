import { z } from 'zod';
import type { CanvasEnvelope } from '../../common/canvas';
import { isPlainObject } from '../../common/json';

const fields = z.record(z.string(), z.unknown());

export const canvasPatchOperationSchema = z.discriminatedUnion('op', [
  z.object({ op: z.literal('updateNode'), nodeId: z.string(), data: fields }),
  z.object({ op: z.literal('appendNodes'), nodes: z.array(fields), edges: z.array(fields).optional() }),
  z.object({ op: z.enum(['add', 'replace', 'remove']), path: z.string(), value: z.unknown().optional() }),
]);

/**
 * One change of a canvas: "updateNode" merges `data` into that of a node, "appendNodes" adds nodes with new ids, the
 * others change the value at a path.
 */
export type CanvasPatchOperation = z.infer<typeof canvasPatchOperationSchema>;
type PathOperation = Extract<CanvasPatchOperation, { path: string }>;
type AppendOperation = Extract<CanvasPatchOperation, { op: 'appendNodes' }>;

/**
 * Changes the document itself, in the order of the list. What cannot be done is skipped and told in `errors`, each
 * in words for the agent.
 */
export function applyCanvasPatchOperations(
  document: CanvasEnvelope,
  operations: CanvasPatchOperation[],
): { applied: number; errors: string[] } {
  const errors: string[] = [];
  let applied = 0;
  let hasConflict = false;
  for (const operation of operations) {
    const faults = apply(operation);
    if (faults.length === 0) applied++;
    errors.push(...faults);
  }
  return { applied, errors };

  function apply(operation: CanvasPatchOperation): string[] {
    switch (operation.op) {
      case 'updateNode': {
        const node = document.nodes.filter(isPlainObject).find(({ id }) => id === operation.nodeId);
        if (!node) return [`updateNode: nodeId not found: ${operation.nodeId}`];
        node.data = { ...(isPlainObject(node.data) && node.data), ...operation.data };
        return [];
      }
      case 'appendNodes': {
        // Edges of a later append may lead to nodes of the one that was refused.
        if (hasConflict) return ['appendNodes: skipped, because an earlier appendNodes was refused'];
        const faults = appendNodes(document, operation);
        hasConflict = faults.length > 0;
        return faults;
      }
      default:
        return changeAtPath(document, operation);
    }
  }
}

function appendNodes(document: CanvasEnvelope, { nodes, edges = [] }: AppendOperation): string[] {
  const takenNodes = findTakenIds(document.nodes, nodes).map((id) => `appendNodes: nodeId conflict: ${id}`);
  if (takenNodes.length > 0) return takenNodes;
  const takenEdges = findTakenIds(document.edges, edges).map((id) => `appendNodes: edgeId conflict: ${id}`);
  if (takenEdges.length > 0) return takenEdges;
  document.nodes.push(...nodes);
  document.edges.push(...edges);
  return [];
}

/** The ids that are in use already, be it by one of the new items themselves. */
function findTakenIds(existing: unknown[], added: Record<string, unknown>[]): unknown[] {
  const used = new Set(existing.filter(isPlainObject).map(({ id }) => id));
  return added.flatMap(({ id }) => {
    if (typeof id !== 'string' || id === '') return [];
    const isTaken = used.has(id);
    used.add(id);
    return isTaken ? [id] : [];
  });
}

function changeAtPath(document: CanvasEnvelope, { op, path, value }: PathOperation): string[] {
  const pointer = canvasPathToPointer(path);
  const failed = [`${op}: failed: ${pointer}`];
  const segments = segmentsOf(pointer);
  const key = segments.pop();
  if (key === undefined) return failed;
  const parent = segments.reduce<unknown>(
    (holder, segment, index) => memberOf(holder, segment, segments[index - 1] === 'nodes'),
    document,
  );
  if (op !== 'add' && memberOf(parent, key) === undefined) return [notFound(op, pointer)];
  const isList = parent === document && (key === 'nodes' || key === 'edges');
  if (isList && !Array.isArray(value)) return failed;
  const isDone = op === 'remove' ? remove(parent, key) : value !== undefined && set(parent, key, value);
  return isDone ? [] : failed;
}

/** Turns `nodes[shot-1].data.items[2]`, `nodes.3.data` and a JSON pointer into a JSON pointer. */
export function canvasPathToPointer(path: string): string {
  const text = path.trim();
  if (text === '' || text.startsWith('/')) return text;
  if (!text.startsWith('nodes[')) return `/${text.replaceAll('.', '/')}`;
  const node = /^nodes\[([^\]]+)\]/.exec(text);
  if (!node) return text;
  let pointer = `/nodes/${node[1]}`;
  for (const [, name, key] of text.slice(node[0].length).matchAll(/\.([^.[]+)|\[([^\]]+)\]/gy)) {
    pointer += `/${name ?? key}`;
  }
  return pointer;
}

function segmentsOf(pointer: string): string[] {
  if (!pointer.startsWith('/')) return [];
  return pointer
    .split('/')
    .filter(Boolean)
    .map((segment) => segment.replaceAll('~1', '/').replaceAll('~0', '~'));
}

const INDEX = /^\d+$/;

/** What an object or a list holds itself: a path never leads into what every object inherits. */
function memberOf(holder: unknown, key: string, byId = false): unknown {
  if (Array.isArray(holder)) {
    if (INDEX.test(key)) return holder[Number(key)];
    return byId ? holder.find((item) => isPlainObject(item) && item.id === key) : undefined;
  }
  return isPlainObject(holder) && Object.hasOwn(holder, key) ? holder[key] : undefined;
}

/** In a list, the place after the last element (also called "-") adds one; there is nothing further out. */
function set(holder: unknown, key: string, value: unknown): boolean {
  if (Array.isArray(holder)) {
    const index = key === '-' ? holder.length : Number(INDEX.test(key) ? key : Number.NaN);
    if (!(index <= holder.length)) return false;
    holder[index] = value;
    return true;
  }
  if (!isPlainObject(holder) || key === '__proto__') return false;
  holder[key] = value;
  return true;
}

function remove(holder: unknown, key: string): boolean {
  if (Array.isArray(holder)) return holder.splice(Number(key), 1).length > 0;
  return isPlainObject(holder) && delete holder[key];
}

function notFound(op: string, pointer: string): string {
  const nodeId = /^\/nodes\/([^/]+)\//.exec(pointer)?.[1];
  const hint =
    nodeId && !INDEX.test(nodeId)
      ? ` (try updateNode with nodeId=${nodeId} or /nodes/{index}/...)`
      : pointer.startsWith('/data/')
        ? ' (canvas root is {nodes, edges}; use /nodes/{nodeId}/data/... or updateNode)'
        : '';
  return `${op}: path not found: ${pointer}${hint}`;
}
