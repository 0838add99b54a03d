import type { PlaceFields } from '../project';

export type WorkflowRunStatus = 'running' | 'suspended' | 'completed' | 'failed' | 'canceled';

export interface WorkflowPlanStep {
  stepId: string;
  agentId: string;
  prompt?: string;
  dependsOn?: string[];
}

/** The step of an article's run that writes the article itself, into article.md. */
export const ARTICLE_STEP = 'article';

/** The run that has the media of a canvas made. */
export const GENERATE_WORKFLOW = 'video-production-generate';

export const ARTICLE_WORKFLOW = 'article';

export interface WorkflowPlan extends PlaceFields {
  workflowId: string;
  topic?: string;
  sourceStageId?: string;
  steps: WorkflowPlanStep[];
}

/** One run of a project, as the run index and the agents' own snapshot tell together. */
export interface WorkflowRunSummary {
  id: string;
  workflowId: string;
  projectId: string;
  status: WorkflowRunStatus;
  stepCount: number;
  completedSteps: number;
  /** What its finished steps have written, relative to the project's folder. */
  files?: string[];
  /** Why it failed, and the media that it could not make. */
  errors?: string[];
  plan: WorkflowPlan;
  createdAt: number;
  updatedAt: number;
}

/** Stands in place of a step's id and agent in an event about the whole run. */
export const WHOLE_WORKFLOW = '__workflow__';

/** A step of a run has changed. Every window hears of every project's runs. */
export interface WorkflowTaskEvent {
  runId: string;
  stepId: string;
  taskId?: string;
  /** The agent of the step. */
  taskType: string;
  /** "suspended" only of the whole run. */
  status: 'queued' | 'running' | 'completed' | 'failed' | 'suspended';
  progress?: number;
  error?: string;
}
