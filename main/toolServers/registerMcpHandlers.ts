import { IPC_CHANNELS, ipcFail, ipcOk } from '../../bridge';
import {
  BROWSER_CONTROL_SERVER_NAME,
  isKeyPlaceholder,
  KEYCHAIN_PLACEHOLDER,
  type McpServerConfig,
} from '../../common/settings';
import { answer, registerIpcHandler } from '../requests';
import { serviceConfig } from '../service-config';
import { mapSecretTexts } from '../settings';
import { browserMcp } from './browserControl/BrowserMcp';
import { registerBrowserControlHandlers } from './browserControl/registerBrowserControlHandlers';
import { mcpServerManager, ToolUnanswered } from './McpServerManager';

const channels = IPC_CHANNELS.mcp;

/** The connections to tool servers, as the settings show them. */
export function registerMcpHandlers(): void {
  registerBrowserControlHandlers();
  registerIpcHandler(
    channels.list,
    answer('Failed to list MCP servers', () =>
      ipcOk(
        mcpServerManager.getAllServers().map((server) => ({ ...server, config: withoutKeys(server.config) })),
      ),
    ),
  );
  registerIpcHandler(
    channels.connect,
    answer('Failed to connect MCP server', async ({ config }) => {
      // Its port may have been taken until now, or it has died too often to be started again by itself.
      if (isBrowserControl(config) && serviceConfig().browserControlPort) await browserMcp.start();
      await mcpServerManager.connectServer(withBrowserToken(config));
      return ipcOk({ name: config.name });
    }),
  );
  registerIpcHandler(
    channels.disconnect,
    answer('Failed to disconnect MCP server', async ({ name }) => {
      await mcpServerManager.disconnectServer(name);
      return ipcOk({ name });
    }),
  );
  registerIpcHandler(
    channels.disconnectAll,
    answer('Failed to disconnect all MCP servers', async () => {
      await mcpServerManager.disconnectAll();
      return ipcOk({ count: 0 });
    }),
  );
  registerIpcHandler(
    channels.callTool,
    answer('Failed to call MCP tool', async ({ serverName, toolName, args }) => {
      try {
        return ipcOk({ result: await mcpServerManager.callTool(serverName, toolName, args) });
      } catch (error) {
        if (error instanceof ToolUnanswered) return ipcFail(error.message, 'TOOL_UNANSWERED');
        throw error;
      }
    }),
  );
  registerIpcHandler(
    channels.listTools,
    answer('Failed to list MCP tools', () =>
      ipcOk(
        mcpServerManager
          .getAvailableTools()
          .map(({ name, serverName, description }) => ({ name, serverName, description })),
      ),
    ),
  );
  registerIpcHandler(
    channels.getStatus,
    answer('Failed to get MCP server status', ({ name }) =>
      ipcOk({ status: mcpServerManager.getServerStatus(name) }),
    ),
  );
}

function isBrowserControl({ name, command }: McpServerConfig): boolean {
  return name === BROWSER_CONTROL_SERVER_NAME && command === browserMcp.getServerUrl();
}

/** Windows need not send the token of our own server; under its name another one may be asked for, which gets none. */
function withBrowserToken(config: McpServerConfig): McpServerConfig {
  if (!isBrowserControl(config)) return config;
  return { ...config, headers: { ...config.headers, Authorization: `Bearer ${browserMcp.getToken()}` } };
}

/** Keys that were typed a moment ago may still stand in the entry itself. */
function withoutKeys(config: McpServerConfig): McpServerConfig {
  const hide = (values: Record<string, string> | undefined) =>
    values &&
    Object.fromEntries(
      Object.entries(values).map(([name, value]) => [
        name,
        isKeyPlaceholder(value) ? value : KEYCHAIN_PLACEHOLDER,
      ]),
    );
  const texts = mapSecretTexts(config, (text) => (isKeyPlaceholder(text) ? text : KEYCHAIN_PLACEHOLDER));
  return { ...config, ...texts, env: hide(config.env), headers: hide(config.headers) };
}
