import { ownValue } from '../json';

const CANONICAL_IDS = {
  orchestrator: 'orchestrator',
  researcher: 'researcher',
  viralWriter: 'viral-writer',
  'viral-writer': 'viral-writer',
  storyboardMaster: 'storyboard-master',
  'storyboard-master': 'storyboard-master',
  assetGraphBuilder: 'asset-graph-builder',
  'asset-graph-builder': 'asset-graph-builder',
  assetGeneration: 'asset-graph-builder',
  'asset-generation': 'asset-graph-builder',
  videoEditor: 'video-editor',
  'video-editor': 'video-editor',
  promptMaster: 'prompt-master',
  'prompt-master': 'prompt-master',
  textGenerator: 'prompt-master',
  'text-generator': 'prompt-master',
} as const;

export type AgentId = (typeof CANONICAL_IDS)[keyof typeof CANONICAL_IDS];

/** The canonical id of an agent named in any of its ways. */
export function findAgentId(name: string): AgentId | undefined {
  return ownValue<AgentId>(CANONICAL_IDS, name);
}

/** The same for where there must be one: an unknown name is the researcher's. */
export function normalizeAgentId(id: string): AgentId {
  return findAgentId(id) ?? 'researcher';
}

/** Whether a tool call is a delegation: "agent-viralWriter". */
export function isSubAgentToolName(toolName: string): boolean {
  const name = toolName.replace(/^agent-/, '');
  return name !== 'orchestrator' && Object.hasOwn(CANONICAL_IDS, name);
}

const SUB_AGENT_KEYS: Record<string, string> = {
  'viral-writer': 'viralWriter',
  'storyboard-master': 'storyboardMaster',
  'asset-graph-builder': 'assetGraphBuilder',
  'asset-generation': 'assetGraphBuilder',
  assetGeneration: 'assetGraphBuilder',
  'prompt-master': 'promptMaster',
  'text-generator': 'promptMaster',
  'video-editor': 'videoEditor',
};

/** The key under which the orchestrator delegates to an agent; other ids stay as they are. */
export function toSubAgentKey(id: string): string {
  return ownValue(SUB_AGENT_KEYS, id) ?? id;
}
