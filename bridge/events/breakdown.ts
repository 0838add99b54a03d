import type { VudeziProgress, VudeziReport } from '../../common/breakdown';

/** How a run in the foreground goes. The last event carries the report, or why there is none. */
export type VudeziProgressEvent = { sessionId: string } & (
  | (VudeziProgress & Partial<VudeziReport>)
  | { stage: 'error'; progress: 0; message: string; error: string }
);

export interface BreakdownEvents {
  /** To the window that has started the run. */
  'vudezi:onProgress': VudeziProgressEvent;
  'vudezi:onOpenReport': { taskId: string };
}
