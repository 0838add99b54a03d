/*
 * Lets an agent read the visual spec of its project. The project comes from the context, so the
 * input has no fields.
 */
import { z } from 'zod';
import { formatVisualSpecPrompt } from '../../common/visualSpec';
import { type AgentTool, defineTool } from '../../platform/agents';
import { readVisualSpec } from '../projects';
import { answerForProject } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

export function createReadVisualSpecTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.readVisualSpec,
    description:
      '读取项目 visual-spec.json（画风与画幅 SSOT）。任务里没写它们时，生成 storyboard / prompt / canvas 前先读。',
    inputSchema: z.object({}),
    execute: (_, context) =>
      answerForProject(context, '', async (projectId) => {
        const spec = await readVisualSpec(projectId);
        const message = '已读取 visual-spec.json';
        // The spec goes out twice: as data, and as text formatted for a prompt.
        return { success: true as const, spec, context: formatVisualSpecPrompt(spec), message };
      }),
  });
}
