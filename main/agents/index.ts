export { buildCapabilityCatalog } from './capabilities';
export { createAgentTools, createFileTools } from './createAgentTools';
export { createRoster, type Roster, type RosterServices } from './createRoster';
export {
  buildModelEndpoint,
  getCurrentLlmConfig,
  type LlmConfig,
  refreshAgentLlmConfig,
  refreshObserverModel,
  runWithAgentLlmConfig,
  withModels,
} from './llmConfig';
export { readAgentConfigs } from './readAgentConfigs';
export { registerCapabilityHandlers } from './registerCapabilityHandlers';
export { type Agents, startAgents } from './startAgents';
export { describeToolServers } from './workflows/browserResearch';
export { createWorkflows, type Workflows } from './workflows/createWorkflows';
export { registerWorkflowHandlers } from './workflows/registerWorkflowHandlers';
export type { WorkflowRuns } from './workflows/WorkflowRuns';
