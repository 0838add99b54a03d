import type { McpServerConfig } from '../../common/settings';
import type { IpcResult } from '../envelope';

/** A tool server the program holds, connected or not. */
export interface McpServerRuntime {
  config: McpServerConfig;
  status: 'connecting' | 'connected' | 'error';
  tools: { name: string; description: string; inputSchema?: unknown }[];
  /** With the status "error": what the server said last. */
  error?: string;
  /** The tools that agents were not offered, since a model's service takes only so many. */
  leftOut?: string[];
}

/** The program through which the studio reaches the user's browser. */
export interface BrowserMcpStatus {
  isRunning: boolean;
  /** The extension in a browser has found the way to it. */
  isBrowserLinked: boolean;
  port: number;
  /** How often it was started again by itself since it last ran well. */
  restartCount: number;
  maxRestarts: number;
  /** Where tools are called. */
  url: string;
}

export interface ToolServerRequests {
  /** All that are held, connected or not. */
  'mcp:list': { ask: undefined; answer: IpcResult<McpServerRuntime[]> };
  'mcp:connect': { ask: { config: McpServerConfig }; answer: IpcResult<{ name: string }> };
  'mcp:disconnect': { ask: { name: string }; answer: IpcResult<{ name: string }> };
  'mcp:disconnectAll': { ask: undefined; answer: IpcResult<{ count: number }> };
  /** Fails with the code "TOOL_UNANSWERED" when the tool was asked, and may have done its work. */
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
  'mcp:getBrowserStatus': { ask: undefined; answer: IpcResult<BrowserMcpStatus> };
  'mcp:getBrowserLogs': { ask: undefined; answer: IpcResult<{ logs: string[] }> };
  /** What the browser's extension shows to be let in. */
  'mcp:getBrowserToken': { ask: undefined; answer: IpcResult<{ token: string }> };
  /** The folder of the unpacked extension. */
  'mcp:getExtensionPath': { ask: undefined; answer: IpcResult<{ path: string }> };
  /** Saves the extension where the user chooses. */
  'mcp:downloadExtension': { ask: undefined; answer: IpcResult<{ filePath: string }> };
}
