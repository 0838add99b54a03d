import { getAgentInstructions } from '../../common/instructions';
import { estimateTokens } from '../../platform/agents';
import type { Figure } from '../../tests/figures';
import { type RosterAgentId, TOOL_SETS } from '../tools';

/** How much each agent reads for a plain film before its first word, and again with every step of its run. */
export async function bench(): Promise<Figure[]> {
  const ids = Object.keys(TOOL_SETS) as RosterAgentId[];
  return ids.map((id) => {
    const text = getAgentInstructions(id, new Set(['general', 'plan']));
    return {
      name: `instructions of ${id}`,
      value: `${text.length} characters, about ${estimateTokens(text)} tokens`,
      aim: 'no word too many',
    };
  });
}
