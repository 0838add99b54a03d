import { generationKindOf } from '../../../common/generation';
import { type TaskType, UNFINISHED } from '../../../common/tasks';
import { withKeyedLock } from '../../../platform/files';
import { type EnqueueOptions, taskQueueService } from './TaskQueueService';

export type EnqueueAnswer = { success: true; taskId: string } | { success: false; error: string };

/**
 * Enqueues a task unless its node has an unfinished one of the same type. `makeArgs` may take its time: another
 * request for the node waits until this one is stored, and is then refused.
 */
export function enqueueForNode(
  type: TaskType,
  node: { projectId?: unknown; nodeId?: unknown; episodeId?: unknown; batchId?: unknown },
  makeArgs: () => Record<string, unknown> | Promise<Record<string, unknown>>,
  options?: EnqueueOptions,
): Promise<EnqueueAnswer> {
  const enqueue = async (): Promise<EnqueueAnswer> => ({
    success: true,
    taskId: await taskQueueService.enqueueDurable(type, await makeArgs(), options),
  });
  // The pieces of one long film are made side by side.
  if (!node.nodeId || node.batchId) return enqueue();
  return withKeyedLock(`task-of-node:${type}:${node.projectId}:${node.nodeId}`, async () => {
    const busy = generationKindOf(type)?.busyText;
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
