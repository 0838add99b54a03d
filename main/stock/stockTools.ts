/*
 * Defines two agent tools that search Pexels, one for photos and one for videos. Each call takes a
 * key from the pool, gives it to the client that both tools share, and answers the client's page
 * as it is. The fields of the schemas are shared too, so changing a bound here changes it for
 * both.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { mediaApiKeyPool } from './MediaApiKeyPool';
import { type PexelsSearch, pexelsClient } from './PexelsClient';

const orientation = z.enum(['landscape', 'portrait', 'square']).optional();
const size = z.enum(['large', 'medium', 'small']).optional();
const page = z.number().int().min(1).default(1).describe('Page number');
/**
 * Has no default, because each tool adds its own: 20 photos or 15 videos. A value of 41 is
 * refused, not cut to 40.
 */
const perPage = z.number().int().min(1).max(40);
const MOST = 'Results per page (max 40 for tool result)';

export function createPexelsSelectPhotosTool(): AgentTool {
  return defineTool({
    id: 'pexels_select_photos',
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
      // A pool without a key fails the call before any search. Nothing is awaited between setting
      // the key and calling the search, so no other call can change it there.
      pexelsClient.setApiKey(await mediaApiKeyPool.getKey('pexels'));
      return pexelsClient.searchPhotos(search);
    },
  });
}

export function createPexelsSelectVideosTool(): AgentTool {
  return defineTool({
    id: 'pexels_select_videos',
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
      pexelsClient.setApiKey(await mediaApiKeyPool.getKey('pexels'));
      return pexelsClient.searchVideos(search);
    },
  });
}
