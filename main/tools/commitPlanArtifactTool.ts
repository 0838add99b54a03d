/*
 * Gives one planning agent a tool that commits its Markdown to the path belonging to its
 * primitive. The model supplies the text and the hash of what it replaces, while the ids come from
 * the request context, and commitPlanArtifact does the checking and writing.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { commitPlanArtifact, type PlanMarkdownPrimitive } from './files/commitPlanArtifact';
import { TOOL_IDS } from './toolIds';

/** A planning agent's way to its own file, and to no other. */
export function createCommitPlanArtifactTool(primitiveId: PlanMarkdownPrimitive): AgentTool {
  return defineTool({
    id: TOOL_IDS.commitPlanArtifact,
    description: `将完整 Markdown 规划产物原子提交到本 agent 规范路径（锁定 primitive=${primitiveId}）。最终聊天文字不得代替本工具。文件已存在时必须提供 expectedSha256。projectId / episodeId / planExecutionId / toolCallId / primitiveId 由系统注入，禁止模型传入路径或改写阶段。`,
    // The parts of a text.
    runsInOrder: true,
    inputSchema: z.object({
      content: z.string().min(1).describe('完整 Markdown 文本'),
      expectedSha256: z
        .string()
        .regex(/^[0-9a-fA-F]{64}$/)
        .optional()
        .describe(`所替换文件的 sha256，见 ${TOOL_IDS.readFile} 的返回值`),
      append: z
        .boolean()
        .optional()
        .describe('正文过长、需分段提交时：第二段起设为 true，content 只含接在上一段之后的部分'),
    }),
    async execute({ content, expectedSha256, append }, context) {
      // Trimming turns an id of blanks into an empty string, which the check below treats as
      // missing. episodeId is not checked here, since a project need not have episodes.
      const [projectId, episodeId, planExecutionId] = ['projectId', 'episodeId', 'planExecutionId'].map(
        (key) => context.requestContext.text(key)?.trim(),
      );
      // With || an empty id from the agent also falls back to the one on the context, which ??
      // would not do.
      const toolCallId = (context.agent.toolCallId || context.toolCallId)?.trim();
      if (!projectId || !planExecutionId || !toolCallId) {
        const message = '缺少可信执行上下文（projectId / planExecutionId / toolCallId）';
        return { success: false as const, message };
      }
      const identity = { projectId, episodeId, planExecutionId, toolCallId, primitiveId };
      return commitPlanArtifact({ ...identity, content, expectedSha256, append });
    },
  });
}
