/*
 * Gives agents a tool that fetches a web page as text. An address is first checked by its spelling
 * alone, then the page is either fetched and converted here or requested through a reader service.
 * Both ways end in the same `Page`, and failures come back as an answer of the same shape with
 * empty fields, so the model always gets an object and not an exception.
 */
import { isIP } from 'node:net';
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { type AgentTool, defineTool } from '../../platform/agents';
import { AddressRefused } from '../../platform/network';
import { type RequestOptions, request } from '../remote';
import { serviceConfig } from '../service-config';
import { TOOL_IDS } from './toolIds';
import { fetchWebPage } from './web/fetchWebPage';
import { type Page, toPage } from './web/toPage';

/**
 * 8 MiB, or 8,388,608 bytes, for the response; the text that reaches the model is cut much shorter
 * by `toPage`.
 */
const LARGEST_PAGE = 8 * 1024 * 1024;
const BLOCKED = 'Blocked URL: only public HTTP/HTTPS URLs are allowed';

export function createWebFetchTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.webFetch,
    description: [
      'Fetch a web page and extract clean, readable content as markdown.',
      'Supports two modes:',
      '- Static (default): Fetches HTML and converts to clean markdown. Fast, works for most pages.',
      '- Reader (useJina: true): Lets a reader service render the page first. Slower, but handles single-page applications and extracts better.',
      'Blocks: localhost, private IPs, non-HTTP protocols.',
    ].join('\n'),
    inputSchema: z.object({
      url: z.url().describe('The webpage URL to fetch'),
      format: z
        .enum(['markdown', 'text'])
        .default('markdown')
        .describe('Output format: markdown (with headings, links, lists) or plain text'),
      useJina: z
        .boolean()
        .default(false)
        .describe('Use the reader service: better extraction, and pages rendered by script'),
      timeout: z
        .number()
        .min(3000)
        .max(30_000)
        .default(15_000)
        .describe('Maximum time to wait for page load in milliseconds'),
    }),
    async execute({ url, format, useJina, timeout }, { abortSignal }) {
      try {
        // Thrown into the `catch` below, so that a refusal here and one that `request` makes later
        // read the same to the model.
        if (isBlockedFetchUrl(url)) throw new AddressRefused();
        const limits = { within: timeout, maxBytes: LARGEST_PAGE, signal: abortSignal };
        const page = useJina
          ? await readThroughService(url, format, limits)
          : await fetchWebPage(url, limits);
        return { success: true, url, ...page };
      } catch (error) {
        const reason = error instanceof AddressRefused ? BLOCKED : messageOf(error);
        return { success: false, url, title: '', content: '', wordCount: 0, error: reason };
      }
    },
  });
}

/** Addresses that need no look-up to be refused. `request` checks every other one, and each it is led to. */
export function isBlockedFetchUrl(url: string): boolean {
  if (!URL.canParse(url)) return true;
  const { protocol, hostname } = new URL(url);
  if (!/^https?:$/.test(protocol) || hostname === 'localhost' || hostname === '[::1]') return true;
  return isIP(hostname) === 4 && /^(?:127\.0\.0\.1$|10\.|192\.168\.|172\.|169\.254\.)/.test(hostname);
}

async function readThroughService(
  url: string,
  format: 'markdown' | 'text',
  limits: RequestOptions,
): Promise<Page> {
  const { pageReaderBaseUrl } = serviceConfig();
  // The service is told the limit in whole seconds, rounded down: 15,000 ms becomes "15" and 3,500
  // ms becomes "3".
  const headers = {
    Accept: format === 'text' ? 'text/plain' : 'text/markdown',
    'X-Timeout': String(Math.floor((limits.within ?? 0) / 1000)),
  };
  const response = await request(pageReaderBaseUrl && `${pageReaderBaseUrl}${url}`, { ...limits, headers });
  if (!response.ok) throw new Error(`Jina Reader failed: HTTP ${response.status}`);
  const text = await response.text();
  if (format === 'text') return toPage('Untitled', text);
  const title = /^Title:(.*)$/m.exec(text)?.[1]?.trim() || 'Untitled';
  // The Markdown answer may open with lines about the page, closed by a blank line. All up to that
  // line is cut off: "Title: Fog\n\nSun" gives the title "Fog" and the content "Sun". Without a
  // blank line nothing is cut.
  const head = /^[\s\S]*?\r?\n[^\S\n]*\r?\n/.exec(text)?.[0] ?? '';
  return toPage(title, text.slice(head.length));
}
