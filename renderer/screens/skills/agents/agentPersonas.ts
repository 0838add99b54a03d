import { ownValue } from '../../../../common/json';
import type { StageId } from '../../../../common/pipeline';
import { GENERIC_PORTRAIT, getStagePersona } from '../../../frame';

interface AgentPersona {
  portrait: string;
  /** The share of the picture's height that is cut off at the bottom. */
  cropBottomRatio: number;
  /** Without one the agent goes by its own name. */
  labelKey?: string;
}

/** Whoever works a stage looks as on the stage's card. */
const AGENT_PERSONA_TABLE: Record<string, { stage: StageId; labelKey: string }> = {
  orchestrator: { stage: 'topic', labelKey: 'pipeline.stepPlan' },
  researcher: { stage: 'research', labelKey: 'pipeline.stepResearch' },
  'viral-writer': { stage: 'script', labelKey: 'pipeline.stepScript' },
  'storyboard-master': { stage: 'storyboard', labelKey: 'pipeline.stepStoryboard' },
  'prompt-master': { stage: 'assets-prompts', labelKey: 'agents.promptMaster' },
  // Two work on the assets, so one of them looks like the stage that nobody else works.
  'asset-graph-builder': { stage: 'publish', labelKey: 'pipeline.stepAssetGraphBuilder' },
  'asset-generator': { stage: 'assets', labelKey: 'pipeline.stepAssets' },
  'video-editor': { stage: 'video-synthesis', labelKey: 'pipeline.stepAssembly' },
};

const AGENT_LABEL_KEYS: Record<string, string> = {
  'text-generator': 'agents.textGenerator',
  'video-vudezi-batch': 'agents.videoVudeziBatch',
  'video-vudezi-synthesis': 'agents.videoVudeziSynthesis',
  'video-vudezi-brief': 'agents.videoVudeziBrief',
  'image-reverse-prompt': 'agents.imageReversePrompt',
};

const GENERIC_AGENT_PERSONA: AgentPersona = { portrait: GENERIC_PORTRAIT, cropBottomRatio: 0.18 };

export function getAgentPersona(agentId: string): AgentPersona {
  const row = ownValue(AGENT_PERSONA_TABLE, agentId);
  const stage = row && getStagePersona(row.stage);
  if (!row || !stage) return { ...GENERIC_AGENT_PERSONA, labelKey: ownValue(AGENT_LABEL_KEYS, agentId) };
  return { portrait: stage.imageSrc, cropBottomRatio: stage.cropBottomRatio, labelKey: row.labelKey };
}
