/*
 * Shows an agent the numbered lines around a fault in a JSON file, found by byte offset or by line
 * number.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { resolveToolPath } from './context/guardPath';
import { readJsonErrorContext } from './files/repairJson';
import { resolveJsonFile } from './files/resolveJsonFile';
import { TOOL_IDS } from './toolIds';

export function createReadJsonErrorContextTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.readJsonErrorContext,
    description: '读取 JSON 解析错误附近的带行号上下文。分集身份仅来自会话上下文，禁止传 episodeId。',
    inputSchema: z.object({
      relativePath: z.string().default('canvas.json'),
      byteOffset: z.number().int().min(0).optional(),
      lineNumber: z.number().int().min(1).optional(),
      contextLines: z.number().int().min(1).max(50).optional(),
    }),
    async execute({ relativePath, ...place }, context) {
      // The resolver is passed in because this tool only reads; the repairing tool hands over one
      // for outputs instead.
      const target = await resolveJsonFile(context, relativePath, resolveToolPath);
      // A file that cannot be resolved ends here, with the reason as the answer.
      if (!target.ok) return { success: false as const, message: target.message };
      return readJsonErrorContext(target.file, place);
    },
  });
}
