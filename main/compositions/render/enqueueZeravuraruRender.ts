import { type EnqueueOptions, taskQueueService } from '../../tasks';
import type { WorkspaceSnapshot } from '../workspace/WorkspaceSnapshot';
import { buildZeravuraruRenderTaskArgs } from './zeravuraruRenderTaskArgs';

/** Orders the film of a workspace in the background. Answers the id of the task, which is stored by then. */
export async function enqueueZeravuraruRender(
  snapshot: WorkspaceSnapshot,
  { fps = 30, quality = 'standard', format = 'mp4' }: { fps?: number; quality?: string; format?: string },
  source: 'pipeline-ui' | 'tool',
  options?: EnqueueOptions,
): Promise<string> {
  const label = 'ZeravUraru 合成';
  const args = buildZeravuraruRenderTaskArgs(snapshot, fps, quality, format, source, label);
  return taskQueueService.enqueueDurable('zeravuraru-render', { ...args }, options);
}
