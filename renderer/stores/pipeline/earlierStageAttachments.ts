import { getPipelineStages, type PipelineStage, stageDocumentFileName } from '../../../common/pipeline';
import { documentPath, documentPlace, type Place } from '../../../common/project';
import { type ChatAttachment, pipelineOutputAttachment } from './pipelineAttachments';

interface StepRecord {
  id: string;
  name: string;
  /** The file it has left. */
  output?: string;
  completedAt?: string;
}

interface EarlierStagesOptions<Step> {
  /** Of the pipeline. */
  kind?: string;
  /** What the key names. */
  by?: 'stepId' | 'stageId';
  skip?: (stage: PipelineStage) => boolean;
  filterStep?: (step: Step) => boolean;
  /** The stages that have a document; without it every stage counts as having one. */
  onlyWithDocs?: { has(stageId: string): boolean };
}

/** What the stages before one have left, for a chat about it: their documents and output files. */
export function collectEarlierStageAttachments<Step extends StepRecord>(
  place: Place,
  key: string,
  steps: readonly Step[],
  { kind, by = 'stepId', skip, filterStep, onlyWithDocs }: EarlierStagesOptions<Step> = {},
): ChatAttachment[] {
  const stages = getPipelineStages(kind);
  const at = stages.findIndex((stage) => stage[by] === key);
  return stages.slice(0, Math.max(0, at)).flatMap((stage) => {
    const step = steps.find(({ id }) => id === stage.stepId);
    if (skip?.(stage) || (step && filterStep && !filterStep(step))) return [];
    const hasDocument = !onlyWithDocs || onlyWithDocs.has(stage.stageId);
    const output = step && pipelineOutputAttachment(step);
    return [...(hasDocument ? [documentOf(place, stage, step)] : []), ...(output ? [output] : [])];
  });
}

function documentOf(
  place: Place,
  { stageId, stepName }: PipelineStage,
  step: StepRecord | undefined,
): ChatAttachment {
  const name = stageDocumentFileName(stageId);
  const { episodeId } = documentPlace(place, name);
  return {
    id: `pipeline:stage-md:${episodeId ? `${episodeId}/` : ''}${stageId}`,
    name,
    path: documentPath(place, name),
    kind: 'text',
    createdAt: step?.completedAt,
    source: 'pipeline-output',
    sourceLabel: stepName,
  };
}
