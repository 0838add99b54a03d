/*
 * Searches Pexels for videos and returns the client's answer as it is. It uses the same client and
 * key pool as the photo search, but has no color filter and defaults to 15 results a page.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { mediaApiKeyPool, type PexelsSearch, pexelsClient } from '../stock';
import { MOST, orientation, page, perPage, size } from './stockSearch';
import { TOOL_IDS } from './toolIds';

export function createPexelsSelectVideosTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.pexelsSelectVideos,
    description:
      'Search Pexels for free stock videos. Returns structured results with thumbnail and download URLs for UI rendering.',
    inputSchema: z.object({
      query: z.string().describe('Search words, e.g. "ocean waves", "city timelapse"'),
      orientation: orientation.describe('Video orientation'),
      size: size.describe('Minimum video size (large=4K, medium=FHD, small=HD)'),
      page,
      perPage: perPage.default(15).describe(MOST),
    }),
    async execute(search: PexelsSearch) {
      // Set anew on each call, since the client keeps no key of this tool's own; the search has to
      // wait for it.
      pexelsClient.setApiKey(await mediaApiKeyPool.getKey('pexels'));
      return pexelsClient.searchVideos(search);
    },
  });
}
