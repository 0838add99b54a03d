import { normalizeDirectorNodeData } from '../../generation/director/directorNode';
import { normalizeQuorvelStudioData } from '../../generation/studio/studioNode';
import { isPlainObject } from '../../json';
import type { CanvasNode } from '../CanvasDocument';
import { type CanvasNodeData, nodeDataSchemas, repairShots } from './data';
import { type CanvasNodeType, nodeHasResult, REMEMBERED_FIELDS } from './kinds';

/** A node in normal form of one kind, or of any of several. */
export type CanvasNodeOf<Kind extends CanvasNodeType> = {
  [Each in Kind]: Omit<CanvasNode, 'type' | 'data'> & { type: Each; data: CanvasNodeData[Each] };
}[Kind];

export function isNodeOf<Kind extends CanvasNodeType>(
  node: CanvasNode | undefined,
  ...kinds: Kind[]
): node is CanvasNode & CanvasNodeOf<Kind> {
  return kinds.some((kind) => kind === node?.type);
}

// Data are never changed in place, so what was in normal form once still is.
const inNormalForm = new WeakMap<object, CanvasNodeType>();

/**
 * Data in which every field of the kind can be relied on. Never fails: what cannot be used takes its default, alone.
 * `nodeId` names the shots that have no id.
 */
export function normalizeNodeData<Kind extends CanvasNodeType>(
  kind: Kind,
  data: unknown,
  nodeId = 'node',
): CanvasNodeData[Kind] {
  if (isPlainObject(data) && inNormalForm.get(data) === kind) return data as CanvasNodeData[Kind];
  const given = isPlainObject(data) ? data : {};
  const normal = applyRules(kind, given, nodeId);
  // Without this, a medium that somebody has brought would count as set back, and be paid for.
  if (!given.status && nodeHasResult(kind, given)) Object.assign(normal, { status: 'done' });
  inNormalForm.set(normal, kind);
  return normal as CanvasNodeData[Kind];
}

function applyRules(kind: CanvasNodeType, data: Record<string, unknown>, nodeId: string): object {
  if (kind === 'ltxDirector') return { ...normalizeDirectorNodeData(data), ...rememberedIn(data) };
  if (kind === 'quorvelStudio') return { ...normalizeQuorvelStudioData(data), ...rememberedIn(data) };
  const normal = nodeDataSchemas[kind].parse(data);
  for (const [key, value] of Object.entries(normal)) if (value === undefined) delete normal[key];
  return kind === 'storyboard'
    ? { ...normal, shots: repairShots(normal.shots as unknown[], nodeId) }
    : normal;
}

/** For the kinds that drop what they have no name for. */
function rememberedIn(data: Record<string, unknown>): object {
  return Object.fromEntries(
    [...REMEMBERED_FIELDS, 'resultDuration'].flatMap((field) =>
      data[field] === undefined ? [] : [[field, data[field]]],
    ),
  );
}
