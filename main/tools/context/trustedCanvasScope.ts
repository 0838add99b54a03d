import { messageOf } from '../../../common/errors';
import { isSeriesWorkspace } from '../../../common/series';
import type { ToolContext } from '../../../platform/agents';
import { locateCanvas, readProjectById } from '../../projects';
import { NO_PROJECT } from './projectContext';

/** The one canvas that a tool call may write. */
export interface TrustedCanvasScope {
  ok: true;
  projectId: string;
  episodeId?: string;
  absolutePath: string;
  /** Relative to the project folder, with forward slashes. */
  relativePath: string;
  planExecutionId?: string;
  toolCallId?: string;
  /** Whether the write counts as a planning step, which has to be proven. */
  proofRequired: boolean;
}

/** Taken from the run alone: nothing that the model says decides which canvas is written. */
export async function resolveTrustedCanvasScope(
  context: ToolContext,
): Promise<TrustedCanvasScope | { ok: false; message: string }> {
  const refuse = (message: string) => ({ ok: false as const, message });
  const [projectId, planExecutionId, episodeId] = ['projectId', 'planExecutionId', 'episodeId'].map((key) =>
    context.requestContext.text(key)?.trim(),
  );
  const toolCallId = (context.agent.toolCallId || context.toolCallId)?.trim() || undefined;
  const proofRequired = context.agent.agentId === 'asset-graph-builder' || planExecutionId !== undefined;

  if (!projectId) return refuse(NO_PROJECT);
  if (proofRequired && !planExecutionId) return refuse('缺少可信 planExecutionId');
  if (proofRequired && !toolCallId) return refuse('缺少可信 toolCallId');
  const project = await readProjectById(projectId);
  if (!project) return refuse('project_not_found');
  if (isSeriesWorkspace(project) && !episodeId) return refuse('系列项目写入 canvas 需要可信 episodeId');
  try {
    const place = await locateCanvas(projectId, episodeId);
    return {
      ok: true,
      projectId,
      episodeId: place.episodeId ?? episodeId,
      absolutePath: place.absolutePath,
      relativePath: place.relativePath,
      planExecutionId,
      toolCallId,
      proofRequired,
    };
  } catch (error) {
    return refuse(messageOf(error));
  }
}
