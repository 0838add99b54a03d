import { BROWSER_CONTROL_SERVER_NAME } from '../../common/settings';

interface ToolServer {
  config: { name: string; enabled?: boolean };
  status: string;
}

/** Whether the tool server that steers the user's browser is missing, switched off or not connected. */
export function isBrowserControlUnavailable(servers: readonly ToolServer[]): boolean {
  const server = servers.find(({ config }) => config.name === BROWSER_CONTROL_SERVER_NAME);
  return !server || server.config.enabled === false || server.status !== 'connected';
}
