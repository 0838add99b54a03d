import type { CanvasNodePatch } from '../../../bridge';
import type { NodeResult } from '../../../common/canvas';
import { generationKindOf } from '../../../common/generation';
import type { MediaTaskItem } from '../../../common/tasks';
import type { CanvasPlace } from './canvasFacts';

/** Tells what the jobs for the nodes of one canvas have made, whoever has ordered them. The answer ends it. */
export function followJobs(
  place: CanvasPlace,
  ended: (nodeId: string, result: NodeResult) => void,
): () => void {
  const underWay = new Set<string>();

  function hear(task: MediaTaskItem): void {
    if (!task.nodeId || !isOfCanvas(task, place)) return;
    if (isUnfinished(task)) {
      underWay.add(task.id);
      return;
    }
    // Only an end that comes now: the list also tells of jobs that were done long ago.
    const result = underWay.delete(task.id) ? resultOf(task) : undefined;
    if (result) ended(task.nodeId, result);
  }

  function hearPatch({ projectId, episodeId, patch: { nodeId, ...result } }: CanvasNodePatch): void {
    if (projectId === place.projectId && (episodeId ?? undefined) === place.episodeId) ended(nodeId, result);
  }

  const { canvas, mediaTask } = appBridge;
  const stops = [
    mediaTask.onQueueUpdated(({ tasks }) => tasks.forEach(hear)),
    canvas.onAiVideoPatched(hearPatch),
    canvas.onAiSfxPatched(hearPatch),
    canvas.onAiVoiceClonePatched(hearPatch),
    canvas.onAiMultiDialoguePatched(hearPatch),
    canvas.onAiAudioPatched(hearPatch),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}

/** The nodes of a canvas for which a job waits or runs; nothing when nobody can tell. */
export async function findBusyNodes(place: CanvasPlace): Promise<ReadonlySet<string> | undefined> {
  const { projectId } = place;
  const answer = await appBridge.mediaTask
    .getQueue({ projectId, status: ['queued', 'generating'] })
    .catch(() => undefined);
  if (!answer?.success) return undefined;
  return new Set(
    answer.tasks.filter((task) => isOfCanvas(task, place)).flatMap(({ nodeId }) => nodeId ?? []),
  );
}

const isUnfinished = ({ status }: MediaTaskItem) => status === 'queued' || status === 'generating';

/** Jobs of older versions do not name their episode; the one that is open is the likeliest. */
function isOfCanvas({ projectId, request }: MediaTaskItem, place: CanvasPlace): boolean {
  return projectId === place.projectId && (!request.episodeId || request.episodeId === place.episodeId);
}

/** Nothing for the kinds whose nodes are told by an event of their own: that one says more. */
function resultOf(task: MediaTaskItem): NodeResult | undefined {
  const { queueType, status, error = '', assetUrl, resultText, analysisText } = task;
  const kind = generationKindOf(queueType);
  if (!kind?.node || kind.isRemoteJob) return undefined;
  if (status === 'failed') {
    const isCancelled = queueType === 'generate-reverse-prompt' && /cancel|abort/i.test(error);
    return isCancelled ? { status: 'cancelled' } : { status: 'error', errorMessage: error };
  }
  const fields = kind.node.fieldsOf({
    paths: [assetUrl],
    text: resultText,
    prompt: resultText,
    analysis: analysisText,
  });
  return fields && { status: 'done', ...fields };
}
