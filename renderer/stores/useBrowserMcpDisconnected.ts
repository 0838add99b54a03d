import { useEffect, useState } from 'react';
import { isBrowserControlUnavailable } from './browserControl';

/** The page sends it to itself after it has connected the server anew. */
export const BROWSER_MCP_SYNC_EVENT = 'browser-mcp-status-sync';

/** Whether the tool server that steers the user's browser is out of reach. */
export function useBrowserMcpDisconnected(): boolean {
  const [isDisconnected, setDisconnected] = useState(false);
  useEffect(() => {
    let lastRequest = 0;
    async function refresh() {
      lastRequest += 1;
      const request = lastRequest;
      const answer = await appBridge.mcp.list().catch(() => undefined);
      if (request !== lastRequest || answer?.success === false) return;
      setDisconnected(!answer || isBrowserControlUnavailable(answer.data));
    }

    void refresh();
    const stop = appBridge.mcp.onStatusChange(refresh);
    window.addEventListener(BROWSER_MCP_SYNC_EVENT, refresh);
    return () => {
      lastRequest += 1;
      stop();
      window.removeEventListener(BROWSER_MCP_SYNC_EVENT, refresh);
    };
  }, []);
  return isDisconnected;
}
