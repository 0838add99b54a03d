import {
  type AppSettings,
  BROWSER_CONTROL_SERVER_NAME,
  type McpServerConfig,
  RESOLVE_MCP_SERVER_NAME,
} from '../../common/settings';
import { withServerKeys } from './settingsKeys';

/**
 * Brings the entry of the browser-control server up to date in place and tells whether anything changed. The
 * user's `enabled` and other headers stay; the server's token is never stored, see `toolServersToConnect`.
 */
export function ensureBrowserControlEntry(
  settings: AppSettings,
  { serverUrl }: { serverUrl: string },
): boolean {
  const kept = { transport: 'sse', command: serverUrl, args: '', builtin: true } as const;
  const index = settings.mcpServers.findIndex(({ name }) => name === BROWSER_CONTROL_SERVER_NAME);
  const stored = settings.mcpServers[index];
  if (!stored) {
    const { builtin, ...rest } = kept;
    settings.mcpServers.push({ name: BROWSER_CONTROL_SERVER_NAME, ...rest, enabled: true, builtin });
    return true;
  }
  const updated: McpServerConfig = { ...stored, ...kept };
  if (stored.headers) updated.headers = withoutAuthorization(stored.headers);
  if (JSON.stringify(updated) === JSON.stringify(stored)) return false;
  settings.mcpServers[index] = updated;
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
