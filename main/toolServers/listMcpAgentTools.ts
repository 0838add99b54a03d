import type { ToolMap } from '../../platform/agents';
import { mcpServerManager } from './McpServerManager';

/** The tools of the connected servers as agents call them; servers that have died get a moment to come back. */
export async function listMcpAgentTools(manager = mcpServerManager): Promise<ToolMap> {
  await manager.revive();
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
