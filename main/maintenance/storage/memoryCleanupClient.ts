/*
 * Lists the clean-ups that the thread can do, with what each takes and answers, and creates the
 * client that asks for them. The worker casts its arguments to these same types without checking
 * them, so both sides have to change together.
 */
import type {
  OrphanPurgeResult,
  SpanCleanupRequest,
  SpanCleanupResult,
  WorkflowSnapshotCleanupRequest,
  WorkflowSnapshotCleanupResult,
  WorkflowSnapshotStats,
} from '../../../bridge';
import { WorkerClient } from '../../../platform/workers';

export interface MemoryCleanups {
  clearAll: { args: undefined; data: undefined };
  clearProject: {
    args: { projectsDir: string; projectId: string };
    /**
     * Undefined when the project turns out not to be gone; nothing was deleted then.
     */
    data: { deletedThreads: number; deletedSessions: number } | undefined;
  };
  purgeOrphans: { args: { projectsDir: string }; data: OrphanPurgeResult };
  deleteSpans: { args: SpanCleanupRequest; data: SpanCleanupResult };
  deleteSnapshots: {
    args: { request: WorkflowSnapshotCleanupRequest; before?: WorkflowSnapshotStats; askedAt: string };
    data: WorkflowSnapshotCleanupResult;
  };
}

/** The thread that clears away what can be a gigabyte: the main process would stand still for seconds. */
export const memoryCleanupClient = new WorkerClient<MemoryCleanups>({
  script: new URL('./memoryCleanup.worker.ts', import.meta.url),
  name: 'Memory clean-up',
  timeLimitMs: 3_600_000,
});
