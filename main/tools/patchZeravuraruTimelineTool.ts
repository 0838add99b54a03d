/*
 * Changes the timing of clips or of the root in a composition's page. The approval is tied to that
 * page through filmPageOf, so that changes to one page are asked about together. Once the call is
 * allowed, the composition is looked up, its migration is checked, and only then is the page
 * patched. Whatever is thrown on the way becomes a failed result with a message.
 */
import { join } from 'node:path';
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { type AgentTool, defineTool } from '../../platform/agents';
import { patchZeravuraruTimeline } from '../compositions';
import { assertCanonicalCompositionMigrated } from '../projects';
import { findComposition } from './context/findComposition';
import { keepOwnChange } from './files/seenPages';
import { filmPageOf } from './previewFilmChange';
import { sha256Of } from './proofs';
import { TOOL_IDS } from './toolIds';

export function createPatchZeravuraruTimelineTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.patchZeravuraruTimeline,
    description: [
      '对 ZeravUraru composition HTML 应用显式 timeline patch（data-start / data-duration / removeLoop）。',
      '',
      'v1 仅支持已有 clip（class 含 clip 且带 id）与 root composition；不插入新轨、不改 src/volume。',
      'seriesMode=multi 需传 episodeId，且与 zeravuraru_render 使用相同 episodeId。',
    ].join('\n'),
    requireApproval: true,
    approvedWith: filmPageOf(TOOL_IDS.patchZeravuraruTimeline),
    inputSchema: z.object({
      projectId: z.string().min(1),
      episodeId: z.string().optional(),
      patches: z
        .array(
          z.object({
            target: z.enum(['root', 'clip']),
            clipId: z.string().optional(),
            dataStart: z.number().optional(),
            dataDuration: z.number().optional(),
            removeLoop: z.boolean().optional(),
          }),
        )
        .min(1),
    }),
    // `call` is what is left of the input, the project and the episode, and serves to find the
    // composition.
    async execute({ patches, ...call }, context) {
      const refuse = (message: string) => ({ success: false as const, message });
      try {
        const found = await findComposition(call, context);
        if (!found) return refuse(`项目不存在: ${call.projectId}`);
        const { place, projectId, episodeId, workspaceRoot } = found;
        // Awaited before the patch, so that a rejection here ends in the catch with the page
        // untouched.
        await assertCanonicalCompositionMigrated(projectId, episodeId);
        const page = join(workspaceRoot, 'index.html');
        // The callback gets the page's text from before and after the patch and hands both hashes
        // to keepOwnChange, under the path of the page.
        return await patchZeravuraruTimeline(place, patches, (before, after) =>
          keepOwnChange(context, page, sha256Of(before), sha256Of(after)),
        );
      } catch (error) {
        return refuse(`Timeline patch failed: ${messageOf(error, 'Unknown error')}`);
      }
    },
  });
}
