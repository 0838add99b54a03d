import type { Agent, ServerTools } from '../../../platform/agents';
import type { SupervisorServices } from '../supervisor/types';

/** The agents and what they work with, for chats with a single one. */
export interface AgentAccess extends Pick<SupervisorServices, 'withModels' | 'describeActiveSkills'> {
  getAgent(id: string): Agent | undefined;
  /** For a run of this agent. */
  openServerTools?(agentId: string): Promise<ServerTools>;
}
