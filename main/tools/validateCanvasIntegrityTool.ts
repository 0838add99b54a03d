/*
 * Lets an agent check a project's canvas against its planning documents. The input is empty:
 * project and episode come from the context of the run, so the model cannot name others.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { formatCanvasIntegrityFeedback, validateCanvasIntegrity } from '../canvas';
import { answerForProject, getContextEpisodeId } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

export function createValidateCanvasIntegrityTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.validateCanvasIntegrity,
    description:
      '交叉校验 canvas.json 与 storyboard.md、assets-prompts.md，返回 warning 列表（不阻断），以及各类节点的数量、状态、失败原因和待生成节点的 id 和名称：要知道画布现状，用它，不必读 canvas.json。',
    inputSchema: z.object({}),
    execute: (_, context) =>
      answerForProject(context, '', async (projectId) => {
        const report = await validateCanvasIntegrity(projectId, {
          episodeIdHint: getContextEpisodeId(context),
        });
        const formattedFeedback = formatCanvasIntegrityFeedback(report);
        const warningCount = report.warnings.length;
        // Warnings do not fail the call: with three of them `warningCount` is 3 and `success` is
        // still true. The report goes along with its readable form.
        return { success: true as const, ...report, formattedFeedback, warningCount };
      }),
  });
}
