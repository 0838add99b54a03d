import { DELEGATION_TOOL_PREFIX } from '../names';
import type { AgentTool } from '../types/tools';

/** Input of the tools "agent-<key>", through which an agent delegates to its sub-agents. */
export const SUBAGENT_DELEGATION_INPUT_SCHEMA = {
  type: 'object',
  properties: {
    prompt: { type: 'string', description: 'The prompt to send to the agent' },
    threadId: {
      type: ['string', 'null'],
      description: 'Thread ID for conversation continuity for memory messages',
    },
    resourceId: { type: ['string', 'null'], description: 'Resource/user identifier for memory messages' },
    instructions: {
      type: ['string', 'null'],
      description:
        'Additional instructions to append to the agent instructions. Only provide if you have specific guidance beyond what the agent already knows. Leave empty in most cases.',
    },
    maxSteps: {
      type: ['number', 'null'],
      minimum: 3,
      description: 'Maximum number of execution steps for the sub-agent',
    },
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
