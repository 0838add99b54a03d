import {
  type PipelineStage,
  type StageDocumentStatus,
  stageDocumentFileName,
} from '../../../common/pipeline';
import { WHOLE_WORKFLOW, type WorkflowTaskEvent } from '../../../common/workflow';
import {
  type PipelineStatus,
  type PipelineStep,
  type PipelineStepStatus,
  stageOfAgent,
  stepStatusToDocumentStatus,
} from '../../stores';
import type { StageDocuments } from './useStageDocuments';

export interface CardState {
  step: PipelineStep;
  /** How the card is drawn. */
  status: PipelineStepStatus | 'paused';
  documentStatus: StageDocumentStatus;
}

export function cardStateOf(
  { stepId, stepName, stageId }: PipelineStage,
  pipeline: PipelineStatus,
  stepsAtWork: ReadonlySet<string>,
  documents: StageDocuments,
  /** The plan files that follow an older version of an earlier one. */
  behind: readonly string[],
): CardState {
  const step = pipeline.steps.find(({ id }) => id === stepId) ?? {
    id: stepId,
    name: stepName,
    status: 'pending',
    retries: 0,
  };
  let status: CardState['status'] = step.status;
  // Its agent is still there while the user reads what it has written.
  const isWaiting = step.status === 'awaiting_approval';
  if (stepsAtWork.has(stepId) && !isWaiting) status = 'running';
  else if (step.status !== 'running' && [stepId, stageId].includes(pipeline.currentStep)) {
    if (pipeline.status === 'paused' || pipeline.status === 'error') status = pipeline.status;
  }
  const written = documents.get(stageId);
  const ofStep = stepStatusToDocumentStatus(step.status) ?? 'unknown';
  // A document that is there can be used, whatever its stage is doing, unless it is out of date.
  const isStale =
    written === 'stale' ||
    behind.includes(stageId === 'assets' ? 'canvas.json' : stageDocumentFileName(stageId));
  const documentStatus = written ? (isStale ? 'stale' : 'ready') : ofStep;
  return { step, status, documentStatus };
}

/** The agents of the steps that were last heard of as running. The end of a run ends them all. */
export function agentsAtWork(taskEvents: Record<string, readonly WorkflowTaskEvent[]>): string[] {
  return Object.values(taskEvents).flatMap((events) => {
    const latest = new Map<string, WorkflowTaskEvent>();
    for (const event of events) {
      if (event.stepId === WHOLE_WORKFLOW) latest.clear();
      else latest.set(event.stepId, event);
    }
    return [...latest.values()].filter(({ status }) => status === 'running').map(({ taskType }) => taskType);
  });
}

/** The steps at which these agents show. One that works two stages shows at its first. */
export function stepsOfAgents(agentIds: readonly string[], kind: string | undefined): Set<string> {
  const others = agentIds.filter((agentId) => agentId !== 'orchestrator');
  return new Set(others.flatMap((agentId) => stageOfAgent(agentId, kind)?.stepId ?? []));
}

const ACTION_LABEL_KEYS: Record<PipelineStepStatus, string> = {
  pending: 'pipeline.actionGenerate',
  running: 'pipeline.actionGenerating',
  done: 'pipeline.actionRegenerate',
  error: 'pipeline.actionRetry',
  skipped: 'pipeline.actionRun',
  stale: 'pipeline.actionRegenerate',
  awaiting_approval: 'pipeline.actionAwaitingApproval',
};

export function getPipelineActionLabelKey(status: PipelineStepStatus): string {
  return ACTION_LABEL_KEYS[status];
}
