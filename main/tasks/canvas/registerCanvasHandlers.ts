/*
 * Carries the outcome of finished media tasks into the canvas nodes they were ordered for.
 * Registration gives the queue one hook per kind of task, and each hook passes over tasks of other
 * types. For a matching task the result is derived first, then the node is changed in its project,
 * and the windows are told only if something did change.
 */
import type { CanvasNodePatch } from '../../../bridge';
import { type NodeResult, withTaskResult } from '../../../common/canvas';
import { textOf } from '../../../common/json';
import type { BackgroundTask, TaskType } from '../../../common/tasks';
import { changeCanvasNode } from '../../projects';
import { taskQueueService } from '../queue';
import {
  broadcastAiAudioPatched,
  broadcastAiMultiDialoguePatched,
  broadcastAiSfxPatched,
  broadcastAiVideoPatched,
  broadcastAiVoiceClonePatched,
} from '../views/broadcasts';

interface PatchedKind {
  taskType: TaskType;
  nodeTypes: string[];
  resultField: 'resultVideoUrl' | 'resultAudioPath';
  tell(patch: CanvasNodePatch): void;
}

/** The tasks whose outcome is written into the canvas here, also while no window shows it. */
const PATCHED_KINDS: PatchedKind[] = [
  {
    taskType: 'generate-video',
    nodeTypes: ['aiVideo', 'digitalHuman', 'aiVideoUpscale', 'ltxDirector', 'quorvelStudio'],
    resultField: 'resultVideoUrl',
    tell: broadcastAiVideoPatched,
  },
  audioKind('generate-sfx', 'aiSfx', broadcastAiSfxPatched),
  audioKind('generate-voice-clone', 'aiVoiceClone', broadcastAiVoiceClonePatched),
  audioKind('generate-multi-dialogue', 'aiMultiDialogue', broadcastAiMultiDialoguePatched),
  audioKind('generate-ai-music', 'aiMusic', broadcastAiAudioPatched),
];

/**
 * Must stay a function declaration: the list above calls it while the module loads, before this
 * line is reached.
 */
function audioKind(taskType: TaskType, nodeType: string, tell: PatchedKind['tell']): PatchedKind {
  return { taskType, nodeTypes: [nodeType], resultField: 'resultAudioPath', tell };
}

let removeHooks: (() => void)[] = [];

/** From now on finished tasks change their nodes, and the windows hear which. */
export function registerCanvasHandlers(): void {
  // Without this a second registration would patch and announce each outcome twice.
  for (const remove of removeHooks) remove();
  removeHooks = PATCHED_KINDS.map((kind) =>
    taskQueueService.registerTaskCompleteHook((task) => patchNodeOnTaskComplete(kind, task)),
  );
}

async function patchNodeOnTaskComplete(kind: PatchedKind, task: BackgroundTask): Promise<void> {
  if (task.type !== kind.taskType) return;
  const projectId = textOf(task.args.projectId);
  const nodeId = textOf(task.args.nodeId);
  const episodeId = textOf(task.args.episodeId);
  const result = resultOf(kind, task);
  if (!projectId || !nodeId || !result) return;

  // The node's type decides whether it takes the result: one from `generate-sfx` goes into an
  // `aiSfx` node only, and for others the callback answers nothing.
  const isChanged = await changeCanvasNode({ projectId, nodeId, episodeId }, (node) =>
    kind.nodeTypes.includes(node.type) ? withTaskResult(node, result) : undefined,
  );
  if (isChanged) kind.tell({ projectId, episodeId, patch: { nodeId, ...result } });
}

/** Nothing for a cancelled task, and for one that made no file. */
function resultOf({ resultField }: PatchedKind, task: BackgroundTask): NodeResult | undefined {
  // A failure needs no path, and an empty error text gets the general one.
  if (task.status === 'failed') return { status: 'error', errorMessage: task.error || 'Generation failed' };
  const [path] = (task.result?.paths ?? []) as unknown[];
  const made = task.status === 'completed' && textOf(path);
  // Only the first path counts: a completed sound task with `a.mp3` and `b.mp3` gives status
  // `done` and `resultAudioPath` `a.mp3`.
  return made ? { status: 'done', [resultField]: made } : undefined;
}
