import { AGENT_DEFINITIONS } from '../../common/instructions';
import { estimateTokens } from '../../platform/agents';
import type { Figure } from '../../tests/figures';

/** How much each agent reads before its first word, and again with every step of its run. */
export async function bench(): Promise<Figure[]> {
  return AGENT_DEFINITIONS.map(({ id, defaultInstructions: text }) => ({
    name: `instructions of ${id}`,
    value: `${text.length} characters, about ${estimateTokens(text)} tokens`,
    aim: 'no word too many',
  }));
}
