/*
 * Repairs the syntax of a JSON file in the project and, for a planning canvas, adds a proof of the
 * change. Other JSON files are repaired without one.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { resolveToolOutput } from './context/guardPath';
import { repairCanvasFile, repairFailure, repairJsonFile } from './files/repairJson';
import { resolveJsonFile } from './files/resolveJsonFile';
import { buildPlanningCanvasProof, hashFileIfExists } from './proofs';
import { TOOL_IDS } from './toolIds';

export function createRepairJsonFileTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.repairJsonFile,
    description:
      '修复项目内 JSON 文件的语法错误。canvas.json 还须包含非空 nodes。分集身份仅来自会话上下文，禁止传 episodeId。只有实质修复（磁盘 hash 变化且 schema 成立）才返回 delegationProof。',
    inputSchema: z.object({
      relativePath: z.string().default('canvas.json').describe('相对于项目目录的 JSON 文件路径'),
    }),
    async execute({ relativePath }, context) {
      const target = await resolveJsonFile(context, relativePath, (projectId, path) =>
        resolveToolOutput(projectId, path, TOOL_IDS.repairJsonFile),
      );
      if (!target.ok) return repairFailure(target.message);
      const { file, canvas } = target;
      // Only a canvas has the scope that a proof is built from.
      if (!canvas) return repairJsonFile(file);

      // Must be taken before the repair: afterwards the old content is gone and no change could be
      // shown.
      const beforeSha256 = await hashFileIfExists(file);
      const result = await repairCanvasFile(canvas.projectId, file);
      // A failed repair, or a file that needed none, is answered without a proof.
      if (!result.success || !result.repaired) return result;
      const proof = await buildPlanningCanvasProof({ scope: canvas, operation: 'repair', beforeSha256 });
      // When no proof could be built, the field is left out altogether.
      return { ...result, ...(proof && { delegationProof: proof }) };
    },
  });
}
