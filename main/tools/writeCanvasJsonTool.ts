/*
 * Lets the agent change the canvas of the project and episode that its session context names; the
 * input carries neither. The scope is settled first, then the old file is hashed, the canvas
 * written, and a proof built from the old hash and the kind of change. A write that fails
 * validation comes back as data with the errors, a summary and offers of voices and pictures, so
 * the agent can correct its call. A successful one also carries whatever tellNewerLines reports
 * for the plan.
 */
import { z } from 'zod';
import { formatCanvasValidationErrors } from '../../common/canvas';
import { type AgentTool, defineTool } from '../../platform/agents';
import { writeCanvasJson } from '../canvas';
import { offerPictures } from './context/offerPictures';
import { offerVoices } from './context/offerVoices';
import { resolveTrustedCanvasScope } from './context/trustedCanvasScope';
import { tellNewerLines } from './files/briefedFiles';
import { buildPlanningCanvasProof, hashFileIfExists } from './proofs';
import { TOOL_IDS } from './toolIds';

const filled = z.string().min(1);
const fields = z.record(z.string(), z.unknown());

/**
 * Loose objects keep keys that are not listed here, so further node fields still reach
 * writeCanvasJson instead of being stripped.
 */
const nodeSchema = z.looseObject({
  id: filled,
  type: z.string().optional(),
  position: z.object({ x: z.number(), y: z.number() }).optional(),
  data: fields.optional(),
  style: fields.optional(),
  sourcePosition: z.string().optional(),
  targetPosition: z.string().optional(),
  parentId: z.string().optional(),
  extent: z.string().optional().describe('"parent" keeps the node inside its group'),
  expandParent: z.boolean().optional(),
});

const edgeSchema = z.looseObject({
  id: filled,
  source: filled,
  target: filled,
  sourceHandle: z.string().optional(),
  targetHandle: z.string().optional(),
  type: z.string().optional(),
  markerEnd: z.unknown().optional(),
  style: fields.optional(),
});

export function createWriteCanvasJsonTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.writeCanvasJson,
    description:
      '结构化写入 canvas.json（禁止传 content 字符串）。append 默认；replace 全量替换 nodes/edges。节点没写的提示词、尺寸、时长、台词和导入的文档，按计划文件补全；两边都没有提示词的列在 withoutPrompt。分集身份仅来自会话上下文，禁止传 episodeId。',
    // What is added builds on what was there before.
    runsInOrder: true,
    inputSchema: z.object({
      mode: z.enum(['replace', 'append']).default('append'),
      nodes: z.array(nodeSchema).default([]),
      edges: z.array(edgeSchema).optional(),
      viewport: z.object({ x: z.number(), y: z.number(), zoom: z.number() }).optional(),
      meta: fields.optional(),
    }),
    async execute(write, context) {
      const scope = await resolveTrustedCanvasScope(context);
      if (!scope.ok) return { success: false as const, message: scope.message };
      // Has to come before the write, because afterwards the file no longer shows whether it
      // existed or what it held.
      const beforeSha256 = await hashFileIfExists(scope.absolutePath);
      // The episode from the scope is spread last, so it wins over anything of that name in the
      // input.
      const result = await writeCanvasJson(scope.projectId, { ...write, episodeId: scope.episodeId });
      if (!result.success) {
        const { message, errors = [] } = result;
        const errorSummary = formatCanvasValidationErrors(errors, 5);
        const offers = { ...offerVoices(errors), ...(await offerPictures(errors, scope.absolutePath)) };
        return { success: false as const, message, errors, errorSummary, ...offers };
      }
      // Only a replace looks at the old file: without a hash it counts as "create", with one as
      // "replace". An append stays "append" even when there was no file yet.
      const replaced = beforeSha256 ? 'replace' : 'create';
      const operation = write.mode === 'replace' ? replaced : 'append';
      const proof = await buildPlanningCanvasProof({ scope, operation, beforeSha256 });
      const news = await tellNewerLines(scope.planExecutionId);
      return { ...result, ...news, ...(proof && { delegationProof: proof }) };
    },
  });
}
