export { createAgentTools, createFileTools } from './createAgentTools';
export { refreshAgentLlmConfig, refreshObserverModel, withModels } from './llmConfig';
export { registerCapabilityHandlers } from './registerCapabilityHandlers';
export { startAgents } from './startAgents';
export { describeToolServers } from './workflows/browserResearch';
export { createWorkflows } from './workflows/createWorkflows';
export { registerWorkflowHandlers } from './workflows/registerWorkflowHandlers';
export type { WorkflowRuns } from './workflows/WorkflowRuns';
