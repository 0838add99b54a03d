interface ToolServer {
  config: { name: string; enabled?: boolean };
  status: string;
}

/** Whether the tool server that steers the user's browser is missing, switched off or not connected. */
export function isBrowserControlUnavailable(servers: readonly ToolServer[]): boolean {
  const server = servers.find(({ config }) => config.name === 'browser-control');
  return !server || server.config.enabled === false || server.status !== 'connected';
}
