import type { VudeziImportableTask, VudeziReport, VudeziStartRequest } from '../../common/breakdown';
import type { IpcFlat } from '../envelope';

/** A film taken apart. A run in the foreground has the id of its session, one in the background that of its task. */
export interface BreakdownRequests {
  'vudezi:start': {
    ask: VudeziStartRequest;
    answer: IpcFlat<{ mode: 'foreground'; sessionId: string } | { mode: 'background'; taskId: string }>;
  };
  'vudezi:cancel': {
    ask: { taskId?: string; sessionId?: string };
    answer: { success: boolean; error?: string };
  };
  'vudezi:getReport': { ask: { taskId?: string; sessionId?: string }; answer: IpcFlat<VudeziReport> };
  'vudezi:listImportable': { ask: undefined; answer: IpcFlat<{ tasks: VudeziImportableTask[] }> };
  'vudezi:saveToTask': {
    ask: { sessionId: string };
    answer: IpcFlat<{ taskId: string; alreadySaved?: true }>;
  };
  /** Shows the report of a task in the breakdown window. */
  'vudezi:openReport': { ask: { taskId: string }; answer: IpcFlat };
  /** Asks where to, and writes the report as a Word document. */
  'vudezi:exportReport': {
    ask: { markdown: string; hookFrameUrls?: string[]; videoName?: string };
    answer: IpcFlat<{ path: string }>;
  };
}
