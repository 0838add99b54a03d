import { stat } from 'node:fs/promises';
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { describeTool } from './context/describeTool';
import { resolveToolPath } from './context/guardPath';
import { answerForProject } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

export function createWorkspaceFileStatTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.fileStat,
    description: describeTool(
      '获取项目目录下文件/目录的元信息（大小、修改时间、类型）。',
      ['检查文件是否存在', '获取文件大小和修改时间', '判断是文件还是目录'],
      '需要提供 relativePath。projectId 由系统自动注入。',
    ),
    inputSchema: z.object({ relativePath: z.string().min(1).describe('相对于项目目录的路径') }),
    execute: ({ relativePath }, context) =>
      answerForProject(context, '获取文件信息失败: ', async (projectId) => {
        const found = await stat(resolveToolPath(projectId, relativePath));
        const { size, mtime } = found;
        const kind = found.isFile() ? '文件' : '目录';
        return {
          success: true as const,
          isFile: found.isFile(),
          isDirectory: found.isDirectory(),
          size,
          modifiedAt: mtime.toISOString(),
          message: `${relativePath} — ${kind}, ${(size / 1024).toFixed(1)}KB, 修改于 ${mtime.toLocaleString()}`,
        };
      }),
  });
}
