import { DELEGATION_TOOL_PREFIX } from '../names';
import type { AgentTool } from '../types/tools';

/**
 * Input of the tools "agent-<key>", through which an agent delegates to its sub-agents. It goes out once for each of them
 * with every call, so it says only what the names do not.
 */
export const SUBAGENT_DELEGATION_INPUT_SCHEMA = {
  type: 'object',
  properties: {
    prompt: { type: 'string', description: 'All that the agent is told' },
    threadId: { type: ['string', 'null'], description: 'Of an earlier talk with it, to go on there' },
    resourceId: { type: ['string', 'null'] },
    instructions: { type: ['string', 'null'], description: 'Leave empty' },
    maxSteps: { type: ['number', 'null'], minimum: 3 },
  },
  required: ['prompt'],
};

export interface DelegationInput {
  prompt: string;
  threadId?: string | null;
  resourceId?: string | null;
  instructions?: string | null;
  maxSteps?: number | null;
}

/** How a sub-agent appears among the tools of its supervisor. */
export function delegationTool(key: string): AgentTool<DelegationInput> {
  return {
    id: `${DELEGATION_TOOL_PREFIX}${key}`,
    description: `Agent: ${key}`,
    inputSchema: SUBAGENT_DELEGATION_INPUT_SCHEMA,
    execute: async () => {
      throw new Error('A delegation is carried out by the run itself.');
    },
  };
}
