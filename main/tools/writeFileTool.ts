/*
 * Writes a whole text file into the project on the agent's behalf. The path is cleaned of a step
 * prefix, then changeTextFile runs a callback that checks what the conversation has seen of the
 * page and prepares the final text. Film pages need approval before any of this happens.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { withMadeMedia } from '../projects';
import { describeTool } from './context/describeTool';
import { isFilmPage } from './context/guardPath';
import { answerForProject } from './context/projectContext';
import { changeTextFile } from './files/changeTextFile';
import { assertSeenPage, keepSeenPage } from './files/seenPages';
import { stripStepPrefix } from './files/stripStepPrefix';
import { filmPageOf } from './previewFilmChange';
import { sha256Of } from './proofs';
import { TOOL_IDS } from './toolIds';

export function createWorkspaceWriteFileTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.writeFile,
    description: describeTool(
      '写入文件内容。如果文件已存在则覆盖（Markdown 要先读过），如果父目录不存在则自动创建。',
      ['创建新的源代码文件', '写入 JSON 配置', '保存生成的内容到项目目录'],
      '需要提供 relativePath。projectId 由系统自动注入。',
    ),
    requireApproval: ({ relativePath }) => isFilmPage(relativePath),
    approvedWith: filmPageOf(TOOL_IDS.writeFile),
    inputSchema: z.object({
      relativePath: z.string().min(1).describe('相对于项目目录的文件路径，如 src/MyComponent.tsx'),
      content: z.string().describe('要写入的文件内容'),
    }),
    execute: ({ relativePath, content }, context) =>
      answerForProject(context, '写入失败: ', async (projectId) => {
        const filePath = stripStepPrefix(relativePath);
        const text = await changeTextFile(projectId, filePath, TOOL_IDS.writeFile, async (file) => {
          await assertSeenPage(context, file);
          const made = await withMadeMedia(projectId, file, content);
          // The hash is taken from the text after withMadeMedia, the same text that is returned
          // for writing. A hash of the raw content would not match the file whenever withMadeMedia
          // changed something.
          keepSeenPage(context, file, sha256Of(made));
          return made;
        });
        // Counts UTF-8 bytes rather than characters: three Chinese characters make 9 bytes. The
        // message divides by 1024, so 1536 bytes read as 1.5KB.
        const bytesWritten = Buffer.byteLength(text);
        const message = `已写入 ${filePath} (${(bytesWritten / 1024).toFixed(1)}KB)`;
        return { success: true as const, filePath, bytesWritten, message };
      }),
  });
}
