import { isPlainObject } from '../../common/json';
import { getSettings } from '../settings';

/** What the user has set for one agent; it counts from the next start on. */
export interface AgentSettings {
  /** In place of the agent's own. */
  instructions?: string;
  model?: string;
  /** False keeps the agent out of direct chats. */
  enabled?: boolean;
}

/** By agent id. Unreadable settings give none: the agents then work as they are. */
export async function readAgentConfigs(): Promise<Record<string, AgentSettings>> {
  try {
    const { agentConfigs } = await getSettings();
    return isPlainObject(agentConfigs) ? renameAgents(agentConfigs as Record<string, AgentSettings>) : {};
  } catch (error) {
    console.error('Failed to read agent configs:', error);
    return {};
  }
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
