import type { WorkflowRunSummary } from '../../common/workflow';
import type { IpcFlat } from '../envelope';

export interface WorkflowRequests {
  /** The runs of a project, asked for by its id. */
  'workflow:getRuns': { ask: string; answer: { runs: WorkflowRunSummary[] } };
  /** These three take the id of a run. */
  'workflow:suspend': { ask: string; answer: IpcFlat };
  'workflow:resume': { ask: string; answer: IpcFlat };
  'workflow:cancel': { ask: string; answer: IpcFlat };
}
