/*
 * Keeps the stores in step with what the agents do for one project. It reads the list of runs and
 * shows the latest, then records the task events, which queue behind that first read. Delegations
 * of the orchestrator go straight to the pipeline store, and a subscription to that store tells
 * the caller when the stage changes. The caller must call the returned function to end all this.
 */
import type { EventPayload } from '../../../bridge';
import {
  findStageByAgentId,
  findStageByStepId,
  normalizeAgentId,
  type PipelineStage,
} from '../../../common/pipeline';
import type { ProjectRecord } from '../../../common/project';
import type { WorkflowTaskEvent } from '../../../common/workflow';
import {
  agentSteps,
  isOnScreen,
  isPipelineActive,
  isStageHidden,
  useHiddenStagesStore,
  usePipelineStore,
  useProjectStore,
  useWorkflowRunStore,
} from '../../stores';

type FollowedProject = Pick<ProjectRecord, 'id' | 'pipelineKind'>;

interface FollowOptions {
  onFailure: (error: unknown) => void;
  /** The stage that is worked on now has changed. */
  onStage: (stage: PipelineStage) => void;
}

/** Shows what the agents do for a project in the stores, until the returned function is called. */
export function followPipeline({ id, pipelineKind }: FollowedProject, options: FollowOptions): () => void {
  // A read under way cannot be called off, so this is checked again after each wait, before a
  // store is touched.
  let isFollowing = true;
  /** Runs of other projects, which every window hears of as well. */
  const foreignRuns = new Set<string>();
  // One event after the other, though some wait for the list of runs.
  let order: Promise<void> = readRuns().then(showLatestRun, (error) => {
    // Handling the failure here also keeps the chain resolved, so later task events are still
    // recorded.
    if (isFollowing) options.onFailure(error);
  });

  async function readRuns(): Promise<void> {
    const { runs } = await appBridge.workflow.getRuns(id);
    if (isFollowing) useWorkflowRunStore.getState().setRuns(runs);
  }

  function showLatestRun(): void {
    if (!isFollowing) return;
    const { runs } = useWorkflowRunStore.getState();
    const { hydrateWorkflowRun, pipelineStatus } = usePipelineStore.getState();
    const own = runs.filter(({ plan }) => isOnScreen(plan));
    // A run that goes on or is suspended comes before an ended one. An ended one shows only while
    // the pipeline is at rest, so it cannot cover what a delegation has started.
    const current = own.find(({ status }) => status === 'running' || status === 'suspended');
    const last = own.find(({ status }) => status === 'failed' || status === 'completed');
    if (current) hydrateWorkflowRun(current, pipelineKind);
    else if (last && !isPipelineActive(pipelineStatus)) hydrateWorkflowRun(last, pipelineKind);
  }

  async function record(event: WorkflowTaskEvent): Promise<void> {
    // A function, because the answer may differ after the list was read again.
    const isKnown = () => useWorkflowRunStore.getState().runs.some((run) => run.id === event.runId);
    if (!isFollowing || foreignRuns.has(event.runId)) return;
    if (!isKnown()) {
      const hasRead = await readRuns().then(
        () => true,
        () => false,
      );
      if (!isFollowing) return;
      // Only a list that was read proves a run foreign. If the read fails, the event is recorded
      // all the same.
      if (hasRead && !isKnown()) {
        foreignRuns.add(event.runId);
        return;
      }
    }
    useWorkflowRunStore.getState().addTaskEvent(event);
  }

  const stops = [
    appBridge.workflow.onTaskUpdate((event) => {
      // Without the queue a "completed" could be stored before a "running" that still waits for
      // its read.
      order = order.then(() => record(event));
    }),
    appBridge.chat.onSupervisorStream((event) => {
      if (isOnScreen(event) && event.type === 'delegation') showDelegation(event, pipelineKind);
    }),
    usePipelineStore.subscribe(({ pipelineStatus: { currentStep } }, before) => {
      if (currentStep === before.pipelineStatus.currentStep) return;
      const stage = findStageByStepId(currentStep, pipelineKind);
      const { hiddenIds } = useHiddenStagesStore.getState();
      if (stage && stage.stageId !== 'topic' && !isStageHidden(stage, hiddenIds)) options.onStage(stage);
    }),
  ];
  return () => {
    isFollowing = false;
    for (const stop of stops) stop();
  };
}

/** The orchestrator hands a stage to its agent, or has it back. */
function showDelegation(event: EventPayload<'chat:supervisorStream'>, kind: string | undefined): void {
  const { delegationPayload: delegation } = event;
  if (!delegation) return;
  const stage = findStageByAgentId(normalizeAgentId(delegation.agentId), kind);
  const { pipelineStatus, setWorkflowRunning, updateWorkflowStepStatus } = usePipelineStore.getState();
  if (delegation.status === 'start') {
    // The first delegation lays out the steps of this kind of pipeline; later ones must not reset
    // them.
    if (!isPipelineActive(pipelineStatus)) setWorkflowRunning(agentSteps(kind));
    if (stage) updateWorkflowStepStatus(stage.stepId, 'running');
  } else if (stage && delegation.outcome === 'failed') {
    updateWorkflowStepStatus(stage.stepId, 'error', delegation.result);
  } else if (stage && useProjectStore.getState().activeProject?.autoApprove) {
    // Without automatic approval the user decides whether the step is done.
    updateWorkflowStepStatus(stage.stepId, 'done');
  }
}
