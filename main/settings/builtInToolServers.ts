import {
  type AppSettings,
  BROWSER_CONTROL_SERVER_NAME,
  isKeyPlaceholder,
  type McpServerConfig,
  RESOLVE_MCP_SERVER_NAME,
} from '../../common/settings';
import { withServerKeys } from './settingsKeys';

/**
 * Brings the entry of the browser-control server up to date in place and tells whether anything changed. The
 * user's `enabled` and other headers stay. `token` is absent while that server has never run.
 */
export function ensureBrowserControlEntry(
  settings: AppSettings,
  { serverUrl, token }: { serverUrl: string; token?: string },
): boolean {
  const index = settings.mcpServers.findIndex(({ name }) => name === BROWSER_CONTROL_SERVER_NAME);
  const stored = settings.mcpServers[index];
  const updated: McpServerConfig = {
    ...(stored ?? { name: BROWSER_CONTROL_SERVER_NAME, enabled: true }),
    transport: 'sse',
    command: serverUrl,
    args: '',
    builtin: true,
  };
  // A placeholder may stay, whatever token it stands for: the server is connected with its present one.
  if (token && !isKeyPlaceholder(stored?.headers?.Authorization)) {
    updated.headers = { ...stored?.headers, Authorization: `Bearer ${token}` };
  }
  if (JSON.stringify(updated) === JSON.stringify(stored)) return false;
  if (stored) settings.mcpServers[index] = updated;
  else settings.mcpServers.push(updated);
  return true;
}

/**
 * The servers to connect at the start, with their keys: those switched on, but not the one of DaVinci Resolve,
 * whose manager does it. `browserControl` is absent while that server does not run.
 */
export function toolServersToConnect(
  settings: AppSettings,
  browserControl?: { serverUrl: string; token: string },
): Promise<McpServerConfig[]> {
  const servers = settings.mcpServers.flatMap((server) => {
    if (server.enabled === false || server.name === RESOLVE_MCP_SERVER_NAME) return [];
    if (server.name !== BROWSER_CONTROL_SERVER_NAME) return [server];
    if (!browserControl) return [];
    const { serverUrl, token } = browserControl;
    const headers = { ...withoutAuthorization(server.headers), Authorization: `Bearer ${token}` };
    // Not the stored address, which a window can change: the token is for our own server.
    return [{ ...server, command: serverUrl, headers }];
  });
  return Promise.all(servers.map(withServerKeys));
}

function withoutAuthorization(headers: Record<string, string> = {}): Record<string, string> {
  return Object.fromEntries(
    Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'authorization'),
  );
}
