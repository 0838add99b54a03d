import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import type { z } from 'zod';
import type { BrowserLink } from '../BrowserLink';
import type { StudioTab } from '../StudioTab';

export interface ToolContext {
  browser: BrowserLink;
  /** The studio's tab that the call is about. */
  tab: StudioTab;
  /** What the caller may see in the browser; everything without this. */
  sites?: readonly string[];
  /** The caller has lost interest. */
  signal: AbortSignal;
}

export interface BrowserTool {
  name: string;
  description: string;
  input: z.ZodObject;
  run(input: unknown, context: ToolContext): Promise<CallToolResult['content']>;
}

/** A tool that answers a text, or something that is written as JSON. */
export function defineTool<Input extends z.ZodObject>(tool: {
  name: string;
  description: string;
  input: Input;
  run(input: z.output<Input>, context: ToolContext): Promise<unknown>;
}): BrowserTool {
  return {
    ...tool,
    async run(input, context) {
      const answer = await tool.run(input as z.output<Input>, context);
      return [{ type: 'text', text: typeof answer === 'string' ? answer : JSON.stringify(answer) }];
    },
  };
}
