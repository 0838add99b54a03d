import { create } from 'zustand';
import { getPipelineStages } from '../../../common/pipeline';
import { WHOLE_WORKFLOW, type WorkflowRunSummary, type WorkflowTaskEvent } from '../../../common/workflow';
import { isOnScreen } from '../projects/place';
import { useProjectStore } from '../projects/useProjectStore';
import { isPipelineActive, mapWorkflowEventToStepId, shownSteps } from './pipelineStatus';
import { usePipelineStore } from './usePipelineStore';

interface WorkflowRuns {
  /** Those of the open project. */
  runs: WorkflowRunSummary[];
  /** What was heard of each run since the project was opened, in order. */
  taskEvents: Record<string, WorkflowTaskEvent[]>;
  setRuns(runs: WorkflowRunSummary[]): void;
  /** Keeps the event and shows it in the pipeline. */
  addTaskEvent(event: WorkflowTaskEvent): void;
}

/** The workflow runs of the open project and the progress of their steps. */
export const useWorkflowRunStore = create<WorkflowRuns>()((set, get) => ({
  runs: [],
  taskEvents: {},
  setRuns: (runs) => set({ runs }),
  addTaskEvent(event) {
    const run = get().runs.find(({ id }) => id === event.runId);
    if (!run || isOnScreen(run.plan)) {
      if (event.stepId === WHOLE_WORKFLOW) showWholeRun(event, run);
      else showStep(event, run);
    }
    set(({ taskEvents, runs }) => ({
      runs: event.stepId === WHOLE_WORKFLOW ? withEnded(runs, event) : runs,
      taskEvents: { ...taskEvents, [event.runId]: [...(taskEvents[event.runId] ?? []), event] },
    }));
  },
}));

useProjectStore.subscribe(({ activeProject }, before) => {
  if (activeProject?.id !== before.activeProject?.id) {
    useWorkflowRunStore.setState({ runs: [], taskEvents: {} });
  }
});

/** The list is read when a run is new, and would show it as running for ever. */
export function withEnded(
  runs: WorkflowRunSummary[],
  { runId, status }: WorkflowTaskEvent,
): WorkflowRunSummary[] {
  if (status === 'queued' || status === 'running') return runs;
  return runs.map((run) => (run.id === runId ? { ...run, status } : run));
}

function showWholeRun({ status, error }: WorkflowTaskEvent, run: WorkflowRunSummary | undefined): void {
  const { pipelineStatus, updateWorkflowStepStatus, hydrateWorkflowRun } = usePipelineStore.getState();
  if (status === 'suspended') {
    if (run) hydrateWorkflowRun({ ...run, status });
    return;
  }
  const last = pipelineStatus.steps.at(-1);
  if (last) updateWorkflowStepStatus(last.id, status === 'failed' ? 'failed' : 'completed', error);
}

function showStep(event: WorkflowTaskEvent, run: WorkflowRunSummary | undefined): void {
  const { pipelineStatus, setWorkflowRunning, updateWorkflowStepStatus } = usePipelineStore.getState();
  if (!isPipelineActive(pipelineStatus)) {
    const planned = run?.plan ? shownSteps(run.plan) : [];
    if (planned.length > 0) setWorkflowRunning(planned);
    else if (event.status === 'running' || event.status === 'queued') setWorkflowRunning(agentSteps());
  }
  updateWorkflowStepStatus(mapWorkflowEventToStepId(event, run), event.status, event.error);
}

/** The steps of a pipeline that the orchestrator hands to other agents. */
export function agentSteps(kind?: string): { id: string; name: string }[] {
  return getPipelineStages(kind)
    .filter(({ agentId }) => agentId !== 'orchestrator')
    .map(({ stepId, stepName }) => ({ id: stepId, name: stepName }));
}
