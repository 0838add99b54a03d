import type { OwnInstructions } from '../instructions';
import { textOf } from '../json';
import type { AppSettings } from './AppSettings';

type AgentConfigs = NonNullable<AppSettings['agentConfigs']>;
type AgentConfig = AgentConfigs[string];

/** Two agents had other ids once, under which older files keep their settings. */
const OLDER_IDS: Partial<Record<string, string>> = {
  'asset-graph-builder': 'asset-generation',
  'video-editor': 'zeravurarus',
};

/** One leads the whole production, the others are direct calls of a model whose answer the program reads. */
const WITH_FIXED_INSTRUCTIONS = [
  'orchestrator',
  'video-vudezi-batch',
  'video-vudezi-synthesis',
  'video-vudezi-brief',
  'image-reverse-prompt',
];

/** Whether an agent works by its own text, whatever the settings say. */
export function hasFixedInstructions(agentId: string): boolean {
  return WITH_FIXED_INSTRUCTIONS.includes(agentId);
}

/** What the user has set for an agent. An older file may have it under an older id. */
export function agentConfigOf(configs: AgentConfigs | undefined, agentId: string): AgentConfig | undefined {
  return configs?.[agentId] ?? configs?.[OLDER_IDS[agentId] ?? agentId];
}

/**
 * The user's own instructions for an agent. Somebody may have typed anything into the file, and an emptied editor still
 * has a line: blanks tell an agent nothing.
 */
export function ownInstructionsOf(
  configs: AgentConfigs | undefined,
  agentId: string,
): OwnInstructions | undefined {
  const { instructions, base } = agentConfigOf(configs, agentId) ?? {};
  const text = textOf(instructions);
  return text?.trim() && !hasFixedInstructions(agentId) ? { text, base: textOf(base) } : undefined;
}

/** The settings of all agents with those of one changed, or taken out altogether; nothing when none are left. */
export function withAgentConfig(
  configs: AgentConfigs | undefined,
  agentId: string,
  config: AgentConfig | undefined,
): AgentConfigs | undefined {
  const { [agentId]: _, [OLDER_IDS[agentId] ?? agentId]: _older, ...others } = configs ?? {};
  const all = config ? { ...others, [agentId]: config } : others;
  return Object.keys(all).length > 0 ? all : undefined;
}
