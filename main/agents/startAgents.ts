/*
 * Builds the agents and the runtime that serves them. The workspaces and the recording switch are
 * read first, because the roster and the runtime are made from them; then the agents that the user
 * has switched off are left out of the runtime, though the orchestrator keeps its own references
 * to them.
 */
import {
  type Agent,
  type AgentRuntime,
  type AgentTool,
  createAgentRuntime,
  hostedSpanExporter,
  type Memory,
  type ServerTools,
  type ToolMap,
  type Workflow,
} from '../../platform/agents';
import { serviceConfig } from '../service-config';
import { createSkillsWorkspace } from '../skills';
import type { HeldToolId } from '../tools';
import { createFurtherTools } from './createAgentTools';
import { createRoster } from './createRoster';
import { isObservabilityEnabled } from './llmConfig';
import { readAgentSettings } from './readAgentSettings';

interface AgentServices {
  memory: Memory;
  tools: Record<HeldToolId, AgentTool>;
  /** The file tools that every agent's workspace offers. */
  fileTools: ToolMap;
  openServerTools(agentId: string): Promise<ServerTools>;
  /**
   * Registered under their ids, so of two with the same id only the later would remain.
   */
  workflows: Workflow[];
}

export interface Agents {
  runtime: AgentRuntime;
  orchestrator: Agent;
}

/** Brings the agents to life, over the memory that they share. */
export async function startAgents(services: AgentServices): Promise<Agents> {
  const { memory, tools, fileTools, openServerTools, workflows } = services;
  const [readOnlyWorkspace, fullWorkspace, isRecorded] = await Promise.all([
    createSkillsWorkspace(fileTools, false),
    createSkillsWorkspace(fileTools, true),
    isObservabilityEnabled(),
  ]);
  // `readAgentSettings` is handed over as a function, so instructions and model are read anew
  // while agents run, whereas `enabled` is read just once, below.
  const { orchestrator, agents } = createRoster({
    memory,
    readOnlyWorkspace,
    fullWorkspace,
    tools,
    openServerTools,
    readAgentSettings,
  });
  // The orchestrator still delegates to an agent that is switched off for direct chats.
  const isOffered = await Promise.all(
    Object.entries(agents).map(
      async ([id, agent]) => agent === orchestrator || (await readAgentSettings(id)).enabled !== false,
    ),
  );
  // Matches by position: both passes list the same unchanged object, so entry 3 of `isOffered`
  // belongs to entry 3 here. Unreadable settings leave `enabled` undefined, which keeps the agent
  // offered.
  const offered = Object.entries(agents).filter((_, at) => isOffered[at]);
  const runtime = createAgentRuntime({
    agents: Object.fromEntries(offered),
    tools: { ...tools, ...fileTools, ...createFurtherTools() },
    memory,
    workflows: Object.fromEntries(workflows.map((workflow) => [workflow.id, workflow])),
    ...(isRecorded && {
      spans: {
        serviceName: 'tessaloom',
        exporters: [hostedSpanExporter({ address: serviceConfig().spanExporterUrl })],
      },
    }),
  });
  console.info(`[agents] Observability spans are ${isRecorded ? 'enabled' : 'disabled'}`);
  return { runtime, orchestrator };
}
