import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import {
  CallToolRequestSchema,
  type CallToolResult,
  ListToolsRequestSchema,
} from '@modelcontextprotocol/sdk/types.js';
import { z } from 'zod';
import { messageOf } from '../../errors';
import type { BrowserLink } from './BrowserLink';
import { publishingTools } from './publishing/publishingTools';
import { StudioTab } from './StudioTab';
import { handTools } from './tools/handTools';
import { readingTools } from './tools/readingTools';
import { tabTools } from './tools/tabTools';

export const BROWSER_TOOLS = [...tabTools, ...readingTools, ...handTools, ...publishingTools];

const listed = BROWSER_TOOLS.map(({ name, description, input }) => ({
  name,
  description,
  inputSchema: z.toJSONSchema(input, { io: 'input' }) as { type: 'object' },
}));

/**
 * Every call may name the studio's tab that it is about, and the sites that the tab may show meanwhile. That is no part
 * of what models are told: the studio adds it to their calls. They all share one tab, and keep off those in which the
 * studio itself collects.
 */
const TabArguments = z.object({
  tab: z.string().min(1).default('agents'),
  sites: z.array(z.string()).optional(),
});

/** One client's view of the browser. */
export function createToolServer(browser: BrowserLink): Server {
  const server = new Server({ name: 'browser-control', version: '1.0.0' }, { capabilities: { tools: {} } });
  server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: listed }));
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { signal }): Promise<CallToolResult> => {
    const { name, arguments: args = {} } = params;
    try {
      const tool = BROWSER_TOOLS.find((tool) => tool.name === name);
      if (!tool) throw new Error(`There is no tool "${name}".`);
      const { tab: tabName, sites } = TabArguments.parse(args);
      const context = { browser, tab: new StudioTab(browser, tabName, signal, sites), sites, signal };
      return { content: await tool.run(tool.input.parse(args), context) };
    } catch (error) {
      return { isError: true, content: [{ type: 'text', text: explain(error) }] };
    }
  });
  return server;
}

function explain(error: unknown): string {
  if (error instanceof z.ZodError) return `Wrong arguments: ${z.prettifyError(error).replaceAll('\n', ' ')}`;
  return messageOf(error);
}
