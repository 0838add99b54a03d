/*
 * Gives the agent a web search answered by a SearXNG server. A call first settles which server to
 * ask, then makes one request for JSON and reduces the answer to title, address and optional text.
 * The server is looked up for every call and nothing is kept between calls. A missing server or a
 * failed request throws, while JSON without a list of results gives an empty list.
 */
import { z } from 'zod';
import { isPlainObject, textOf } from '../../common/json';
import { type AgentTool, defineTool } from '../../platform/agents';
import { request } from '../remote';
import { serviceConfig } from '../service-config';
import { getSettings } from '../settings';
import { TOOL_IDS } from './toolIds';

const LONGEST_SEARCH_MS = 10_000;

export interface SearchResult {
  title: string;
  url: string;
  content?: string;
}

export function createWebSearchTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.webSearch,
    description: 'Search the web for current information',
    inputSchema: z.object({
      query: z.string().describe('Search query'),
      maxResults: z.number().default(5).describe('Maximum number of results'),
    }),
    async execute({ query, maxResults }, { abortSignal }) {
      return { results: await searchSearxng(query, await findSearchServer(), maxResults, abortSignal) };
    },
  });
}

/** Its address; empty while none is set up. */
export async function findSearchServer(): Promise<string> {
  const { searxng } = await getSettings();
  // The environment wins over the setting, and the setting over the service configuration. With
  // "||" instead of "??" a blank setting falls through too: "  " is trimmed to "" and the next
  // source is used.
  return process.env.SEARXNG_URL || textOf(searxng?.baseUrl)?.trim() || serviceConfig().searchBaseUrl;
}

/** The first results of a search server, whose page "/search" lies at the root of the address. */
export async function searchSearxng(
  query: string,
  baseUrl: string,
  count: number,
  signal?: AbortSignal,
): Promise<SearchResult[]> {
  if (!baseUrl) throw new Error('No web search server is set up. Add one in the settings.');
  // The leading slash discards any path of the base, so a base ending in /tools/ still leads to
  // /search.
  const address = new URL('/search', baseUrl);
  const fields = { q: query, format: 'json', categories: 'general', max_results: String(count) };
  address.search = new URLSearchParams(fields).toString();
  const headers = { Accept: 'application/json' };
  const response = await request(address, { headers, signal, within: LONGEST_SEARCH_MS });
  if (!response.ok) throw new Error(`SearXNG search failed: ${response.status} ${response.statusText}`);
  const answer = await response.json();
  const results: unknown[] = isPlainObject(answer) && Array.isArray(answer.results) ? answer.results : [];
  return results
    .filter(isPlainObject)
    .slice(0, Math.max(0, count))
    .map(({ title, url, content }) => ({
      title: textOf(title) ?? '',
      url: textOf(url) ?? '',
      ...(textOf(content) && { content: textOf(content) }),
    }));
}
