import { messageOf } from '../../../common/errors';
import { BROWSER_CONTROL_SERVER_NAME } from '../../../common/settings';
import { serviceConfig } from '../../service-config';
import { getSettings, toolServersToConnect } from '../../settings';
import { mcpServerManager } from '../McpServerManager';
import { browserMcp } from './BrowserMcp';

/** Starts the way to the user's browser, and connects to it as to any tool server. Nobody waits for it. Answers its end. */
export function startBrowserControl(): () => Promise<void> {
  // The build or a test does without it.
  if (!serviceConfig().browserControlPort) return async () => undefined;

  async function connect(): Promise<void> {
    if (!browserMcp.isRunning()) return;
    const access = { serverUrl: browserMcp.getServerUrl(), token: browserMcp.getToken() };
    const servers = await toolServersToConnect(await getSettings(), access);
    const server = servers.find(({ name }) => name === BROWSER_CONTROL_SERVER_NAME);
    if (server) await mcpServerManager.connectServer(server);
  }

  async function reconnect(): Promise<void> {
    if (mcpServerManager.getServerStatus(BROWSER_CONTROL_SERVER_NAME) === 'disconnected') return connect();
    console.log('[Main] Browser MCP restarted, reconnecting browser-control SSE client...');
    await mcpServerManager.forceReconnectServer(BROWSER_CONTROL_SERVER_NAME);
    console.log('[Main] browser-control SSE reconnected');
  }

  const complain = (error: unknown) => console.warn('[Main] Failed to reconnect browser-control:', error);
  browserMcp.on('restarted', () => void reconnect().catch(complain));
  void browserMcp
    .start()
    .catch((error) => console.error('[Main] Browser MCP failed to start:', messageOf(error)))
    .then(connect)
    .catch(complain);
  return () => browserMcp.stop();
}
