import { z } from 'zod';
import { DELEGATION_TOOL_PREFIX } from '../names';
import type { AgentTool } from '../types/tools';

/**
 * Input of the tools "agent-<key>", through which an agent delegates to its sub-agents. It goes out once for each of them
 * with every call, so it names only what a supervisor needs.
 */
export const SUBAGENT_DELEGATION_INPUT_SCHEMA = {
  type: 'object',
  properties: { prompt: { type: 'string', description: 'All that the agent is told' } },
  required: ['prompt'],
};

/** What is taken besides, where it makes sense. */
const delegationInput = z.object({
  prompt: z.string(),
  /** Of an earlier talk with the agent, to go on there. */
  threadId: z.string().optional().catch(undefined),
  instructions: z.string().optional().catch(undefined),
  maxSteps: z.number().min(3).optional().catch(undefined),
});

export type DelegationInput = z.output<typeof delegationInput>;

export const readDelegationInput = (args: Record<string, unknown>): DelegationInput =>
  delegationInput.parse(args);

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
