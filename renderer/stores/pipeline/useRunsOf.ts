import { useEffect } from 'react';
import { WHOLE_WORKFLOW, type WorkflowRunSummary } from '../../../common/workflow';
import { useProjectStore } from '../projects/useProjectStore';
import { useWorkflowRunStore, withEnded } from './useWorkflowRunStore';

/** The runs of the open project, for whoever rests on them: the bar that follows them all may be folded. */
export function useRunsOf(projectId: string | undefined): WorkflowRunSummary[] {
  useEffect(() => {
    if (!projectId) return;
    const { setRuns } = useWorkflowRunStore.getState();
    /** Runs that the list was read for: every window hears of every project's. */
    const asked = new Set<string>();
    const read = async () => {
      const answer = await appBridge.workflow.getRuns(projectId).catch(() => undefined);
      if (answer && useProjectStore.getState().activeProject?.id === projectId) setRuns(answer.runs);
      return answer !== undefined;
    };
    void read();
    return appBridge.workflow.onTaskUpdate((event) => {
      const { runId, stepId } = event;
      const { runs } = useWorkflowRunStore.getState();
      if (runs.some(({ id }) => id === runId)) {
        if (stepId === WHOLE_WORKFLOW) setRuns(withEnded(runs, event));
      } else if (!asked.has(runId)) {
        asked.add(runId);
        void read().then((isRead) => isRead || asked.delete(runId));
      }
    });
  }, [projectId]);
  return useWorkflowRunStore(({ runs }) => runs);
}
