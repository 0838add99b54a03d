import type { PendingGate, ProjectRunState, SuspendedRun } from '.';

/** What a window needs to follow a project whose run began without it. */
export interface ProjectRunSyncPayload {
  state: ProjectRunState;
  /** The chat of the active run, else of the next request; "topic" without either. */
  stageId: string;
  activeStreamId?: string;
  activeAssistantMessageId?: string;
  activeRunId?: string;
  /** The question that the project waits on, whether it was asked just now or before a restart. */
  pendingGate?: PendingGate;
  suspendedRun?: SuspendedRun;
}
