import { BROWSER_CONTROL_SERVER_NAME, RESOLVE_MCP_SERVER_NAME } from '../../common/settings';
import { GENERATE_WORKFLOW } from '../../common/workflow';
import type { AgentTool, RequestContext, ServerTools, ToolContext, ToolMap } from '../../platform/agents';
import { keepTalkPicture } from '../projects';
import { agentToolIds } from './agentToolIds';
import { asksForBrowser, withAgentsTab } from './browserControl/agentsTab';
import { type McpAvailableTool, type McpServerManager, mcpServerManager } from './McpServerManager';
import { readToolAnswer } from './readToolAnswer';

/** For a run that begins: servers that start or have died get a moment to be there. */
export async function listMcpAgentTools(manager = mcpServerManager): Promise<ToolMap> {
  await manager.waitForServers();
  return getMcpAgentTools(manager);
}

/** The same for an agent's run that goes on asking. A server that dies meanwhile keeps its tools: a call brings it back. */
export async function openServerTools(agentId: string, manager = mcpServerManager): Promise<ServerTools> {
  await manager.waitForServers();
  const met = new Set<string>();
  let listed = new Map<AgentTool, McpAvailableTool>();
  return {
    async list() {
      await manager.waitForChangedTools();
      for (const { serverName } of manager.getAvailableTools()) met.add(serverName);
      listed = toAgentTools(manager, ({ serverName }) => met.has(serverName));
      return toMap(listed.keys());
    },
    leftOut: (tools) =>
      manager.noteLeftOut(
        agentId,
        tools.flatMap((tool) => listed.get(tool) ?? []),
      ),
  };
}

/** The tools of the servers that are connected now, as agents call them. */
export function getMcpAgentTools(manager = mcpServerManager): ToolMap {
  const connected = new Set(manager.getAvailableTools().map(({ serverName }) => serverName));
  return toMap(toAgentTools(manager, ({ serverName }) => connected.has(serverName)).keys());
}

function toMap(tools: Iterable<AgentTool>): ToolMap {
  return Object.fromEntries([...tools].map((tool) => [tool.id, tool]));
}

function toAgentTools(
  manager: McpServerManager,
  isOffered: (tool: McpAvailableTool) => boolean,
): Map<AgentTool, McpAvailableTool> {
  const known = manager.getKnownTools();
  const ids = agentToolIds(known);
  return new Map(
    known.flatMap((tool, at) => (isOffered(tool) ? [[toAgentTool(manager, tool, ids[at]!), tool]] : [])),
  );
}

function toAgentTool(manager: McpServerManager, tool: McpAvailableTool, id: string): AgentTool {
  const { serverName, name, description, inputSchema } = tool;
  return {
    id,
    description: `[${serverName}] ${description}`,
    inputSchema,
    server: serverName,
    requireApproval: (input, run) => needsApproval(tool, input, run),
    async execute(input: object, context) {
      const isBrowser = serverName === BROWSER_CONTROL_SERVER_NAME;
      const args = isBrowser ? await withAgentsTab(name, input, context.requestContext) : input;
      const answer = await manager.callTool(serverName, name, args, { signal: context.abortSignal });
      return readToolAnswer(answer, (picture) => {
        context.showPicture(picture);
        return keepPicture(picture, context);
      });
    },
  };
}

/** The user sees in the talk what the agent has seen. */
async function keepPicture(
  picture: { mimeType: string; data: string },
  { requestContext }: ToolContext,
): Promise<string | undefined> {
  const projectId = requestContext.text('projectId');
  if (!projectId) return undefined;
  try {
    return await keepTalkPicture(projectId, picture);
  } catch (error) {
    console.warn('[Main] The picture of a tool server is not kept:', error);
    return undefined;
  }
}

/**
 * What goes out under the user's name, and what changes something in DaVinci Resolve: he was promised to be asked. Of his
 * own servers, which he has set up to be used, only what calls itself destructive. A film is made without him, since he has
 * started that himself; an article is begun by a model, which a page may have misled.
 */
function needsApproval(
  { serverName, name, isDestructive }: McpAvailableTool,
  input: object,
  run: RequestContext,
): boolean | Promise<boolean> {
  if (serverName === BROWSER_CONTROL_SERVER_NAME) return asksForBrowser(name, input, run);
  if (serverName !== RESOLVE_MCP_SERVER_NAME) {
    return isDestructive === true && run.text('workflowId') !== GENERATE_WORKFLOW;
  }
  const action = 'action' in input ? String(input.action) : '';
  return !/^(get|list)_/.test(action);
}
