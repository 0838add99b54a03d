/*
 * Copies chosen fonts into the fonts folder of a project's composition, so that its HTML can name
 * them. The composition is looked up first from the project, the episode and the context, since
 * its workspace root decides where the fonts go. Then the catalog service places the files and is
 * asked again for the family names, which go back to the model along with the service's own answer
 * and a hint.
 */
import { join } from 'node:path';
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { fontCatalogService } from '../compositions';
import { findComposition } from './context/findComposition';
import { TOOL_IDS } from './toolIds';

export function createMaterializeProjectFontsTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.materializeProjectFonts,
    description:
      'Copy bundled ZeravUraru fonts into the current ZeravUraru workspace fonts/ directory and generate fonts/font-face.css. For series projects this is episodes/{episodeId}/fonts/. Call BEFORE writing font-family in HTML. fontId must come from CAPTION_FONT_MATRIX / font catalog; weight must exist in the bundled manifest.',
    inputSchema: z.object({
      projectId: z.string().min(1),
      episodeId: z.string().optional().describe('多集系列的分集 ID，可省略，省略时从会话上下文读取'),
      fonts: z
        .array(
          z.object({
            fontId: z.string().min(1),
            weight: z.number().int().positive(),
            style: z.enum(['normal', 'italic']).optional(),
          }),
        )
        .min(1),
    }),
    async execute({ fonts, ...call }, context) {
      if (!fontCatalogService) throw new Error('Font catalog service is not initialized');
      const found = await findComposition(call, context);
      if (!found) throw new Error(`Project not found: ${call.projectId}`);
      const { workspaceRoot } = found;
      const placed = await fontCatalogService.materializeFontsToDir(join(workspaceRoot, 'fonts'), fonts);
      const families = new Set<string>();
      // A font ordered in two weights stands twice in fonts but gives one family name, because the
      // Set drops the repeat. An id without a catalog entry adds no name.
      for (const { fontId } of fonts) {
        const entry = await fontCatalogService.getEntryByFontId(fontId);
        if (entry) families.add(entry.familyName);
      }
      return {
        ...placed,
        familyNames: [...families],
        workspaceRoot,
        hint: 'Add <link rel="stylesheet" href="fonts/font-face.css" /> to composition HTML before rendering.',
      };
    },
  });
}
