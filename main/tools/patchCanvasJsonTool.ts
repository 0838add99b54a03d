/*
 * Applies a list of operations to a project's canvas and reports what took effect, what was
 * skipped and which of the user's own words were kept. The scope, resolved from the run's context
 * and not from the input, names the project, the episode and the file. The file is hashed, then
 * patched, then hashed again for the proof, so that order must stay. A refusal carries the errors
 * and offers of voices and pictures; a success carries the nodes and, in planning, the proof.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { applyCanvasPatch, canvasPatchOperationSchema, describeWordChanges } from '../canvas';
import { offerPictures } from './context/offerPictures';
import { offerVoices } from './context/offerVoices';
import { resolveTrustedCanvasScope } from './context/trustedCanvasScope';
import { tellNewerLines } from './files/briefedFiles';
import { buildPlanningCanvasProof, hashFileIfExists } from './proofs';
import { TOOL_IDS } from './toolIds';

/**
 * Sent only when some of the user's words were kept. It sends the agent back with node ids in
 * `replaceUserWords`, which `execute` passes on as `replaced`.
 */
const KEPT =
  '用户在画布上亲自改过这些内容，已保留，没有换成你写的。用户这次要求的改动也涉及它们时，在用户的文字上改，再提交一次，并在 replaceUserWords 列出节点 id；否则不用再改。';

export function createPatchCanvasJsonTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.patchCanvasJson,
    description:
      '对已合法的 canvas.json 做结构化增量修改。JSON 无法解析时才先用 repair_json_file。优先 updateNode(nodeId)。分集身份仅来自会话上下文，禁止传 episodeId。',
    // What is added builds on what was there before.
    runsInOrder: true,
    inputSchema: z.object({
      operations: z.array(canvasPatchOperationSchema).min(1),
      replaceUserWords: z
        .array(z.string())
        .optional()
        .describe('节点 id：用户亲自改过、而这次又明确要求改掉的内容，才列在这里；其余的保留用户的文字'),
    }),
    async execute({ operations, replaceUserWords }, context) {
      const scope = await resolveTrustedCanvasScope(context);
      if (!scope.ok) return { success: false as const, message: scope.message, operationsApplied: 0 };
      // Must come before the patch: buildPlanningCanvasProof compares this hash with that of the
      // written file and gives no proof when they are equal.
      const beforeSha256 = await hashFileIfExists(scope.absolutePath);
      const patch = await applyCanvasPatch(scope.projectId, operations, {
        episodeId: scope.episodeId,
        replaced: replaceUserWords,
      });
      if (!patch.ok) {
        const { reason, errors, validationErrors = [] } = patch;
        // A refused document had operations that took effect; the skipped ones beside them are not its reason.
        const isSkipped = errors.length > 0 && validationErrors.length === 0;
        // Only the first validation error goes into the message; the full list is returned beside
        // it. With no validation errors, `fault` is undefined and `reason` takes its place.
        const [fault] = validationErrors;
        // Users read it, too.
        const refusal = fault ? `改动没有写入画布：${fault.path} ${fault.message}` : reason;
        const message = isSkipped ? `未应用任何操作：${errors[0]}` : refusal;
        return {
          success: false as const,
          message,
          operationsApplied: 0,
          errors,
          validationErrors,
          ...offerVoices(validationErrors),
          ...(await offerPictures(validationErrors, scope.absolutePath)),
        };
      }
      const { operationsApplied, errors, warnings, kept, nodes, open } = patch;
      // With 5 operations of which 3 applied, this is 2, and the message points to `errors`. A
      // partial patch is still a success.
      const skipped = operations.length - operationsApplied;
      const proof = await buildPlanningCanvasProof({ scope, operation: 'patch', beforeSha256 });
      return {
        success: true as const,
        operationsApplied,
        errors,
        message: `已应用 ${operationsApplied} 个操作${skipped > 0 ? `，${skipped} 个没有生效，见 errors` : ''}`,
        ...(warnings.length > 0 && { warnings }),
        ...(await tellNewerLines(scope.planExecutionId)),
        ...(kept.length > 0 && { keptUserWords: describeWordChanges(kept), hint: KEPT }),
        nodes,
        open,
        ...(proof && { delegationProof: proof }),
      };
    },
  });
}
