import { useEffect } from 'react';
import { WHOLE_WORKFLOW, type WorkflowRunSummary } from '../../../common/workflow';
import { useProjectStore } from '../projects/useProjectStore';
import { useWorkflowRunStore, withEnded } from './useWorkflowRunStore';

/** The runs of the open project, for whoever rests on them: the bar that follows them all may be folded. */
export function useRunsOf(projectId: string | undefined): WorkflowRunSummary[] {
  useEffect(() => {
    if (!projectId) return;
    const { setRuns } = useWorkflowRunStore.getState();
    const read = async () => {
      const answer = await appBridge.workflow.getRuns(projectId).catch(() => undefined);
      if (answer && useProjectStore.getState().activeProject?.id === projectId) setRuns(answer.runs);
    };
    void read();
    return appBridge.workflow.onTaskUpdate((event) => {
      const { runs } = useWorkflowRunStore.getState();
      if (!runs.some(({ id }) => id === event.runId)) void read();
      else if (event.stepId === WHOLE_WORKFLOW) setRuns(withEnded(runs, event));
    });
  }, [projectId]);
  return useWorkflowRunStore(({ runs }) => runs);
}
