import { type CanvasNode, type NodeResult, takesResult, withTaskResult } from '../../common/canvas';
import { generationKindOf } from '../../common/generation';
import { isPlainObject, textOf } from '../../common/json';
import type { PlaceFields } from '../../common/project';
import {
  type BackgroundTask,
  errorOfTask,
  explainTaskError,
  isTaskOfNode,
  modelExchangeOf,
  UNFINISHED,
} from '../../common/tasks';
import { endOfLongFilm } from '../generation';
import { beforeCanvasChanges, changeCanvasNode } from '../projects';
import { translateMain } from '../requests';
import { broadcastNodePatch, taskQueueService } from '../tasks';
import { keepOldSources } from './keepOldSources';

let removeHooks: (() => void)[] = [];

/** From now on finished tasks change their nodes, also while no window shows them, and the windows hear which. */
export function registerCanvasHandlers(): void {
  beforeCanvasChanges(keepOldSources);
  for (const remove of removeHooks) remove();
  removeHooks = [
    taskQueueService.registerTaskQueuedHook(markNode),
    taskQueueService.registerTaskCompleteHook(tellNodeOfEnd),
  ];
}

/** The node that has ordered a task, and of which kinds it may be. */
function nodeOf({ type, args }: BackgroundTask) {
  const kind = generationKindOf(type)?.node;
  const [projectId, nodeId] = [textOf(args.projectId), textOf(args.nodeId)];
  if (!kind || !projectId || !nodeId) return undefined;
  return { kind, place: { projectId, nodeId, episodeId: textOf(args.episodeId) } };
}

/**
 * A task changes its node only while that waits for it. Who orders has said so already, but a task that is taken up
 * again finds the node as its failure has left it. The lock of the canvas keeps this before the task's end.
 */
function markNode(task: BackgroundTask): void {
  const { kind, place } = nodeOf(task) ?? {};
  if (!kind || !place) return;
  changeCanvasNode(place, (node) => {
    if (!kind.types.includes(node.type) || isWaiting(node)) return undefined;
    const data: CanvasNode['data'] = { ...node.data, status: 'generating' };
    delete data.errorMessage;
    return { ...node, data };
  }).catch((error) => console.error('[canvas-patch] Node not marked:', place.nodeId, error));
}

const isWaiting = ({ data }: CanvasNode) => data?.status === 'generating';

/** Puts what an ended task has made, or why it has not, into the node that waits for it. */
export async function tellNodeOfEnd(task: BackgroundTask): Promise<void> {
  const { kind, place } = nodeOf(task) ?? {};
  const end = place && (await endOfLongFilm(task));
  const result = end && kind && resultOf(end, kind.fieldsOf);
  if (!place || !result) return;

  // A cancelled task may end after the one that followed it.
  const hasOthers = hasOtherTask(task, place);
  if (hasOthers && result.status !== 'done') return;
  const { nodeId, ...canvas } = place;
  const tellWindows = () => {
    if (kind.event) broadcastNodePatch(kind.event, { ...canvas, patch: { nodeId, ...result } });
  };
  // A node that only a window holds yet, such as one whose deletion was just undone, hears of it there.
  let isStored = false;
  const isChanged = await changeCanvasNode(place, (node) => {
    isStored = true;
    if (!kind.types.includes(node.type) || !takesResult(node, result)) return undefined;
    const changed = withTaskResult(node, result);
    return hasOthers ? { ...changed, data: { ...changed.data, status: 'generating' } } : changed;
  }).catch((error) => {
    // The disk is full, as a rule: who looks at the node learns it all the same.
    if (!hasOthers) tellWindows();
    throw error;
  });
  if ((isChanged || !isStored) && !hasOthers) tellWindows();
}

function hasOtherTask({ id, type }: BackgroundTask, node: PlaceFields & { nodeId: string }): boolean {
  return taskQueueService
    .getQueue({ type, projectId: node.projectId, nodeId: node.nodeId, status: UNFINISHED })
    .some((other) => other.id !== id && isTaskOfNode(other, node));
}

function asBefore({ status, errorMessage }: Record<string, unknown>): NodeResult {
  const known = (['done', 'error'] as const).find((one) => one === status);
  return { status: known ?? 'idle', errorMessage: textOf(errorMessage), isTakenBack: true };
}

/** Nothing for a task that made nothing. */
function resultOf(
  task: BackgroundTask,
  fieldsOf: (result: Record<string, unknown>) => object | undefined,
): NodeResult | undefined {
  const { id, type, status, result = {} } = task;
  if (status === 'cancelled') {
    if (isPlainObject(result.takenBack)) return asBefore(result.takenBack);
    if (type === 'generate-reverse-prompt') return { status: 'cancelled' };
  }
  const fields = status === 'completed' ? fieldsOf(result) : undefined;
  if (fields) return { status: 'done', ...fields, otherModel: modelExchangeOf(task), madeBy: id };
  const error = errorOfTask(task) || 'Generation failed';
  return { status: 'error', errorMessage: explainTaskError(error, translateMain) };
}
