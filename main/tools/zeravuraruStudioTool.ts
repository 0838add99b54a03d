/*
 * Opens the preview of a composition and answers with the port it runs on. The workspace, the
 * project's aspect ratio and a session key are gathered first and handed to the studio service
 * together. An unknown project or a failed start is answered with success false instead of being
 * thrown.
 */
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { resolveProjectAspectRatio } from '../../common/visualSpec';
import { type AgentTool, defineTool } from '../../platform/agents';
import { buildZeravuraruStudioSessionKey, ZeravuraruStudioService } from '../compositions';
import { findComposition } from './context/findComposition';
import { TOOL_IDS } from './toolIds';

export function createZeravuraruStudioTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.zeravuraruStudio,
    description:
      '打开 Zeravuraru Studio/Preview。用于预览 canonical index.html、字幕、叠加层和 GSAP 时间线。seriesMode=multi 使用 episodes/{episodeId} 工作区。它只在自己的窗口里显示，不要给用户本机端口的链接。',
    requireApproval: false,
    inputSchema: z.object({
      projectId: z.string().min(1).describe('项目 ID'),
      episodeId: z.string().optional().describe('seriesMode=multi 分集 ID；可省略，从 requestContext 读取'),
    }),
    async execute(call, context) {
      try {
        const found = await findComposition(call, context);
        if (!found) return { success: false, message: `项目不存在: ${call.projectId}` };
        const { project, episodeId, workspaceRoot } = found;
        // The key takes the episode from the found composition, not from the call. A call that
        // leaves the episode out thus gets the same key as one that names it, provided both
        // resolve to the same episode.
        const key = buildZeravuraruStudioSessionKey(call.projectId, episodeId);
        const aspectRatio = resolveProjectAspectRatio(project);
        const { port } = await ZeravuraruStudioService.open(workspaceRoot, key, aspectRatio);
        return { success: true, message: `Zeravuraru Studio 已在端口 ${port} 打开`, port };
      } catch (error) {
        return { success: false, message: `打开 Zeravuraru Studio 失败: ${messageOf(error, '未知错误')}` };
      }
    },
  });
}
