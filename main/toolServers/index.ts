export { forgetAllowedSites } from './browserControl/allowedSites';
export { startBrowserControl } from './browserControl/startBrowserControl';
export { getMcpAgentTools, listMcpAgentTools, openServerTools } from './listMcpAgentTools';
export { type McpAvailableTool, McpServerManager, mcpServerManager } from './McpServerManager';
export { registerMcpHandlers } from './registerMcpHandlers';
export { createResolveMcpServices, type ResolveMcpServices } from './resolve/createResolveMcpServices';
export { registerResolveMcpHandlers } from './resolve/registerResolveMcpHandlers';
