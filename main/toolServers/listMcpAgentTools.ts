import { BROWSER_CONTROL_SERVER_NAME, RESOLVE_MCP_SERVER_NAME } from '../../common/settings';
import type { ToolMap } from '../../platform/agents';
import { mcpServerManager } from './McpServerManager';

/** For a run that begins: servers that start or have died get a moment to be there. */
export async function listMcpAgentTools(manager = mcpServerManager): Promise<ToolMap> {
  await manager.waitForServers();
  return getMcpAgentTools(manager);
}

/** The tools of the servers that are connected now, as agents call them. */
export function getMcpAgentTools(manager = mcpServerManager): ToolMap {
  return Object.fromEntries(
    manager.getAvailableTools().map(({ serverName, name, description, inputSchema }) => {
      const id = `mcp_${serverName}_${name}`;
      return [
        id,
        {
          id,
          description: `[${serverName}] ${description}`,
          inputSchema,
          requireApproval: (input) => needsApproval(serverName, name, input),
          execute: (input: object, { abortSignal: signal }) =>
            manager.callTool(serverName, name, input, { signal }),
        },
      ];
    }),
  );
}

/** What goes out under the user's name, and what changes something in DaVinci Resolve: he was promised to be asked. */
function needsApproval(serverName: string, tool: string, input: object): boolean {
  if (serverName === BROWSER_CONTROL_SERVER_NAME) return tool === 'publish_article';
  if (serverName !== RESOLVE_MCP_SERVER_NAME) return false;
  const action = 'action' in input ? String(input.action) : '';
  return !/^(get|list)_/.test(action);
}
