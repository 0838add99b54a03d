import type { CollectReadiness } from '../../../common/collectors';
import { messageOf } from '../../../common/errors';
import { BROWSER_CONTROL_SERVER_NAME } from '../../../common/settings';
import { translateMain } from '../../requests';
import { mcpServerManager } from '../../toolServers';
import { callBrowserTool } from './CollectorPage';
import { parseMcpToolResponse } from './parseMcpToolResponse';

/** Whether the user's browser can be reached, and which of the two ends is missing. */
export async function checkBrowser(): Promise<CollectReadiness> {
  if ((await mcpServerManager.waitForServer(BROWSER_CONTROL_SERVER_NAME)) !== 'connected') {
    return { ready: false, mcpConnected: false, message: translateMain('socialCollect.ready.noServer') };
  }
  try {
    parseMcpToolResponse(await callBrowserTool('list_tabs', {}));
  } catch (error) {
    // The server runs with the studio, whether or not a browser is linked to it.
    if (!/chrome extension|not connected/i.test(messageOf(error))) throw error;
    return { ready: false, mcpConnected: true, message: translateMain('socialCollect.ready.noExtension') };
  }
  return { ready: true, mcpConnected: true };
}
