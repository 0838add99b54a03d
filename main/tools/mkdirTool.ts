/*
 * Makes a folder inside the project that the context belongs to. The project's id reaches the
 * callback through answerForProject, which also gets the prefix for a failure message; the model
 * itself gives nothing but a relative path.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { makeFolder } from '../../platform/files';
import { assertProjectFolder } from '../projects';
import { describeTool } from './context/describeTool';
import { resolveToolOutput } from './context/guardPath';
import { answerForProject } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

export function createWorkspaceMkdirTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.mkdir,
    description: describeTool(
      '在项目目录下创建新目录。如果父目录不存在则递归创建。',
      ['创建新的资源目录', '创建输出目录'],
      '需要提供 relativePath（目录路径）。projectId 由系统自动注入。',
    ),
    requireApproval: false,
    inputSchema: z.object({
      relativePath: z.string().min(1).describe('相对于项目目录的目录路径，如 assets/images'),
    }),
    execute: ({ relativePath }, context) =>
      answerForProject(context, '创建目录失败: ', async (projectId) => {
        // A throw here keeps makeFolder from running, so the check has to stay in front of it.
        await assertProjectFolder(projectId);
        await makeFolder(resolveToolOutput(projectId, relativePath, TOOL_IDS.mkdir));
        return { success: true as const, fullPath: relativePath, message: `已创建目录 ${relativePath}` };
      }),
  });
}
