import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { applyCanvasPatch, canvasPatchOperationSchema } from '../canvas';
import { resolveTrustedCanvasScope } from './context/trustedCanvasScope';
import { buildPlanningCanvasProof, hashFileIfExists } from './proofs';
import { TOOL_IDS } from './toolIds';

export function createPatchCanvasJsonTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.patchCanvasJson,
    description:
      '对已合法的 canvas.json 做结构化增量修改。须先 repair_json_file 使 JSON 可解析。优先 updateNode(nodeId)。分集身份仅来自会话上下文，禁止传 episodeId。',
    inputSchema: z.object({ operations: z.array(canvasPatchOperationSchema).min(1) }),
    async execute({ operations }, context) {
      const scope = await resolveTrustedCanvasScope(context);
      if (!scope.ok) return { success: false as const, message: scope.message, operationsApplied: 0 };
      const beforeSha256 = await hashFileIfExists(scope.absolutePath);
      const patch = await applyCanvasPatch(scope.projectId, operations, { episodeId: scope.episodeId });
      if (!patch.ok) {
        const { reason, errors, validationErrors = [] } = patch;
        // A refused document had operations that took effect; the skipped ones beside them are not its reason.
        const isSkipped = errors.length > 0 && validationErrors.length === 0;
        const message = isSkipped ? `未应用任何操作：${errors[0]}` : reason;
        return { success: false as const, message, operationsApplied: 0, errors, validationErrors };
      }
      const { operationsApplied, errors, nodes, open } = patch;
      const proof = await buildPlanningCanvasProof({ scope, operation: 'patch', beforeSha256 });
      return {
        success: true as const,
        operationsApplied,
        errors,
        message: `已应用 ${operationsApplied} 个操作`,
        nodes,
        open,
        ...(proof && { delegationProof: proof }),
      };
    },
  });
}
