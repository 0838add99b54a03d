import { ownValue } from '../../../common/json';
import {
  findStageByAgentId,
  findStageByStageId,
  findStageByStepId,
  getPipelineStages,
  type PipelineStage,
} from '../../../common/pipeline';
import {
  WHOLE_WORKFLOW,
  type WorkflowPlan,
  type WorkflowRunStatus,
  type WorkflowRunSummary,
  type WorkflowTaskEvent,
} from '../../../common/workflow';

const STEP_STATUSES = [
  'pending',
  'running',
  'done',
  'error',
  'skipped',
  'stale',
  'awaiting_approval',
] as const;
export type PipelineStepStatus = (typeof STEP_STATUSES)[number];
export type PipelineRunStatus = 'idle' | 'running' | 'paused' | 'completed' | 'error' | 'cancelled';

export interface PipelineStep {
  /** A step of the stage table, or what an event named. */
  id: string;
  name: string;
  status: PipelineStepStatus;
  retries: number;
  /** Only with the status "error". */
  error?: string;
}

/** How far the production of the open project has come. */
export interface PipelineStatus {
  /** "" when there is none. */
  currentStep: string;
  totalSteps: number;
  status: PipelineRunStatus;
  /** Whole percent of the steps that are done. */
  progress: number;
  steps: PipelineStep[];
}

export const IDLE_PIPELINE_STATUS: PipelineStatus = {
  currentStep: '',
  totalSteps: 0,
  status: 'idle',
  progress: 0,
  steps: [],
};

export const TERMINAL_STEP_STATUSES: readonly PipelineStepStatus[] = ['done', 'error', 'skipped'];

const STEP_STATUS_BY_TASK: Readonly<Record<string, PipelineStepStatus>> = {
  queued: 'pending',
  completed: 'done',
  failed: 'error',
  cancelled: 'skipped',
  ...Object.fromEntries(STEP_STATUSES.map((status) => [status, status])),
};

/** Reads the status of a task, an event or a step; an unknown one is pending. */
export function toPipelineStepStatus(status: string): PipelineStepStatus {
  return ownValue(STEP_STATUS_BY_TASK, status) ?? 'pending';
}

const RUN_STATUSES: Record<WorkflowRunStatus, PipelineRunStatus> = {
  running: 'running',
  suspended: 'paused',
  completed: 'completed',
  failed: 'error',
  canceled: 'cancelled',
};

/** Reads the status of a workflow run; nothing for an unknown one. */
export function toPipelineRunStatus(status: string): PipelineRunStatus | undefined {
  return ownValue(RUN_STATUSES, status);
}

export function isPipelineActive(status: PipelineStatus | undefined): boolean {
  if (!status) return false;
  return (
    status.status === 'running' ||
    status.status === 'paused' ||
    status.steps.some((step) => step.status === 'running')
  );
}

/** The status after one step has changed; a step that is not there yet is added. */
export function withStepStatus(
  before: PipelineStatus,
  stepId: string,
  taskStatus: string,
  error?: string,
): PipelineStatus {
  const isKnown = before.steps.some(({ id }) => id === stepId);
  const steps = isKnown ? before.steps : [...before.steps, pendingStep(stepId, stepId)];
  return summarize(
    stepId,
    steps.map((step) => {
      if (step.id !== stepId) return step;
      const { error: oldError, ...rest } = step;
      const status = toPipelineStepStatus(taskStatus);
      return status === 'error' ? { ...rest, status, error: error ?? oldError } : { ...rest, status };
    }),
    'running',
  );
}

/** The start of a run over these steps. */
export function startedStatus(steps: readonly { id: string; name: string }[]): PipelineStatus {
  return {
    currentStep: steps[0]?.id ?? '',
    totalSteps: steps.length,
    status: 'running',
    progress: 0,
    steps: steps.map(({ id, name }) => pendingStep(id, name)),
  };
}

/** Nobody works any more: what is done stays done, and what was begun waits to be begun again. */
export function restedStatus(before: PipelineStatus): PipelineStatus {
  const steps = before.steps.map((step) =>
    step.status === 'running' || step.status === 'awaiting_approval'
      ? { ...step, status: 'pending' as const }
      : step,
  );
  return summarize(before.currentStep, steps, 'idle');
}

/** The status that a run had when it was last looked at. */
export function statusOfRun(run: WorkflowRunSummary, kind?: string): PipelineStatus {
  const runStatus = toPipelineRunStatus(run.status) ?? 'idle';
  const steps = shownSteps(run.plan, kind).map(({ id, name, position }) => {
    const step = pendingStep(id, name);
    if (position < run.completedSteps) step.status = 'done';
    else if (position === run.completedSteps && (runStatus === 'running' || runStatus === 'error')) {
      step.status = runStatus;
    }
    return step;
  });
  const focus =
    steps.find(({ status }) => status === 'running' || status === 'error') ??
    steps[Math.min(run.completedSteps, steps.length - 1)];
  return summarize(focus?.id ?? '', steps, runStatus);
}

/**
 * The steps at which a plan shows. Several planned steps of one agent show as one, yet each of them counts for
 * the `position` in the plan.
 */
export function shownSteps(plan: WorkflowPlan, kind?: string) {
  const steps = new Map<string, { id: string; name: string; position: number }>();
  plan.steps.forEach(({ stepId, agentId }, position) => {
    const stage = stageOfAgent(agentId, kind);
    const id = stage?.stepId ?? stepId;
    if (!steps.has(id)) steps.set(id, { id, name: stage?.stepName ?? stepId, position });
  });
  return [...steps.values()];
}

/** Two agents work at the canvas: one builds it, the other orders what stands on it. */
export function stageOfAgent(agentId: string, kind?: string): PipelineStage | undefined {
  return findStageByAgentId(agentId === 'asset-generator' ? 'asset-graph-builder' : agentId, kind);
}

function pendingStep(id: string, name: string): PipelineStep {
  return { id, name, status: 'pending', retries: 0 };
}

/** `otherwise` is the overall status while nothing has failed and something is left to do. */
function summarize(currentStep: string, steps: PipelineStep[], otherwise: PipelineRunStatus): PipelineStatus {
  const done = steps.filter(({ status }) => status === 'done').length;
  const hasFailed = steps.some(({ status }) => status === 'error');
  const isWaiting = otherwise === 'running' && steps.some(({ status }) => status === 'awaiting_approval');
  const isOver = steps.length > 0 && steps.every(({ status }) => TERMINAL_STEP_STATUSES.includes(status));
  return {
    currentStep,
    totalSteps: steps.length,
    status: hasFailed ? 'error' : isOver ? 'completed' : isWaiting ? 'paused' : otherwise,
    progress: steps.length === 0 ? 0 : Math.round((done / steps.length) * 100),
    steps,
  };
}

/** The pipeline step at which a planned step shows: its agent's first stage, else the planned step itself. */
export function resolvePlanStepId(plan: WorkflowPlan, stepId: string, kind?: string): string {
  const agentId = plan.steps.find((step) => step.stepId === stepId)?.agentId;
  return (agentId && stageOfAgent(agentId, kind)?.stepId) || stepId;
}

/** The pipeline step that an event of a run is about. */
export function mapWorkflowEventToStepId(
  event: Partial<Pick<WorkflowTaskEvent, 'stepId' | 'taskType'>>,
  run?: Pick<WorkflowRunSummary, 'plan'>,
  kind?: string,
): string {
  const { stepId, taskType } = event;
  if (run?.plan && stepId && stepId !== WHOLE_WORKFLOW) return resolvePlanStepId(run.plan, stepId, kind);
  const ofAgent = taskType && stageOfAgent(taskType, kind);
  if (ofAgent) return ofAgent.stepId;
  if (!stepId) return '1-topic';
  const named =
    findStageByStageId(stepId, kind) ??
    findStageByStepId(stepId, kind) ??
    getPipelineStages(kind).find((stage) => stage.stepId.endsWith(`-${stepId}`));
  return named?.stepId ?? stepId;
}
