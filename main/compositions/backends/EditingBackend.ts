import type { EditingBackendId } from '../../../common/pipeline';
import type { BackendExecution } from './BackendExecutionStore';
import type { EditingCapability, EditingPlan } from './editingPlan';

export type BackendFailureCode =
  | 'backend-unavailable'
  | 'backend-misconfigured'
  | 'unsupported-capability'
  | 'execution-failed'
  | 'output-missing';

/** An answer, not an error: whoever asked tells the agent what to do about it. */
export interface EditingBackendFailure {
  backendId: string;
  code: BackendFailureCode;
  message: string;
  fixHint?: string;
}

export type BackendHealth = { ok: true } | ({ ok: false } & Omit<EditingBackendFailure, 'backendId'>);

interface PhaseResult {
  backendId: EditingBackendId;
  backendExecutionId: string;
  metadata: Record<string, unknown>;
}

// All paths are relative to the workspace.

export interface EditResult extends PhaseResult {
  modifiedPaths: string[];
  warnings: string[];
}
export interface RenderResult extends PhaseResult {
  outputPaths: string[];
  warnings: string[];
}
export interface EditOutputs extends PhaseResult {
  exportPaths: string[];
  previewPaths: string[];
  transcriptPaths: string[];
}

type Answer<Result> = Promise<Result | EditingBackendFailure>;

/** A program that carries out editing plans, phase by phase. */
export interface EditingBackend {
  id: EditingBackendId;
  supports: readonly EditingCapability[];
  healthCheck(): BackendHealth;
  /** Answers what the backend wants to remember of the plan. */
  prepare(plan: EditingPlan): Record<string, unknown> | EditingBackendFailure;
  edit(execution: BackendExecution): Answer<EditResult>;
  render(execution: BackendExecution): Answer<RenderResult>;
  collect(execution: BackendExecution): Answer<EditOutputs>;
}

export function isBackendFailure(answer: object): answer is EditingBackendFailure {
  return 'code' in answer && 'backendId' in answer;
}
