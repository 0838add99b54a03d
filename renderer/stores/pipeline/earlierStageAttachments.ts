import { getPipelineStages, type PipelineStage, stageDocumentFileName } from '../../../common/pipeline';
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
}

/** What the stages before one have left, for a chat about it: their documents and output files. */
export function collectEarlierStageAttachments<Step extends StepRecord>(
  key: string,
  steps: readonly Step[],
  kind?: string,
  { by = 'stepId', skip, filterStep, onlyWithDocs }: EarlierStagesOptions<Step> = {},
): ChatAttachment[] {
  const stages = getPipelineStages(kind);
  const at = stages.findIndex((stage) => stage[by] === key);
  return stages.slice(0, Math.max(0, at)).flatMap((stage) => {
    const step = steps.find(({ id }) => id === stage.stepId);
    if (skip?.(stage) || (step && filterStep && !filterStep(step))) return [];
    const hasDocument = !onlyWithDocs || onlyWithDocs.has(stage.stageId);
    const output = step && pipelineOutputAttachment(step);
    return [...(hasDocument ? [documentOf(stage, step)] : []), ...(output ? [output] : [])];
  });
}

function documentOf({ stageId, stepName }: PipelineStage, step: StepRecord | undefined): ChatAttachment {
  const path = stageDocumentFileName(stageId);
  return {
    id: `pipeline:stage-md:${stageId}`,
    name: path,
    path,
    kind: 'text',
    createdAt: step?.completedAt,
    source: 'pipeline-output',
    sourceLabel: stepName,
  };
}
