import { useEffect, useRef, useState } from 'react';
import { isBrowserControlUnavailable, latestOnly } from '../../stores';

export type BrowserControlState = 'checking' | 'connected' | 'disconnected';

/** Whether agents can use the user's browser: the tool server is connected, and the extension in the browser too. */
export function useBrowserControlState(): [BrowserControlState, recheck: () => void] {
  const [status, setStatus] = useState<BrowserControlState>('checking');
  const beginCheck = useRef(latestOnly());

  async function look() {
    const isLatest = beginCheck.current();
    const isConnected = await isBrowserInReach().catch(() => false);
    if (isLatest()) setStatus(isConnected ? 'connected' : 'disconnected');
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: `look` reads only what stays
  useEffect(() => {
    void look();
    // At the first start the server is often still on its way.
    return appBridge.mcp.onStatusChange(look);
  }, []);

  return [
    status,
    () => {
      setStatus('checking');
      void look();
    },
  ];
}

async function isBrowserInReach(): Promise<boolean> {
  const servers = await appBridge.mcp.list();
  if (!servers.success || isBrowserControlUnavailable(servers.data)) return false;
  const control = await appBridge.mcp.getBrowserStatus();
  return control.success && control.data.isBrowserLinked;
}
