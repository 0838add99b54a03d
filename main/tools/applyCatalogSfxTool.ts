/*
 * Lets an agent put a sound from the catalog into a project and onto a canvas node. The order is
 * checked first, then project and episode are taken from the call and its context, and
 * `applyToNode` does the work. Errors become an answer the model can read.
 */
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { type AgentTool, defineTool } from '../../platform/agents';
import { applyToNode } from '../sounds';
import { assertMayOrder } from './context/limitOrders';
import { getContextEpisodeId, resolveToolProjectId } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

export function createApplyCatalogSfxTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.applyCatalogSfx,
    description:
      'Materialize a catalog SFX into the project and set the aiSfx node result. Use entryId from search_sfx.',
    inputSchema: z.object({
      entryId: z.string().describe('Catalog entry id from search_sfx.'),
      projectId: z.string().describe('Project id.'),
      nodeId: z.string().describe('aiSfx canvas node id.'),
    }),
    async execute({ entryId, projectId: named, nodeId }, context) {
      try {
        // Stands before everything else, so an order that is refused leaves the project as it was.
        assertMayOrder(context, nodeId);
        const projectId = resolveToolProjectId(named, context);
        const episodeId = getContextEpisodeId(context);
        const sound = await applyToNode(entryId, { projectId, nodeId, episodeId });
        const { assetUrl, resultDuration, isStored } = sound;
        const message = `Catalog SFX applied to node ${nodeId}`;
        // An open window may hold a node that is not saved yet; if none does, the model should know.
        const hint = isStored ? '' : '. The stored canvas has no such node: check the id.';
        // A node missing from the stored canvas is no failure: `success` stays true and only the
        // message carries the hint.
        return { success: true, assetUrl, resultDuration, message: message + hint };
      } catch (error) {
        return { success: false, error: messageOf(error) };
      }
    },
  });
}
