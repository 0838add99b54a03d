/*
 * Gives agents the text of a project file, one page at a time. The path is cleaned and resolved
 * inside the project, then read as a document or as plain text, and a canvas is turned into its
 * readable form before it is cut. Each read also records the hash of the file and whether its end
 * was reached, and the answer carries the same hash.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { isCanvasPath } from '../canvas';
import { describeTool } from './context/describeTool';
import { resolveToolPath } from './context/guardPath';
import { answerForProject } from './context/projectContext';
import { readableCanvas } from './files/readableCanvas';
import { isDocument, readDocument } from './files/readDocument';
import { readTextFile } from './files/readTextFile';
import { keepSeenPage } from './files/seenPages';
import { stripStepPrefix } from './files/stripStepPrefix';
import { TOOL_IDS } from './toolIds';

const MOST_CHARACTERS = 120_000;
const USUAL_CHARACTERS = 20_000;

export function createWorkspaceReadFileTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.readFile,
    description: describeTool(
      '读取项目目录下的文件内容。',
      ['读取已有源代码文件', '读取 JSON 配置', '读取 Markdown、PDF、PPTX 文档'],
      '需要提供 relativePath 来定位文件。projectId 由系统自动注入。',
    ),
    inputSchema: z.object({
      relativePath: z
        .string()
        .min(1)
        .describe('相对于项目目录的文件路径，如 research.md 或 src/MyComponent.tsx'),
      showLineNumbers: z.boolean().default(false).describe('是否显示行号（默认关闭）'),
      maxChars: z
        .number()
        .int()
        .min(1)
        .max(MOST_CHARACTERS)
        .default(USUAL_CHARACTERS)
        .describe('返回最大字符数，防止超长内容撑爆上下文（默认 20000，最大 120000）'),
      offsetChars: z
        .number()
        .int()
        .min(0)
        .optional()
        .describe('从第几个字符开始读。没读完的答复带 nextOffset：接着读就传它，直到它为 null'),
    }),
    execute: ({ relativePath, showLineNumbers, maxChars, offsetChars }, context) =>
      answerForProject(context, '读取失败: ', async (projectId) => {
        const path = stripStepPrefix(relativePath);
        const file = resolveToolPath(projectId, path);
        const { text: whole, sha256 } = isDocument(path)
          ? await readDocument(file, path, context.abortSignal)
          : await readTextFile(file, path);
        // With 50,000 characters and pages of 20,000, the first read leaves a cut of 30,000 and
        // gives nextOffset 20,000, the second gives 40,000, and the third ends with null.
        const start = offsetChars ?? 0;
        // Offsets count in the converted text, so the slice must come after the conversion; on the
        // raw file they would point elsewhere.
        const text = (isCanvasPath(path) ? readableCanvas(whole) : whole).slice(start);
        const cut = text.length - maxChars;
        // A page counts as whole when nothing is left behind it, a cut of exactly 0 included.
        keepSeenPage(context, file, sha256, { isWhole: cut <= 0 });
        const shown = cut > 0 ? `${text.slice(0, maxChars)}\n\n... [truncated ${cut} chars]` : text;
        // Split after the cut, so the count and the line numbers belong to this page and start
        // again at 1.
        const lines = shown.split('\n');
        return {
          success: true as const,
          content: showLineNumbers ? lines.map((line, index) => `${index + 1}: ${line}`).join('\n') : shown,
          lines: lines.length,
          // Whoever replaces a plan file names the text it has seen by this.
          sha256,
          ...((cut > 0 || offsetChars !== undefined) && { nextOffset: cut > 0 ? start + maxChars : null }),
          message: `已读取 ${path} (${lines.length} 行${cut > 0 ? ', 已截断' : ''})`,
        };
      }),
  });
}
