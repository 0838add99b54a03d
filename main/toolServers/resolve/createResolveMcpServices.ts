import { join } from 'node:path';
import { IPC_CHANNELS } from '../../../bridge';
import { app } from '../../../platform/desktop';
import { sendToAllWindows } from '../../requests';
import { mcpServerManager } from '../McpServerManager';
import { ResolveMcpManager } from './ResolveMcpManager';
import { ResolveMcpSetupService } from './ResolveMcpSetupService';

export interface ResolveMcpServices {
  setupService: ResolveMcpSetupService;
  manager: ResolveMcpManager;
}

/** One pair for the process: what installs the tool server of DaVinci Resolve, and what keeps it connected. */
export function createResolveMcpServices(): ResolveMcpServices {
  const setupService = new ResolveMcpSetupService(join(app.folder('build'), 'mcp-servers'));
  const manager = new ResolveMcpManager(setupService, mcpServerManager, (status) =>
    sendToAllWindows(IPC_CHANNELS.resolveMcp.onStatusChange, status),
  );
  return { setupService, manager };
}
