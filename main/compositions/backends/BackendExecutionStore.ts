import { randomUUID } from 'node:crypto';
import type { EditingBackendId } from '../../../common/pipeline';
import type { WorkspaceSnapshot } from '../workspace/WorkspaceSnapshot';
import type { EditingPlan } from './editingPlan';

export const BACKEND_EXECUTION_TTL_MS = 3_600_000;

/** An edit between its phases. */
export interface BackendExecution {
  backendExecutionId: string;
  backendId: EditingBackendId;
  plan: EditingPlan;
  /** What the backend remembers of the plan. */
  metadata: Record<string, unknown>;
  /** Settled with the first phase: another episode that is shown later does not move the edit. */
  workspace: WorkspaceSnapshot;
  /** The hash of the page before the edit; absent when there was none. */
  pageSha256?: string;
}

/** Keeps prepared edits for an hour, in memory only. */
export class BackendExecutionStore {
  private readonly entries = new Map<string, { execution: BackendExecution; expiresAt: number }>();

  constructor(private readonly now = Date.now) {}

  create(prepared: Omit<BackendExecution, 'backendExecutionId'>): BackendExecution {
    this.sweep();
    const execution = { ...prepared, backendExecutionId: randomUUID() };
    const expiresAt = this.now() + BACKEND_EXECUTION_TTL_MS;
    this.entries.set(execution.backendExecutionId, { execution, expiresAt });
    return execution;
  }

  get(id: string): BackendExecution {
    this.sweep();
    const entry = this.entries.get(id);
    if (!entry) throw new Error(`Backend execution not found: ${id}`);
    return entry.execution;
  }

  complete(id: string): void {
    this.entries.delete(id);
  }

  private sweep(): void {
    for (const [id, { expiresAt }] of this.entries) if (expiresAt <= this.now()) this.entries.delete(id);
  }
}

export const backendExecutionStore = new BackendExecutionStore();
