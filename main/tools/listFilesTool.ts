/*
 * Lists a folder of the project as an indented tree, which listTree gathers depth first, so that a
 * folder's entries follow directly below its own line.
 */
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { describeTool } from './context/describeTool';
import { resolveToolPath } from './context/guardPath';
import { answerForProject } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

export function createWorkspaceListFilesTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.listFiles,
    description: describeTool(
      '列出项目目录下的文件和子目录。',
      ['查看项目结构', '确认文件是否存在', '查找文件路径'],
      '需要提供 relativePath（默认根目录）。projectId 由系统自动注入。',
    ),
    inputSchema: z.object({
      relativePath: z.string().default('.').describe('相对于项目目录的子路径（默认根目录）'),
      maxDepth: z.number().default(2).describe('最大递归深度（默认 2）'),
    }),
    execute: ({ relativePath, maxDepth }, context) =>
      answerForProject(context, '列出文件失败: ', async (projectId) => {
        // The path goes through resolveToolPath before anything is read. Depth starts at 0, which
        // is the level without tabs.
        const lines = await listTree(resolveToolPath(projectId, relativePath), maxDepth, 0);
        return {
          success: true as const,
          tree: lines.join('\n'),
          message: `已列出 ${relativePath} 目录结构`,
        };
      }),
  });
}

/** One line an entry, indented by tabs. Links to folders are listed, not entered. */
async function listTree(folder: string, maxDepth: number, depth: number): Promise<string[]> {
  // The limit itself is still listed: with maxDepth 2, levels 0, 1 and 2 appear, and a folder on
  // level 2 shows its name without its contents. With 0 only the folder's own entries remain.
  if (depth > maxDepth) return [];
  const lines: string[] = [];
  // One subfolder that cannot be read fails the whole listing, as nothing catches the error here.
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const name = `${'\t'.repeat(depth)}${entry.name}`;
    if (!entry.isDirectory()) lines.push(name);
    else lines.push(`${name}/`, ...(await listTree(join(folder, entry.name), maxDepth, depth + 1)));
  }
  return lines;
}
