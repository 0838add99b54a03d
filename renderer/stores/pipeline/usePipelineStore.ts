import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import type { AskOf } from '../../../bridge';
import type { ZeravuraruLintResult } from '../../../common/compositions';
import { belongsTo, type Place } from '../../../common/project';
import type { WorkflowRunStatus, WorkflowRunSummary } from '../../../common/workflow';
import { t } from '../../language';
import { saveOpenCanvas } from '../canvas/saveOpenCanvas';
import { dataOf } from '../dataOf';
import { keptFieldsStorage } from '../keptFieldsStorage';
import { placeOnScreen } from '../projects/place';
import { useProjectStore } from '../projects/useProjectStore';
import {
  IDLE_PIPELINE_STATUS,
  type PipelineStatus,
  restedStatus,
  startedStatus,
  statusOfRun,
  withStepStatus,
} from './pipelineStatus';

interface Pipeline {
  pipelineStatus: PipelineStatus;
  isRunning: boolean;
  /** The form of the pipeline bar; kept between starts. */
  pipelineExpanded: boolean;
  setPipelineExpanded(expanded: boolean | ((expanded: boolean) => boolean)): void;

  /** Starts to show a run over these steps. */
  setWorkflowRunning(steps: readonly { id: string; name: string }[]): void;
  /** `status` is a task's, an event's or a step's. */
  updateWorkflowStepStatus(stepId: string, status: string, error?: string): void;
  /** The agents have stopped working. */
  setWorkflowRested(): void;
  /** Shows a run as it stands. */
  hydrateWorkflowRun(run: WorkflowRunSummary, kind?: string): void;

  /** What shows now, for callers outside components. */
  getPipelineStatus(): Promise<PipelineStatus>;
  /** These act on the run that goes on, and answer what shows then. A failure is logged and changes nothing. */
  pausePipeline(projectId: string): Promise<PipelineStatus>;
  resumePipeline(projectId: string): Promise<PipelineStatus>;
  cancelPipeline(projectId: string): Promise<PipelineStatus>;
  /** Those that began after a time, where one is given. */
  cancelRunningWorkflows(projectId: string, since?: number): Promise<void>;

  /** The first step to a rendering: whether the cut is behind its canvas shows by then. */
  lintZeravuraruProject(projectId: string, episodeId?: string): Promise<ZeravuraruLintResult>;
  /** In a window of its own. */
  openZeravuraruStudio(projectId: string, episodeId?: string): Promise<void>;
  /** Answers the queued task's id. */
  enqueueZeravuraruRender(
    projectId: string,
    options?: Omit<AskOf<'zeravuraru:enqueueRender'>, 'projectId'>,
  ): Promise<string>;
}

type RunCommand = 'suspend' | 'resume' | 'cancel';

/** How far the agents have come with the open project. */
export const usePipelineStore = create<Pipeline>()(
  persist(
    (set, get) => {
      function show(pipelineStatus: PipelineStatus): void {
        set({ pipelineStatus, isRunning: pipelineStatus.status === 'running' });
      }

      /** Commands the first run of the project in one of these states, and shows what has become of it. */
      async function commandRun(
        command: RunCommand,
        projectId: string,
        states: WorkflowRunStatus[],
        showAfter: (run: WorkflowRunSummary | undefined) => void,
      ): Promise<PipelineStatus> {
        // That of the press: another one may be open by the answer.
        const place = placeOnScreen();
        try {
          const { runs } = await appBridge.workflow.getRuns(projectId);
          // Another episode's goes on.
          const run = runs.find(
            ({ status, plan }) =>
              states.includes(status) && (place?.projectId !== projectId || belongsTo(place, plan)),
          );
          if (run) await send(command, run.id);
          // What was opened meanwhile shows its own progress.
          if (placeOnScreen() === place) showAfter(run);
        } catch (error) {
          console.error(`[usePipelineStore] Could not ${command} the workflow:`, error);
        }
        return get().pipelineStatus;
      }

      const showAs = (status: WorkflowRunStatus) => (run: WorkflowRunSummary | undefined) => {
        if (run) get().hydrateWorkflowRun({ ...run, status });
      };

      return {
        pipelineStatus: IDLE_PIPELINE_STATUS,
        isRunning: false,
        pipelineExpanded: true,
        setPipelineExpanded: (expanded) =>
          set(({ pipelineExpanded }) => ({
            pipelineExpanded: typeof expanded === 'function' ? expanded(pipelineExpanded) : expanded,
          })),

        setWorkflowRunning: (steps) => show(startedStatus(steps)),
        updateWorkflowStepStatus: (stepId, status, error) =>
          show(withStepStatus(get().pipelineStatus, stepId, status, error)),
        setWorkflowRested: () => show(restedStatus(get().pipelineStatus)),
        hydrateWorkflowRun: (run, kind) => show(statusOfRun(run, kind)),

        getPipelineStatus: async () => get().pipelineStatus,
        pausePipeline: (projectId) => commandRun('suspend', projectId, ['running'], showAs('suspended')),
        resumePipeline: (projectId) => commandRun('resume', projectId, ['suspended'], showAs('running')),
        cancelPipeline: (projectId) =>
          commandRun('cancel', projectId, ['running', 'suspended'], () => show(IDLE_PIPELINE_STATUS)),
        async cancelRunningWorkflows(projectId, since = 0) {
          try {
            const { runs } = await appBridge.workflow.getRuns(projectId);
            const running = runs.filter(({ status, createdAt }) => status === 'running' && createdAt > since);
            await Promise.all(running.map(({ id }) => send('cancel', id)));
          } catch (error) {
            console.error('[usePipelineStore] Could not cancel the workflows:', error);
          }
        },

        async lintZeravuraruProject(projectId, episodeId) {
          await saveOpenCanvas();
          const answer = await appBridge.zeravuraru.lint({ projectId, episodeId });
          return dataOf(answer, 'ZeravUraru lint failed');
        },
        async openZeravuraruStudio(projectId, episodeId) {
          const answer = await appBridge.zeravuraru.studio.open({ projectId, episodeId });
          if (!answer.success) throw new Error(answer.error || t('pipeline.failedToOpenStudio'));
        },
        async enqueueZeravuraruRender(projectId, options) {
          const answer = await appBridge.zeravuraru.enqueueRender({ projectId, ...options });
          return dataOf(answer, 'Failed to enqueue ZeravUraru render').taskId;
        },
      };
    },
    {
      name: 'tessaloom-pipeline',
      storage: keptFieldsStorage(),
      partialize: ({ pipelineExpanded }) => ({ pipelineExpanded }),
    },
  ),
);

async function send(command: RunCommand, runId: string): Promise<void> {
  const answer = await appBridge.workflow[command](runId);
  if (!answer.success) throw new Error(answer.error);
}

// The progress is that of the place on screen: another one must not show it.
let shown: Place | undefined;
useProjectStore.subscribe(() => {
  const place = placeOnScreen();
  if (place === shown) return;
  shown = place;
  usePipelineStore.setState({ pipelineStatus: IDLE_PIPELINE_STATUS, isRunning: false });
});
