/*
 * Puts a render of the composition into the background queue and answers with the task's id
 * without waiting for the film. The workspace is found and checked for migration, a snapshot is
 * built from its place, and the snapshot is queued with the call's settings. Failures on this way
 * become an answer with success false; how the render itself ends is not part of the answer.
 */
import { basename } from 'node:path';
import { z } from 'zod';
import { DEFAULT_EXPORT_PATH } from '../../common/compositions';
import { messageOf } from '../../common/errors';
import { type AgentTool, defineTool } from '../../platform/agents';
import { placeForEarlierFilm } from '../../platform/media';
import { buildWorkspaceSnapshot, enqueueZeravuraruRender } from '../compositions';
import { assertCanonicalCompositionMigrated } from '../projects';
import { findComposition } from './context/findComposition';
import { getContextWorkflowStep } from './context/workflowStep';
import { TOOL_IDS } from './toolIds';

export function createZeravuraruRenderTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.zeravuraruRender,
    description: '提交 Zeravuraru 渲染任务到后台队列。立即返回 taskId，渲染将异步完成。',
    requireApproval: false,
    runsInOrder: true,
    inputSchema: z.object({
      projectId: z.string().min(1).describe('项目 ID'),
      episodeId: z.string().optional().describe('seriesMode=multi 分集 ID，如 ep-001'),
      fps: z.number().default(30).describe('帧率，默认 30'),
      quality: z.enum(['draft', 'standard', 'high']).default('standard').describe('渲染质量'),
      format: z.enum(['mp4', 'webm', 'mov', 'png-sequence']).default('mp4').describe('输出格式'),
    }),
    async execute(call, context) {
      try {
        const found = await findComposition(call, context);
        if (!found) return { success: false, message: `Project not found: ${call.projectId}` };
        const { place, episodeId } = found;
        // Comes before the snapshot, so a composition that fails this check is never queued.
        await assertCanonicalCompositionMigrated(call.projectId, episodeId);
        const snapshot = buildWorkspaceSnapshot(place);
        // The call already holds the schema's defaults: without settings it asks for 30 frames per
        // second, standard quality and mp4.
        const taskId = await enqueueZeravuraruRender(snapshot, call, 'tool', getContextWorkflowStep(context));
        const earlier = placeForEarlierFilm(snapshot.exportPath, call.format);
        // If an earlier film has to make way, the message names both files, so the agent can tell
        // the user where the old one stays. Otherwise nothing is added.
        const kept = earlier
          ? ` It will be ${DEFAULT_EXPORT_PATH}; the MP4 that is there stays as exports/${basename(earlier)}.`
          : '';
        return { success: true, taskId, message: `Zeravuraru render queued. Task ID: ${taskId}${kept}` };
      } catch (error) {
        return { success: false, message: `渲染提交失败: ${messageOf(error, 'Unknown')}` };
      }
    },
  });
}
