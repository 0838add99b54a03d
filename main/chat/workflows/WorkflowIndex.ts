import type { WorkflowRunStatus } from '../../../common/workflow';

/** A run that the program started, as its index keeps it. */
export interface WorkflowRunIndexEntry {
  id: string;
  workflowId: string;
  projectId: string;
  status: WorkflowRunStatus;
  /** The `WorkflowPlan` as JSON text. */
  plan: string;
  createdAt: number;
  updatedAt: number;
}

export interface WorkflowIndex {
  create(entry: WorkflowRunIndexEntry): void | Promise<void>;
  updateStatus(runId: string, status: WorkflowRunStatus): void | Promise<void>;
  listByProject(projectId: string): WorkflowRunIndexEntry[] | Promise<WorkflowRunIndexEntry[]>;
}
