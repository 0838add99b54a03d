import { ownValue } from '../../../common/json';
import type { StageDocumentStatus } from '../../../common/pipeline';

export const STAGE_STATUS_LABEL_KEYS: Record<StageDocumentStatus, string> = {
  ready: 'stageEditor.statusReady',
  stale: 'stageEditor.statusStale',
  generating: 'stageEditor.statusGenerating',
  failed: 'stageEditor.statusFailed',
  unknown: 'stageEditor.statusUnknown',
};

/** The bars show the raw status when it has no label. */
export const PIPELINE_STATUS_LABEL_KEYS: Readonly<Record<string, string>> = {
  idle: 'pipeline.overallIdle',
  running: 'pipeline.statusRunning',
  paused: 'pipeline.overallPaused',
  completed: 'pipeline.overallCompleted',
  error: 'pipeline.statusError',
  cancelled: 'pipeline.overallCancelled',
};

const DOCUMENT_STATUS_BY_STEP: Readonly<Record<string, StageDocumentStatus>> = {
  pending: 'unknown',
  running: 'generating',
  done: 'ready',
  error: 'failed',
  skipped: 'ready',
  stale: 'stale',
  awaiting_approval: 'generating',
};

const STEP_STATUS_BY_DOCUMENT = {
  ready: 'done',
  stale: 'stale',
  generating: 'running',
  failed: 'error',
  unknown: 'pending',
} as const satisfies Record<StageDocumentStatus, string>;

/** What a step's status says about its document; nothing for an unknown status. */
export function stepStatusToDocumentStatus(status: string): StageDocumentStatus | undefined {
  return ownValue(DOCUMENT_STATUS_BY_STEP, status);
}

/** The step status whose icon stands for a document's status. */
export function documentStatusToStepStatus(status: StageDocumentStatus) {
  return STEP_STATUS_BY_DOCUMENT[status];
}
