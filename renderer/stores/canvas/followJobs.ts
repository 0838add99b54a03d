import type { CanvasNodePatch } from '../../../bridge';
import type { NodeResult } from '../../../common/canvas';
import { generationKindOf, NODE_EVENTS } from '../../../common/generation';
import { belongsTo, type PlaceFields } from '../../../common/project';
import { explainTaskError, isActiveTask, type MediaTaskItem } from '../../../common/tasks';
import { t } from '../../language';

/** Tells what the jobs for the nodes of one canvas have made, whoever has ordered them. The answer ends it. */
export function followJobs(
  place: PlaceFields,
  ended: (nodeId: string, result: NodeResult) => void,
): () => void {
  const start = Date.now();
  const told = new Set<string>();

  function hear(task: MediaTaskItem): void {
    if (!task.nodeId || !isOfCanvas(task, place)) return;
    if (isActiveTask(task)) {
      told.delete(task.id);
      return;
    }
    // Only an end that comes now: the list also tells of jobs that were done long ago. A quick one is never seen at work.
    if (told.has(task.id) || task.updatedAt < start) return;
    told.add(task.id);
    // Of the others an event of their own says more.
    if (generationKindOf(task.queueType)?.node?.event) return;
    const result = resultOf(task);
    if (result) ended(task.nodeId, result);
  }

  function hearPatch({ projectId, episodeId, patch: { nodeId, ...result } }: CanvasNodePatch): void {
    if (projectId === place.projectId && (episodeId ?? undefined) === place.episodeId) ended(nodeId, result);
  }

  const { canvas, mediaTask } = appBridge;
  const stops = [
    mediaTask.onQueueUpdated(({ tasks }) => tasks.forEach(hear)),
    ...NODE_EVENTS.map((event) => canvas[event](hearPatch)),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** The nodes of a canvas for which a job waits or runs, or is just being ordered; nothing when nobody can tell. */
export async function findBusyNodes(place: PlaceFields): Promise<ReadonlySet<string> | undefined> {
  const { projectId } = place;
  const answer = await appBridge.mediaTask
    .getQueue({ projectId, status: ['queued', 'generating'] })
    .catch(() => undefined);
  if (!answer?.success) return undefined;
  const { tasks, ordering = [] } = answer;
  return new Set([
    ...tasks.filter((task) => isOfCanvas(task, place)).flatMap(({ nodeId }) => nodeId ?? []),
    ...ordering.filter((node) => belongsTo(place, node)).map(({ nodeId }) => nodeId),
  ]);
}

/** Whether this machine has ever ordered something for a node; nothing when nobody can tell. */
export async function hasOrdered(place: PlaceFields, nodeId: string): Promise<boolean | undefined> {
  const { projectId } = place;
  const answer = await appBridge.mediaTask.getQueue({ projectId, withDeleted: true }).catch(() => undefined);
  if (!answer?.success) return undefined;
  return answer.tasks.some((task) => task.nodeId === nodeId && isOfCanvas(task, place));
}

/** How the last job of each node has ended, for nodes that were not there to hear of it. */
export async function findLastResults(place: PlaceFields): Promise<ReadonlyMap<string, NodeResult>> {
  const { projectId } = place;
  const answer = await appBridge.mediaTask.getQueue({ projectId, withDeleted: true }).catch(() => undefined);
  const results = new Map<string, NodeResult>();
  // The newest comes first.
  for (const task of answer?.success ? answer.tasks.toReversed() : []) {
    const result = task.request.episodeId === place.episodeId && !isActiveTask(task) && resultOf(task);
    if (task.nodeId && result) results.set(task.nodeId, result);
  }
  return results;
}

function isOfCanvas({ projectId, request }: MediaTaskItem, place: PlaceFields): boolean {
  return belongsTo(place, { projectId, episodeId: request.episodeId as string | undefined });
}

/** Nothing for a job that no node orders, or that has made nothing. */
function resultOf(task: MediaTaskItem): NodeResult | undefined {
  const { queueType, status, error = '', assetUrl, resultText, analysisText, otherModel } = task;
  const kind = generationKindOf(queueType);
  if (!kind?.node) return undefined;
  if (status === 'failed') {
    const isCancelled = queueType === 'generate-reverse-prompt' && /cancel|abort/i.test(error);
    return isCancelled
      ? { status: 'cancelled' }
      : { status: 'error', errorMessage: explainTaskError(error, t) };
  }
  const fields = kind.node.fieldsOf({
    paths: [assetUrl],
    text: resultText,
    prompt: resultText,
    analysis: analysisText,
  });
  return fields && { status: 'done', ...fields, otherModel, madeBy: task.id };
}
