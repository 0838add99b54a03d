export { getMcpAgentTools, listMcpAgentTools } from './listMcpAgentTools';
export { type McpAvailableTool, McpServerManager, mcpServerManager } from './McpServerManager';
export { registerMcpHandlers } from './registerMcpHandlers';
