import type { z } from 'zod';
import { type AgentTool, RequestContext, type ToolContext } from '../platform/agents';

/** Calls a tool as a run does: with what the model sent, checked and filled in, and what only the run knows. */
export async function callTool(
  tool: AgentTool,
  input: object = {},
  run: Record<string, unknown> = { projectId: 'p1' },
  agentId = 'orchestrator',
) {
  const { signal } = new AbortController();
  const agent = { agentId, toolCallId: 'call-1', suspend: async () => undefined };
  const context: ToolContext = {
    requestContext: new RequestContext(Object.entries(run)),
    toolCallId: 'call-1',
    runId: 'run-1',
    showPicture: () => {},
    abortSignal: signal,
    agent,
  };
  return tool.execute((tool.inputSchema as z.ZodType).parse(input), context);
}
