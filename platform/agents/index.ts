// Each stands on those before it: types, storage, model, spans, memory, run and workflow side by side, then agents and
// their runtime. The border rules keep it so.

export type * from './AgentConfig';
export { createAgent } from './agent';
export { RequestContext } from './context';
export { McpClient, type McpServerDefinition, type McpTool } from './mcp/client';
export { createMemory, type Memory } from './memory/memory';
export { estimateTokens } from './memory/tokens';
export { isBrokenOff, readModelEnd } from './model/answerEnd';
export { GatewayError as ModelFault, readRetryAfter } from './model/errors';
export { isPassing, isRefusedForGood } from './model/isPassing';
export { refusesAllPictures } from './model/pictures';
export { readAnswer } from './model/readAnswer';
export { withoutThoughts } from './model/ThoughtSplitter';
export * from './names';
export { SUBAGENT_DELEGATION_INPUT_SCHEMA } from './run/delegationTool';
export { type AgentRuntime, createAgentRuntime } from './runtime';
export { hostedSpanExporter, type SpanConfig, type SpanExporter } from './spans/spans';
export { createAgentStorage, type Forgotten, type SnapshotStore } from './storage/storage';
export { defineTool, toolInputSchema } from './tool';
export type * from './types/memory';
export type * from './types/models';
export type * from './types/runs';
export type * from './types/tools';
export type * from './types/workspace';
export { unlessAborted } from './unlessAborted';
export { withoutQuotedMedia } from './withoutMedia';
export type { WorkflowRun } from './workflow/run';
export type { StepContext, WorkflowStep } from './workflow/step';
export { defineWorkflow, type Workflow } from './workflow/workflow';
export { readFrontMatter, readSkills } from './workspace/readSkills';
export { skillSearch } from './workspace/skillSearch';
export { createWorkspace } from './workspace/workspace';
