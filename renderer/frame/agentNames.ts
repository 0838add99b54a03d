import {
  findStageByAgentId,
  findStageByStepId,
  isSubAgentToolName,
  normalizeAgentId,
} from '../../common/pipeline';

/** Makes the media of the canvas, and has no stage of its own. */
const ASSET_GENERATOR = {
  agentId: 'asset-generator',
  stepId: 'generate-assets',
  labelKey: 'pipeline.stepAssets',
};

/** What the user knows an agent by, as on its card; an unknown one goes by its id. */
export function labelKeyOfAgent(agentId: string, kind?: string): string {
  if (agentId === ASSET_GENERATOR.agentId) return ASSET_GENERATOR.labelKey;
  const id = isSubAgentToolName(agentId) ? normalizeAgentId(agentId) : agentId;
  return findStageByAgentId(id, kind)?.labelKey ?? agentId;
}

/** The same for whoever works a step; nothing for a step that is on no card. */
export function labelKeyOfStep(stepId: string, kind?: string): string | undefined {
  if (stepId === ASSET_GENERATOR.stepId) return ASSET_GENERATOR.labelKey;
  return findStageByStepId(stepId, kind)?.labelKey;
}
