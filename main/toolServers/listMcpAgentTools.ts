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
          execute: (input: object, { abortSignal: signal }) =>
            manager.callTool(serverName, name, input, { signal }),
        },
      ];
    }),
  );
}
