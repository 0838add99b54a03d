import { IPC_CHANNELS } from '../../../bridge';
import { type NodeResult, withTaskResult } from '../../../common/canvas';
import type { BackgroundTask, TaskType } from '../../../common/tasks';
import { changeCanvasNode } from '../../projects';
import { sendToAllWindows } from '../../shell';
import { taskQueueService } from '../queue';

interface PatchedKind {
  taskType: TaskType;
  nodeTypes: string[];
  resultField: 'resultVideoUrl' | 'resultAudioPath';
  channel: (typeof IPC_CHANNELS.canvas)[
    | 'onAiVideoPatched'
    | 'onAiSfxPatched'
    | 'onAiVoiceClonePatched'
    | 'onAiMultiDialoguePatched'
    | 'onAiAudioPatched'];
}

const { canvas } = IPC_CHANNELS;

/** The tasks whose outcome is written into the canvas here, also while no window shows it. */
const PATCHED_KINDS: PatchedKind[] = [
  {
    taskType: 'generate-video',
    nodeTypes: ['aiVideo', 'digitalHuman', 'aiVideoUpscale', 'ltxDirector', 'quorvelStudio'],
    resultField: 'resultVideoUrl',
    channel: canvas.onAiVideoPatched,
  },
  audioKind('generate-sfx', 'aiSfx', canvas.onAiSfxPatched),
  audioKind('generate-voice-clone', 'aiVoiceClone', canvas.onAiVoiceClonePatched),
  audioKind('generate-multi-dialogue', 'aiMultiDialogue', canvas.onAiMultiDialoguePatched),
  audioKind('generate-ai-music', 'aiMusic', canvas.onAiAudioPatched),
];

function audioKind(taskType: TaskType, nodeType: string, channel: PatchedKind['channel']): PatchedKind {
  return { taskType, nodeTypes: [nodeType], resultField: 'resultAudioPath', channel };
}

let removeHooks: (() => void)[] = [];

/** From now on finished tasks change their nodes, and the windows hear which. */
export function registerCanvasHandlers(): void {
  for (const remove of removeHooks) remove();
  removeHooks = PATCHED_KINDS.map((kind) =>
    taskQueueService.registerTaskCompleteHook((task) => patchNodeOnTaskComplete(kind, task)),
  );
}

async function patchNodeOnTaskComplete(kind: PatchedKind, task: BackgroundTask): Promise<void> {
  if (task.type !== kind.taskType) return;
  const { projectId, nodeId, episodeId } = task.args;
  const result = resultOf(kind, task);
  if (typeof projectId !== 'string' || typeof nodeId !== 'string' || !projectId || !nodeId || !result) return;

  const place = { projectId, nodeId, episodeId: typeof episodeId === 'string' ? episodeId : undefined };
  const isChanged = await changeCanvasNode(place, (node) =>
    kind.nodeTypes.includes(node.type) ? withTaskResult(node, result) : undefined,
  );
  if (!isChanged) return;
  sendToAllWindows(kind.channel, {
    projectId,
    episodeId: place.episodeId,
    patch: { nodeId, ...result },
  });
}

/** Nothing for a cancelled task, and for one that made no file. */
function resultOf({ resultField }: PatchedKind, task: BackgroundTask): NodeResult | undefined {
  if (task.status === 'failed') return { status: 'error', errorMessage: task.error || 'Generation failed' };
  const [made] = (task.result?.paths ?? []) as unknown[];
  if (task.status !== 'completed' || typeof made !== 'string' || !made) return undefined;
  return { status: 'done', [resultField]: made };
}
