import type { Agent } from './AgentConfig';
import type { Memory } from './memory/memory';
import { RunRegistry } from './RunRegistry';
import { type SpanConfig, SpanRecorder } from './spans/spans';
import type { ToolMap } from './types/tools';
import type { StepRuntime } from './workflow/step';
import { DefinedWorkflow, type Workflow } from './workflow/workflow';

/** The agents, workflows and tools of one process, over one memory. */
export interface AgentRuntime extends StepRuntime {
  getWorkflow(id: string): Workflow | undefined;
  setTools(tools: ToolMap): void;
  /** Stops all that runs. Whatever waits for the user, and every workflow run, can go on in the next process. */
  shutdown(): Promise<void>;
}

/** Agents can run as soon as their memory has a runtime. An earlier one over the same memory ends with this call. */
export function createAgentRuntime(c: {
  agents: Record<string, Agent>;
  tools: ToolMap;
  memory: Memory;
  workflows: Record<string, Workflow>;
  /** Without it nothing is recorded. */
  spans?: SpanConfig;
}): AgentRuntime {
  const { storage } = c.memory;
  const agents = new Map(Object.entries(c.agents));
  const workflows = new Map(Object.entries(c.workflows));
  let tools = c.tools;
  const runs = new RunRegistry(c.spans && new SpanRecorder(storage, c.spans));
  c.memory.serve(runs);

  const runtime: AgentRuntime = {
    getAgent: (id) => agents.get(id),
    getWorkflow: (id) => workflows.get(id),
    get tools() {
      return tools;
    },
    setTools: (next) => {
      tools = next;
    },
    storage,
    async shutdown() {
      await runs.end();
      await runs.spans?.flush();
    },
  };
  for (const workflow of workflows.values()) {
    if (workflow instanceof DefinedWorkflow) workflow.belongTo(runtime, runs);
  }
  return runtime;
}
