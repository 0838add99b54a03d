import { getPipelineStages, type PipelineStage, stageDocumentFileName } from '../../../common/pipeline';
import { EPISODE_PLAN_FILE_SET } from '../../../common/storyboard';
import { type ChatAttachment, pipelineOutputAttachment } from './pipelineAttachments';

interface StepRecord {
  id: string;
  name: string;
  /** The file it has left. */
  output?: string;
  completedAt?: string;
}

interface EarlierStagesOptions<Step> {
  /** What the key names. */
  by?: 'stepId' | 'stageId';
  skip?: (stage: PipelineStage) => boolean;
  filterStep?: (step: Step) => boolean;
  /** The stages that have a document; without it every stage counts as having one. */
  onlyWithDocs?: { has(stageId: string): boolean };
  /** The one of a series that is worked on: some documents are its own. */
  episodeId?: string;
}

/** What the stages before one have left, for a chat about it: their documents and output files. */
export function collectEarlierStageAttachments<Step extends StepRecord>(
  key: string,
  steps: readonly Step[],
  kind?: string,
  { by = 'stepId', skip, filterStep, onlyWithDocs, episodeId }: EarlierStagesOptions<Step> = {},
): ChatAttachment[] {
  const stages = getPipelineStages(kind);
  const at = stages.findIndex((stage) => stage[by] === key);
  return stages.slice(0, Math.max(0, at)).flatMap((stage) => {
    const step = steps.find(({ id }) => id === stage.stepId);
    if (skip?.(stage) || (step && filterStep && !filterStep(step))) return [];
    const hasDocument = !onlyWithDocs || onlyWithDocs.has(stage.stageId);
    const output = step && pipelineOutputAttachment(step);
    return [...(hasDocument ? [documentOf(stage, step, episodeId)] : []), ...(output ? [output] : [])];
  });
}

function documentOf(
  { stageId, stepName }: PipelineStage,
  step: StepRecord | undefined,
  episodeId: string | undefined,
): ChatAttachment {
  const name = stageDocumentFileName(stageId);
  const ofEpisode = episodeId && EPISODE_PLAN_FILE_SET.has(name);
  return {
    id: `pipeline:stage-md:${ofEpisode ? `${episodeId}/` : ''}${stageId}`,
    name,
    path: ofEpisode ? `episodes/${episodeId}/${name}` : name,
    kind: 'text',
    createdAt: step?.completedAt,
    source: 'pipeline-output',
    sourceLabel: stepName,
  };
}
