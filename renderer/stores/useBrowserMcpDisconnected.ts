import { useEffect, useState } from 'react';
import { isBrowserControlUnavailable } from './browserControl';
import { latestOnly } from './latestOnly';

/** The page sends it to itself after it has connected the server anew. */
export const BROWSER_MCP_SYNC_EVENT = 'browser-mcp-status-sync';

/** Whether the tool server that steers the user's browser is out of reach. */
export function useBrowserMcpDisconnected(): boolean {
  const [isDisconnected, setDisconnected] = useState(false);
  useEffect(() => {
    const beginRequest = latestOnly();
    async function refresh() {
      const isLatest = beginRequest();
      const answer = await appBridge.mcp.list().catch(() => undefined);
      if (!isLatest() || answer?.success === false) return;
      setDisconnected(!answer || isBrowserControlUnavailable(answer.data));
    }

    void refresh();
    const stop = appBridge.mcp.onStatusChange(refresh);
    window.addEventListener(BROWSER_MCP_SYNC_EVENT, refresh);
    return () => {
      beginRequest();
      stop();
      window.removeEventListener(BROWSER_MCP_SYNC_EVENT, refresh);
    };
  }, []);
  return isDisconnected;
}
