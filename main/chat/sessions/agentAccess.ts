import type { Agent } from '../../../platform/agents';
import type { SupervisorServices } from '../supervisor/types';

/** The agents and what they work with, for chats with a single one. */
export interface AgentAccess
  extends Pick<SupervisorServices, 'withModels' | 'getToolServerTools' | 'describeActiveSkills'> {
  getAgent(id: string): Agent | undefined;
}
