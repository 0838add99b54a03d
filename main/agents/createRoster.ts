import {
  FOREIGN_TEXTS_RULE,
  getAgentDefinition,
  getAgentInstructions,
  mergeInstructions,
} from '../../common/instructions';
import { SUB_AGENT_MAX_STEPS, SUPERVISOR_MAX_STEPS } from '../../common/pipeline';
import {
  type Agent,
  type AgentConfig,
  type AgentTool,
  createAgent,
  type Memory,
  type ServerTools,
  skillSearch,
  type Workspace,
} from '../../platform/agents';
import { buildLanguageRule } from '../instructions';
import { readProjectById, updateProject } from '../projects';
import { mainLanguage } from '../requests';
import { appendPromptSuffix, getVoiceCatalogPromptSuffix } from '../settings';
import {
  COMMITTED_PRIMITIVES,
  createCommitPlanArtifactTool,
  type HeldToolId,
  type RosterAgentId,
  selectTools,
} from '../tools';
import { kindsOfRun, selectToolsForKinds } from './kindsOfRun';
import { buildModelEndpoint, getCurrentLlmConfig } from './llmConfig';
import type { AgentSettings } from './readAgentSettings';

export interface RosterServices {
  memory: Memory;
  /** Its file tools leave everything as it is, but for those that an agent holds itself. */
  readOnlyWorkspace: Workspace;
  fullWorkspace: Workspace;
  tools: Record<HeldToolId, AgentTool>;
  /** Those of the tool servers, for a run of this agent. */
  openServerTools(agentId: string): Promise<ServerTools>;
  /** What the user has set for an agent; it holds from the agent's next run. */
  readAgentSettings(id: string): Promise<AgentSettings>;
}

/** The agents that work for the orchestrator, by the key under which it delegates to them. */
const SUB_AGENTS = {
  researcher: 'researcher',
  viralWriter: 'viral-writer',
  storyboardMaster: 'storyboard-master',
  assetGraphBuilder: 'asset-graph-builder',
  videoEditor: 'video-editor',
  promptMaster: 'prompt-master',
  textGenerator: 'text-generator',
} as const satisfies Record<string, RosterAgentId>;

/** These plan or order by the minute: each run gets as many steps as a whole stage may need. */
const WITH_STEP_LIMIT: readonly RosterAgentId[] = [
  'researcher',
  'viral-writer',
  'storyboard-master',
  'asset-graph-builder',
  'asset-generator',
];

/** Their tools are the program's alone, whatever servers are connected. */
const WITHOUT_SERVER_TOOLS: readonly RosterAgentId[] = ['asset-graph-builder', 'asset-generator'];

export interface Roster {
  orchestrator: Agent;
  /** All nine, by id. */
  agents: Record<RosterAgentId, Agent>;
}

/** The nine agents. They are shared by all projects and runs: what belongs to one request comes with it. */
export function createRoster(services: RosterServices): Roster {
  const make = (id: Exclude<RosterAgentId, 'orchestrator'>) =>
    createAgent({
      ...commonOf(services, id),
      ...(WITH_STEP_LIMIT.includes(id) && { maxSteps: SUB_AGENT_MAX_STEPS }),
    });
  const workers = {
    researcher: make('researcher'),
    'viral-writer': make('viral-writer'),
    'storyboard-master': make('storyboard-master'),
    'asset-graph-builder': make('asset-graph-builder'),
    'asset-generator': make('asset-generator'),
    'video-editor': make('video-editor'),
    'prompt-master': make('prompt-master'),
    'text-generator': make('text-generator'),
  };
  const subAgents = Object.fromEntries(Object.entries(SUB_AGENTS).map(([key, id]) => [key, workers[id]]));
  const orchestrator = createAgent({
    ...commonOf(services, 'orchestrator'),
    subAgents,
    maxSteps: SUPERVISOR_MAX_STEPS,
    resumeSuspendedTools: true,
  });
  return { orchestrator, agents: { orchestrator, ...workers } };
}

function commonOf(
  { memory, readOnlyWorkspace, fullWorkspace, tools, openServerTools, readAgentSettings }: RosterServices,
  id: RosterAgentId,
): AgentConfig {
  const { name } = getAgentDefinition(id);
  const workspace = id === 'video-editor' ? fullWorkspace : readOnlyWorkspace;
  const primitive = COMMITTED_PRIMITIVES[id];
  const commit = primitive && createCommitPlanArtifactTool(primitive);
  const own = { ...selectTools(id, tools), ...(commit && { [commit.id]: commit }) };
  // They never change the one who leads: its instructions hold the whole production together.
  const settings = async () => (id === 'orchestrator' ? undefined : readAgentSettings(id));
  return {
    id,
    name,
    memory,
    workspace,
    inputProcessors: [skillSearch({ workspace, limit: 8, minScore: 0 })],
    async instructions({ requestContext }) {
      const { instructions } = (await settings()) ?? {};
      const builtIn = getAgentInstructions(id, await kindsOfRun(requestContext), mainLanguage());
      const text = mergeInstructions(instructions, builtIn);
      const withRule = appendPromptSuffix(appendPromptSuffix(text, FOREIGN_TEXTS_RULE), buildLanguageRule());
      // The voices to choose from change while the program runs.
      return id === 'asset-graph-builder'
        ? appendPromptSuffix(withRule, getVoiceCatalogPromptSuffix())
        : withRule;
    },
    tools: async ({ requestContext }) => selectToolsForKinds(id, own, await kindsOfRun(requestContext)),
    ...(!WITHOUT_SERVER_TOOLS.includes(id) && { serverTools: () => openServerTools(id) }),
    async model({ requestContext }) {
      const config = getCurrentLlmConfig();
      const model = requestContext.text('composerModel') ?? (await settings())?.model ?? config.model;
      const projectId = requestContext.text('projectId');
      return buildModelEndpoint({ ...config, model }, async (refused) => {
        // Picked for another gateway: composer and later talks go by the settings.
        if (projectId && (await readProjectById(projectId))?.chatModel?.trim() === refused) {
          await updateProject({ projectId, updates: { chatModel: '' } });
        }
      });
    },
  };
}
