import type { OwnInstructions } from '../../common/instructions';
import { isPlainObject, textOf } from '../../common/json';
import { agentConfigOf, ownInstructionsOf } from '../../common/settings';
import { getSettings } from '../settings';

/** What the user has set for one agent. */
export interface AgentSettings {
  instructions?: OwnInstructions;
  model?: string;
  /** False keeps the agent out of direct chats; it counts from the next start on. */
  enabled?: boolean;
}

/**
 * The settings of an agent as they are now: it asks at each run. Unreadable settings give none, and damaged values do
 * not count: the agent then works as it is.
 */
export async function readAgentSettings(agentId: string): Promise<AgentSettings> {
  try {
    const { agentConfigs } = await getSettings();
    const configs = isPlainObject(agentConfigs) ? agentConfigs : undefined;
    const config: unknown = agentConfigOf(configs, agentId);
    const { model, enabled } = isPlainObject(config) ? config : {};
    return {
      instructions: ownInstructionsOf(configs, agentId),
      model: textOf(model)?.trim() || undefined,
      enabled: enabled !== false,
    };
  } catch (error) {
    console.error('Failed to read agent configs:', error);
    return {};
  }
}
