import type { McpServerConfig } from '../../common/settings';
import type { IpcResult } from '../envelope';

/** A tool server the program holds, connected or not. */
export interface McpServerRuntime {
  config: McpServerConfig;
  status: 'connecting' | 'connected' | 'error';
  tools: { name: string; description: string; inputSchema?: unknown }[];
}

export interface ToolServerRequests {
  /** All that are held, connected or not. */
  'mcp:list': { ask: undefined; answer: IpcResult<McpServerRuntime[]> };
  'mcp:connect': { ask: { config: McpServerConfig }; answer: IpcResult<{ name: string }> };
  'mcp:disconnect': { ask: { name: string }; answer: IpcResult<{ name: string }> };
  'mcp:disconnectAll': { ask: undefined; answer: IpcResult<{ count: number }> };
  'mcp:callTool': {
    ask: { serverName: string; toolName: string; args: Record<string, unknown> };
    answer: IpcResult<{ result: unknown }>;
  };
  /** Those of the connected servers. */
  'mcp:listTools': {
    ask: undefined;
    answer: IpcResult<{ name: string; serverName: string; description: string }[]>;
  };
  'mcp:getStatus': {
    ask: { name: string };
    answer: IpcResult<{ status: McpServerRuntime['status'] | 'disconnected' }>;
  };
}
