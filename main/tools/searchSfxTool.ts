/*
 * Searches the local sound catalog for an agent and answers with ranked matches, or with an error
 * in the answer instead of an exception. The catalog is filled first if need be, then searched.
 */
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { SFX_AUTO_APPLY_SCORE } from '../../common/sounds';
import { type AgentTool, defineTool } from '../../platform/agents';
import { sfxCatalogService } from '../sounds';
import { TOOL_IDS } from './toolIds';

export function createSearchSfxTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.searchSfx,
    description: `Search the local SFX catalog by prompt. Returns ranked matches with scores. Auto-apply when top score >= ${SFX_AUTO_APPLY_SCORE}. Use before generate_sfx.`,
    inputSchema: z.object({
      query: z.string().describe('Sound-effect search query (English preferred).'),
      limit: z.number().int().min(1).max(20).default(5).describe('Max results to return.'),
      minScore: z.number().min(0).max(1).optional().describe('Minimum match score threshold.'),
    }),
    async execute({ query, limit, minScore }) {
      // The service can be absent, and then there is nothing to search.
      if (!sfxCatalogService) return { success: false, error: 'SFX catalog unavailable' };
      try {
        // A failed filling is swallowed on purpose: the search goes on with whatever the catalog
        // already holds.
        await sfxCatalogService.ensureFilled().catch(() => undefined);
        // Without a minScore the threshold is left to the catalog.
        const { matches } = sfxCatalogService.searchMatches({ prompt: query, limit, minScore });
        // Entries are reduced to the fields an agent needs to choose and use a sound.
        return {
          success: true,
          matches: matches.map(({ entry, score }) => ({
            entryId: entry.id,
            name: entry.name,
            categoryName: entry.categoryName,
            durationSeconds: entry.durationSeconds,
            score,
            ossUrl: entry.ossUrl,
          })),
        };
      } catch (error) {
        return { success: false, error: messageOf(error) };
      }
    },
  });
}
