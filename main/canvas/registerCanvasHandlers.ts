import type { CanvasNodePatch } from '../../bridge';
import { type NodeResult, withTaskResult } from '../../common/canvas';
import { generationKindOf, type MediaTaskType } from '../../common/generation';
import { textOf } from '../../common/json';
import type { BackgroundTask } from '../../common/tasks';
import { changeCanvasNode } from '../projects';
import {
  broadcastAiAudioPatched,
  broadcastAiMultiDialoguePatched,
  broadcastAiSfxPatched,
  broadcastAiVideoPatched,
  broadcastAiVoiceClonePatched,
  taskQueueService,
} from '../tasks';

/** Windows hear of these nodes by an event of their own; of all others by the queue's list. */
const BROADCASTS: Partial<Record<MediaTaskType, (patch: CanvasNodePatch) => void>> = {
  'generate-video': broadcastAiVideoPatched,
  'generate-sfx': broadcastAiSfxPatched,
  'generate-voice-clone': broadcastAiVoiceClonePatched,
  'generate-multi-dialogue': broadcastAiMultiDialoguePatched,
  'generate-ai-music': broadcastAiAudioPatched,
};

let removeHook = () => {};

/** From now on finished tasks change their nodes, also while no window shows them, and the windows hear which. */
export function registerCanvasHandlers(): void {
  removeHook();
  removeHook = taskQueueService.registerTaskCompleteHook(patchNodeOnTaskComplete);
}

async function patchNodeOnTaskComplete(task: BackgroundTask): Promise<void> {
  const { node: place } = generationKindOf(task.type) ?? {};
  const projectId = textOf(task.args.projectId);
  const nodeId = textOf(task.args.nodeId);
  const episodeId = textOf(task.args.episodeId);
  const result = place && resultOf(task, place.fieldsOf);
  if (!projectId || !nodeId || !result) return;

  const isChanged = await changeCanvasNode({ projectId, nodeId, episodeId }, (node) =>
    place.types.includes(node.type) ? withTaskResult(node, result) : undefined,
  );
  if (isChanged) {
    BROADCASTS[task.type as MediaTaskType]?.({ projectId, episodeId, patch: { nodeId, ...result } });
  }
}

/** Nothing for a cancelled task, and for one that made nothing. */
function resultOf(
  { status, error, result = {} }: BackgroundTask,
  fieldsOf: (result: Record<string, unknown>) => object | undefined,
): NodeResult | undefined {
  if (status === 'failed') return { status: 'error', errorMessage: error || 'Generation failed' };
  const fields = status === 'completed' && fieldsOf(result);
  return fields ? { status: 'done', ...fields } : undefined;
}
