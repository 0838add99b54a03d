import type { McpServerConfig } from '../../common/settings';
import type { IpcResult } from '../envelope';

/** A tool server the program holds, connected or not. */
export interface McpServerRuntime {
  config: McpServerConfig;
  status: 'connecting' | 'connected' | 'error';
  tools: { name: string; description: string; inputSchema?: unknown }[];
}

export interface ToolServerRequests {
  'mcp:list': { ask: undefined; answer: IpcResult<McpServerRuntime[]> };
}
