import type { PlaceFields } from '../../common/project';
import type { WorkflowPlan, WorkflowRunSummary } from '../../common/workflow';
import type { IpcFlat } from '../envelope';

/** Whether a run was started; `message` tells the same in a sentence. */
export type WorkflowStart =
  | { success: true; runId: string; status: 'dispatched'; message: string }
  | { success: false; error: string; message?: string };

export interface WorkflowRequests {
  /** Answered when the run has ended, or waits. */
  'workflow:create': { ask: WorkflowPlan; answer: { runId: string; status: string } };
  /** Has the media of a canvas made, and the first cut from them. */
  'workflow:startVideoProductionGenerate': { ask: PlaceFields; answer: WorkflowStart };
  /** Asked with two texts: the ids of the project and of the step. */
  'workflow:getStepOutput': {
    ask: string;
    answer: { success: boolean; content: string; path: string };
  };
  /** The runs of a project, asked for by its id. */
  'workflow:getRuns': { ask: string; answer: { runs: WorkflowRunSummary[] } };
  /** These three take the id of a run. */
  'workflow:suspend': { ask: string; answer: IpcFlat };
  'workflow:resume': { ask: string; answer: IpcFlat };
  'workflow:cancel': { ask: string; answer: IpcFlat };
}
