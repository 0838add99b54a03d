/*
 * Searches Pexels for photos and returns what the client answers, unchanged. Each call first takes
 * a key from the pool and sets it on the shared client, then searches. The filters and paging come
 * from the schemas in stockSearch, with 20 results a page unless the call says otherwise.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { mediaApiKeyPool, type PexelsSearch, pexelsClient } from '../stock';
import { MOST, orientation, page, perPage, size } from './stockSearch';
import { TOOL_IDS } from './toolIds';

export function createPexelsSelectPhotosTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.pexelsSelectPhotos,
    description:
      'Search Pexels for free stock photos. Returns structured results with thumbnail and download URLs for UI rendering.',
    inputSchema: z.object({
      query: z.string().describe('Search words, e.g. "nature", "people working", "sunset"'),
      orientation: orientation.describe('Photo orientation'),
      size: size.describe('Minimum photo size'),
      color: z.string().optional().describe('Color filter: red/orange/yellow/green/blue/etc or hex code'),
      page,
      perPage: perPage.default(20).describe(MOST),
    }),
    async execute(search: PexelsSearch & { color?: string }) {
      // The key must be set before the search. When the pool rejects, no search is made.
      pexelsClient.setApiKey(await mediaApiKeyPool.getKey('pexels'));
      return pexelsClient.searchPhotos(search);
    },
  });
}
