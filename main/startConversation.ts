/*
 * Brings up the agents in order of dependency: workflows and tools first, then the runtime with
 * its orchestrator, then the chats that talk to it, and last the workflow runs, which report back
 * into those chats. The functions that end these parts gather in one list, handed to the caller
 * with the chats. Tool servers connect in the background, and their tools join the runtime
 * whenever the server manager reports a change.
 */
import { textOf } from '../common/json';
import {
  createAgentTools,
  createFileTools,
  createWorkflows,
  describeToolServers,
  startAgents,
  type WorkflowRuns,
  withModels,
} from './agents';
import { formatCanvasIntegrityFeedback, validateCanvasIntegrity } from './canvas';
import {
  type ChatAgents,
  type ChatServices,
  createChatServices,
  describeActiveSkills,
  generateText,
  notifyOrchestratorRunFinished,
} from './chat';
import { workspaceFiles } from './compositions';
import type { WriteText } from './generation';
import { memory, memoryDbClient } from './memory';
import { getSettings, toolServersToConnect } from './settings';
import { getMcpAgentTools, listMcpAgentTools, mcpServerManager, openServerTools } from './toolServers';

interface Conversation {
  chats: ChatServices;
  /** Has an agent write a text for a node. */
  writeText: WriteText;
  workflowRuns: WorkflowRuns;
  /** What ends it, in the order of its start. */
  ends: (() => unknown)[];
}

/** The agents, and the chats in which the user meets them. */
export async function startConversation(): Promise<Conversation> {
  const workflows = createWorkflows();
  const tools = createAgentTools({ files: workspaceFiles, workflowTools: workflows.tools });
  const { runtime, orchestrator } = await startAgents({
    memory,
    tools,
    fileTools: createFileTools(),
    openServerTools,
    workflows: workflows.definitions,
  });
  // Taken before server tools are merged in. Each change starts again from this base, so tools
  // that a server no longer offers drop out; where names are equal the server's tool wins, being
  // spread last.
  const ownTools = runtime.tools;
  const ends: (() => unknown)[] = [
    () => runtime.shutdown(),
    () => mcpServerManager.disconnectAll(),
    mcpServerManager.onChange(() => runtime.setTools({ ...ownTools, ...getMcpAgentTools() })),
  ];
  // Begins after the onChange listener above is in place, so that a server which connects quickly
  // is not missed. This catch covers settings that cannot be read; the failure of a single server
  // is caught inside.
  connectToolServers().catch((error) => console.error('[Main] Tool servers not connected:', error));

  const agents: ChatAgents = {
    database: memoryDbClient,
    memory,
    getOrchestrator: () => orchestrator,
    getAgent: (id) => runtime.getAgent(id),
    withModels,
    getToolServerTools: listMcpAgentTools,
    openServerTools,
    describeActiveSkills,
    describeToolServers,
    listRuns: workflows.list,
    listProjectsAtWork: workflows.listProjectsAtWork,
    async checkCanvas(projectId, episodeIdHint) {
      return formatCanvasIntegrityFeedback(await validateCanvasIntegrity(projectId, { episodeIdHint }));
    },
  };
  const chats = createChatServices(agents);
  ends.push(await chats.start());
  // Comes after the chats because its callbacks reach into them: a change in a project sends that
  // project's state through chats.runs.
  const runs = await workflows.start({
    runtime,
    database: memoryDbClient,
    chat: chats.chat,
    onChange: (projectId) => chats.runs.sendState(projectId),
    onEnd: (projectId, outcome) => void notifyOrchestratorRunFinished({ projectId, outcome }),
  });
  ends.push(() => runs.stop());
  return { chats, writeText: (request) => generateText(agents, request), workflowRuns: runs, ends };
}

/** Side by side, and nobody waits for them: one that is away must not hold up the studio. */
async function connectToolServers(): Promise<void> {
  const settings = await getSettings();
  // Names all configured servers before the first connects, since they finish in no fixed order.
  mcpServerManager.arrange(settings.mcpServers.map(({ name }) => name));
  for (const server of await toolServersToConnect(settings)) {
    mcpServerManager
      .connectServer(server)
      .catch((error) => console.warn(`[Main] Tool server "${textOf(server.name)}" not connected:`, error));
  }
}
