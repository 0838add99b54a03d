/*
 * Offers agents a tool that writes an effect pack onto a caption of a composition, after the user
 * has approved it. Ids from the call are settled against the run's context, the composition is
 * located and checked, and only then is it changed.
 */
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { type AgentTool, defineTool } from '../../platform/agents';
import { applyEffectPack } from '../compositions';
import { assertCanonicalCompositionMigrated } from '../projects';
import { findComposition } from './context/findComposition';
import { resolveToolProjectId } from './context/projectContext';
import { filmPageOf } from './previewFilmChange';
import { TOOL_IDS } from './toolIds';

export function createApplyEffectPackTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.applyEffectPack,
    description:
      '将剪辑特效组合包写入 ZeravUraru composition 的目标字幕 caption-group（captionId / index / startTime）。',
    requireApproval: true,
    approvedWith: filmPageOf(TOOL_IDS.applyEffectPack),
    inputSchema: z.object({
      projectId: z.string().min(1),
      episodeId: z.string().optional(),
      packId: z.string().min(1),
      target: z.object({
        type: z.literal('caption'),
        captionId: z.string().optional(),
        index: z.number().int().min(0).optional(),
        startTime: z.number().optional(),
      }),
      overrides: z
        .object({
          text: z.string().optional(),
          color: z.string().optional(),
          sizePx: z.number().optional(),
        })
        .optional(),
    }),
    async execute({ projectId: wanted, episodeId: named, packId, target, overrides }, context) {
      // The literal `false` lets the compiler tell a refusal from the answer of `applyEffectPack`.
      const refuse = (message: string) => ({ success: false as const, message });
      try {
        const projectId = resolveToolProjectId(wanted, context);
        // Takes the project id already resolved, so the refusal below names the project that was
        // really looked for.
        const found = await findComposition({ projectId, episodeId: named }, context);
        if (!found) return refuse(`项目不存在: ${projectId}`);
        const { place, episodeId } = found;
        await assertCanonicalCompositionMigrated(projectId, episodeId);
        // Without `await` here, a rejection would slip past the `catch` and reach the caller as an
        // error.
        return await applyEffectPack({ place, packId, target, overrides });
      } catch (error) {
        return refuse(messageOf(error));
      }
    },
  });
}
