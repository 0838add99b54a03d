import { isPlainObject, textOf } from '../../common/json';
import { getSettings } from '../settings';

/** What the user has set for one agent; it counts from the next start on. */
export interface AgentSettings {
  /** In place of the agent's own. */
  instructions?: string;
  model?: string;
  /** False keeps the agent out of direct chats. */
  enabled?: boolean;
}

/** By agent id. Unreadable settings give none, and damaged values do not count: the agents then work as they are. */
export async function readAgentConfigs(): Promise<Record<string, AgentSettings>> {
  try {
    const { agentConfigs } = await getSettings();
    const entries = Object.entries(isPlainObject(agentConfigs) ? agentConfigs : {});
    return renameAgents(Object.fromEntries(entries.map(([id, config]) => [id, readConfig(config)])));
  } catch (error) {
    console.error('Failed to read agent configs:', error);
    return {};
  }
}

function readConfig(config: unknown): AgentSettings {
  const { instructions, model, enabled } = isPlainObject(config) ? config : {};
  return {
    instructions: textOf(instructions),
    model: textOf(model)?.trim() || undefined,
    enabled: enabled !== false,
  };
}

/** Settings of older versions name two agents differently. */
function renameAgents(configs: Record<string, AgentSettings>): Record<string, AgentSettings> {
  const { 'asset-generation': graph, zeravurarus: editor, ...others } = configs;
  return {
    ...(graph && { 'asset-generation': graph, 'asset-graph-builder': graph }),
    ...(editor && { 'video-editor': editor }),
    ...others,
  };
}
