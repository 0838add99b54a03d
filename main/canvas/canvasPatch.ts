import { z } from 'zod';
import { type CanvasEnvelope, placeByNumber, shotNumberOf } from '../../common/canvas';
import { isPlainObject, isSame } from '../../common/json';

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
  const notes: string[] = [];
  let applied = 0;
  let hasConflict = false;
  for (const operation of operations) {
    const faults = apply(operation);
    if (faults.length === 0) applied++;
    errors.push(...faults);
  }
  return { applied, errors: [...errors, ...notes] };

  function apply(operation: CanvasPatchOperation): string[] {
    switch (operation.op) {
      case 'updateNode': {
        const isMeant = (node: unknown) => isPlainObject(node) && node.id === operation.nodeId;
        const node = document.nodes.find(isMeant) as Record<string, unknown> | undefined;
        if (!node) return [`updateNode: nodeId not found: ${operation.nodeId}`];
        const before = isPlainObject(node.data) ? node.data : {};
        const [twice] = findTakenIds([], operation.data.shots);
        if (twice) return [`updateNode: two shots for ${operation.nodeId} have the id "${twice}"`];
        const { shots, left } = mergeShots(before.shots, operation.data.shots);
        node.data = { ...before, ...operation.data, ...(shots && { shots }) };
        if (left.length > 0) notes.push(keptShots(operation.nodeId, left));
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

/** Gives nodes what they take after a change, by their ids. */
export function updateNodes(document: CanvasEnvelope, found: ReadonlyMap<string, object>): void {
  for (const [nodeId, data] of found) {
    applyCanvasPatchOperations(document, [{ op: 'updateNode', nodeId, data: { ...data } }]);
  }
}

/**
 * Agents often send only the shots that they change. The others stay, and so does what a shot says besides. Only a list
 * that changes nothing else leaves shots out to delete them.
 */
function mergeShots(before: unknown, given: unknown): { shots?: unknown[]; left: string[] } {
  if (!Array.isArray(before) || !Array.isArray(given)) return { left: [] };
  const idOf = (shot: unknown) => (isPlainObject(shot) && typeof shot.id === 'string' ? shot.id : undefined);
  const old = new Map(before.map((shot) => [idOf(shot), shot]));
  const changed = given.map((shot) => {
    const known = old.get(idOf(shot));
    if (!isPlainObject(known) || !isPlainObject(shot)) return shot;
    const fields = [known.customFields, shot.customFields].filter(isPlainObject);
    return { ...known, ...shot, ...(fields.length > 0 && { customFields: Object.assign({}, ...fields) }) };
  });
  const now = new Map(changed.map((shot) => [idOf(shot), shot]));
  const left = [...old.keys()].filter((id) => id !== undefined && !now.has(id)) as string[];
  const isShorter = changed.every((shot) => isSame(shot, old.get(idOf(shot))));
  if (left.length === 0 || isShorter) return { shots: changed, left: [] };
  const added = changed.filter((shot) => !old.has(idOf(shot)));
  const all = [...before.map((shot) => now.get(idOf(shot)) ?? shot), ...added];
  const isMoved = (shot: unknown) =>
    added.includes(shot) || shotNumberOf(shot) !== shotNumberOf(old.get(idOf(shot)));
  return { shots: placeByNumber(all, changed.filter(isMoved)), left };
}

const keptShots = (nodeId: string, left: string[]) =>
  `updateNode: shots ${left.join(', ')} of ${nodeId} were not in the list and stay as they are; to delete one, remove /nodes/${nodeId}/data/shots/{shotId}`;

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
function findTakenIds(existing: unknown[], added: unknown): string[] {
  const used = new Set(existing.filter(isPlainObject).map(({ id }) => id));
  return (Array.isArray(added) ? added : []).filter(isPlainObject).flatMap(({ id }) => {
    if (typeof id !== 'string' || id === '') return [];
    const isTaken = used.has(id);
    used.add(id);
    return isTaken ? [id] : [];
  });
}

function changeAtPath(document: CanvasEnvelope, { op, path, value }: PathOperation): string[] {
  const pointer = canvasPathToPointer(path);
  const failed = (reason = '') => [`${op}: failed: ${pointer}${reason && ` (${reason})`}`];
  const segments = segmentsOf(pointer);
  const last = segments.pop();
  if (last === undefined) return failed();
  const parent = segments.reduce<unknown>((holder, segment) => memberOf(holder, segment), document);
  const key = placeOf(parent, last);
  const old = memberOf(parent, key);
  if (op !== 'add' && old === undefined) return [notFound(op, pointer)];
  const isList = parent === document && (key === 'nodes' || key === 'edges');
  if (isList && !Array.isArray(value)) return failed();
  if (op === 'remove') {
    if (!remove(parent, key)) return failed();
    if (parent === document.nodes && isPlainObject(old)) cutLoose(document, old.id);
    return [];
  }
  if (value === undefined) return failed('no value');
  if (!Array.isArray(parent)) return set(parent, key, value) ? [] : failed();
  const reason = setInList(parent, key, value, op);
  return reason ? failed(reason) : [];
}

/** A link needs both of its ends. */
function cutLoose(document: CanvasEnvelope, nodeId: unknown): void {
  document.edges = document.edges.filter(
    (edge) => !isPlainObject(edge) || (edge.source !== nodeId && edge.target !== nodeId),
  );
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
function memberOf(holder: unknown, key: string): unknown {
  if (Array.isArray(holder)) return holder[Number(placeOf(holder, key))];
  return isPlainObject(holder) && Object.hasOwn(holder, key) ? holder[key] : undefined;
}

/** Nodes, links and shots are also known by their ids: whoever counts them in a long list takes the wrong one. */
function placeOf(holder: unknown, key: string): string {
  if (!Array.isArray(holder) || INDEX.test(key)) return key;
  const index = holder.findIndex((item) => isPlainObject(item) && item.id === key);
  return index < 0 ? key : String(index);
}

function set(holder: unknown, key: string, value: unknown): boolean {
  if (!isPlainObject(holder) || key === '__proto__') return false;
  holder[key] = value;
  return true;
}

/** An addition goes before the element that is named, or with "-" to the end. Answers why it cannot be made. */
function setInList(list: unknown[], key: string, value: unknown, op: 'add' | 'replace'): string | undefined {
  const place = key === '-' ? list.length : INDEX.test(key) ? Number(key) : Number.NaN;
  if (!(place <= list.length)) {
    return `the list has no "${key}": name the element before which the new one goes, or "-" for the end`;
  }
  const replaced = op === 'replace' ? 1 : 0;
  // Links find nodes and shots by their ids.
  const [taken] = findTakenIds(list.toSpliced(place, replaced), [value]);
  if (taken) return `the list has an element with the id "${taken}" already`;
  list.splice(place, replaced, value);
  return undefined;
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
