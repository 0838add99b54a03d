import { type TaskType, UNFINISHED } from '../../../common/tasks';
import { withKeyedLock } from '../../../platform/files';
import { taskQueueService } from './TaskQueueService';

/** A node has at most one unfinished task of a type: two would be paid twice, and the second hide the first. */
const BUSY_TEXTS: Partial<Record<TaskType, string>> = {
  'generate-image': '该节点已有进行中的图片任务',
  'generate-text': '该节点已有进行中的文本任务',
  'generate-reverse-prompt': '该节点已有进行中的反推任务',
  'generate-audio': '该节点已有进行中的音频任务',
  'generate-ai-music': '该节点已有进行中的 AI 音乐任务',
  'generate-sfx': '该节点已有进行中的音效任务',
  'generate-voice-clone': '该节点已有进行中的声音克隆任务',
  'generate-multi-dialogue': '该节点已有进行中的多角色对话任务',
  'generate-video': '该节点已有进行中的视频任务',
};

export type EnqueueAnswer = { success: true; taskId: string } | { success: false; error: string };

/**
 * Enqueues a task unless its node has an unfinished one of the same type. `makeArgs` may take its time: another
 * request for the node waits until this one is stored, and is then refused.
 */
export function enqueueForNode(
  type: TaskType,
  node: { projectId?: unknown; nodeId?: unknown; episodeId?: unknown; batchId?: unknown },
  makeArgs: () => Record<string, unknown> | Promise<Record<string, unknown>>,
): Promise<EnqueueAnswer> {
  const enqueue = async (): Promise<EnqueueAnswer> => ({
    success: true,
    taskId: await taskQueueService.enqueueDurable(type, await makeArgs()),
  });
  // The pieces of one long film are made side by side.
  if (!node.nodeId || node.batchId) return enqueue();
  return withKeyedLock(`task-of-node:${type}:${node.projectId}:${node.nodeId}`, async () => {
    const busy = BUSY_TEXTS[type];
    return busy && hasUnfinishedTask(type, node) ? { success: false, error: busy } : enqueue();
  });
}

function hasUnfinishedTask(
  type: TaskType,
  { projectId, nodeId, episodeId }: Parameters<typeof enqueueForNode>[1],
): boolean {
  return taskQueueService.getQueue({ type, projectId: projectId as string, status: UNFINISHED }).some(
    ({ args }) =>
      args.nodeId === nodeId &&
      // Episodes copied from one another share node ids; only music tasks are told apart by it.
      (type !== 'generate-ai-music' || (args.episodeId || undefined) === (episodeId || undefined)),
  );
}
