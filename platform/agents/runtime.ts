import { setTimeout as pause } from 'node:timers/promises';
import { liveRuns } from './run/registry';
import { type SpanConfig, SpanRecorder } from './spans/spans';
import type { AgentStorage } from './storage/storage';
import type { Agent, ToolMap } from './types';
import { DefinedWorkflow, type Workflow } from './workflow/workflow';

const LONGEST_UNWINDING_MS = 1_000;

/** The agents, workflows and tools of one process, over one storage. */
export interface AgentRuntime {
  getAgent(id: string): Agent | undefined;
  getWorkflow(id: string): Workflow | undefined;
  /** A catalogue for readers; agents hold tools of their own. */
  readonly tools: ToolMap;
  setTools(tools: ToolMap): void;
  readonly storage: AgentStorage;
  /** Stops all that runs. Whatever waits for the user, and every workflow run, can go on in the next process. */
  shutdown(): Promise<void>;
}

export function createAgentRuntime(c: {
  agents: Record<string, Agent>;
  tools: ToolMap;
  storage: AgentStorage;
  workflows: Record<string, Workflow>;
  /** Without it nothing is recorded. */
  spans?: SpanConfig;
}): AgentRuntime {
  const { storage } = c;
  const runs = liveRuns(storage);
  const agents = new Map(Object.entries(c.agents));
  const workflows = new Map(Object.entries(c.workflows));
  let tools = c.tools;
  if (c.spans) runs.spans = new SpanRecorder(storage, c.spans);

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
      // Workflows first: a step must not take the end of its agent for a failure.
      for (const run of [...runs.workflows.values()]) run.halt();
      runs.closing.abort(new Error('The program is closing.'));
      // Lets the aborted runs remember their unfinished steps and end their spans.
      const ended = Promise.all([...runs.working].map(({ done }) => done));
      await Promise.race([ended, pause(LONGEST_UNWINDING_MS, undefined, { ref: false })]);
      await runs.spans?.flush();
      storage.close();
    },
  };
  for (const workflow of workflows.values()) {
    if (workflow instanceof DefinedWorkflow) workflow.belongTo(runtime);
  }
  return runtime;
}
