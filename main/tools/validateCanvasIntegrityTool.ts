import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { formatCanvasIntegrityFeedback, validateCanvasIntegrity } from '../canvas';
import { answerForProject, getContextEpisodeId } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

export function createValidateCanvasIntegrityTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.validateCanvasIntegrity,
    description: '交叉校验 canvas.json 与 storyboard.md、assets-prompts.md，返回 warning 列表（不阻断）。',
    inputSchema: z.object({}),
    execute: (_, context) =>
      answerForProject(context, '', async (projectId) => {
        const report = await validateCanvasIntegrity(projectId, {
          episodeIdHint: getContextEpisodeId(context),
        });
        const formattedFeedback = formatCanvasIntegrityFeedback(report);
        const warningCount = report.warnings.length;
        return { success: true as const, ...report, formattedFeedback, warningCount };
      }),
  });
}
