import { type ChatMessage, readStreamChunks } from '../../../common/chat';
import { messageOf } from '../../../common/errors';
import { findStageByAgentId } from '../../../common/pipeline';
import {
  WHOLE_WORKFLOW,
  type WorkflowPlan,
  type WorkflowPlanStep,
  type WorkflowRunStatus,
  type WorkflowTaskEvent,
} from '../../../common/workflow';
import type { StreamEvent } from '../../../platform/agents';
import { type sendToAllWindows, translateMain } from '../../requests';
import type { WorkflowMessages } from '../sessions/WorkflowMessages';
import { mapWorkflowStreamEvent, type WorkflowStreamEvent } from './mapWorkflowStreamEvent';
import type { WorkflowIndex } from './WorkflowIndex';

/** Steps of the framework that hold the planned ones. */
const OUTER_STEPS = ['prepare-steps', 'execute-steps', 'execute-article-steps'];

interface OpenStep {
  streamId: string;
  agentId: string;
}

interface Relay {
  runId: string;
  plan: WorkflowPlan;
  /** In the order they were opened; the last one is at work. */
  open: Map<string, OpenStep>;
}

export interface ActiveWorkflowRelay {
  runId: string;
  sourceStageId: string;
  /** The first step with an open message. */
  activeStepId: string | null;
  /** What its steps are writing now. */
  messages: ChatMessage[];
}

interface RelayServices {
  workflowMessages: WorkflowMessages;
  index: Pick<WorkflowIndex, 'updateStatus'>;
  send: typeof sendToAllWindows;
  /** Hears how a run has ended by itself. */
  onEnd?(projectId: string, outcome: 'completed' | 'failed'): void;
}

/** Shows workflow runs to the user: a message for each step in the chat of its stage, and an event for each change. */
export class WorkflowRelays {
  private readonly active = new Set<Relay>();

  constructor(private readonly services: RelayServices) {}

  /** Tells of a run that was just dispatched, before its stream says anything. */
  announceStart(runId: string, steps: readonly WorkflowPlanStep[]): void {
    steps.forEach(({ stepId, agentId }, at) => {
      this.tell(runId, stepId, agentId, 'start', at === 0 ? 'running' : 'queued');
    });
  }

  announceStartFailure(runId: string, [first]: readonly WorkflowPlanStep[], error: unknown): void {
    if (first) this.tell(runId, first.stepId, first.agentId, 'start', 'failed', messageOf(error));
  }

  /** Follows a run to the end of its stream. Never rejects: what fails is told to the windows. */
  async consume(stream: ReadableStream<StreamEvent>, plan: WorkflowPlan, runId: string): Promise<void> {
    const relay: Relay = { runId, plan, open: new Map() };
    this.active.add(relay);
    try {
      for await (const event of readStreamChunks(stream)) {
        const step = mapWorkflowStreamEvent(event);
        if (step) await this.handle(relay, step);
      }
    } catch (error) {
      await this.endRun(relay, 'failed', messageOf(error));
    } finally {
      this.active.delete(relay);
    }
  }

  /** The run was suspended: its messages end as they are, and the step that it repeats opens a new one. */
  pause(runId: string): void {
    this.services.workflowMessages.cancelRun(runId);
    for (const relay of this.active) if (relay.runId === runId) relay.open.clear();
  }

  /** For the windows: it may have been stopped from elsewhere, such as a phone. */
  announcePause(runId: string): void {
    this.tell(runId, WHOLE_WORKFLOW, WHOLE_WORKFLOW, 'suspended', 'suspended');
  }

  /** The runs that a chat of the project has started and that are still followed, in the order of their start. */
  listActive(projectId: string, sourceStageId: string): ActiveWorkflowRelay[] {
    return [...this.active]
      .filter(({ plan }) => plan.projectId === projectId && plan.sourceStageId === sourceStageId)
      .map(({ runId, open }) => ({
        runId,
        sourceStageId,
        activeStepId: open.keys().next().value ?? null,
        messages: this.services.workflowMessages.listOpen(runId),
      }));
  }

  private async handle(relay: Relay, event: WorkflowStreamEvent): Promise<void> {
    const current = [...relay.open.keys()].at(-1);
    switch (event.type) {
      case 'step-start':
        if (OUTER_STEPS.includes(event.stepId) || event.stepId === current) return;
        if (current) await this.closeStep(relay, current);
        this.openStep(relay, event.stepId, event.agentId);
        return;
      case 'step-output': {
        const step = current && relay.open.get(current);
        if (step) this.services.workflowMessages.hear(step.streamId, event.event);
        return;
      }
      case 'step-result': {
        const stepId = relay.open.has(event.stepId) ? event.stepId : current;
        if (stepId) await this.closeStep(relay, stepId);
        return;
      }
      case 'finish':
        return this.endRun(relay, 'completed');
      case 'canceled':
        return this.endRun(relay, 'canceled', translateMain('chatRuns.workflowCanceled'));
    }
  }

  private openStep(relay: Relay, stepId: string, agentId: string): void {
    const { runId, plan } = relay;
    const stageId = stageOf(plan, stepId);
    const { workflowMessages } = this.services;
    const { projectId, episodeId } = plan;
    const { streamId } = workflowMessages.create(projectId, stageId, runId, stepId, agentId, episodeId);
    relay.open.set(stepId, { streamId, agentId });
    this.tell(runId, stepId, plannedAgent(plan, stepId) ?? agentId, 'running', 'running');
  }

  private async closeStep({ runId, plan, open }: Relay, stepId: string, error?: string): Promise<void> {
    const step = open.get(stepId);
    if (!step) return;
    open.delete(stepId);
    // The run goes on, and its other steps are told of, when a message cannot be stored.
    await this.services.workflowMessages
      .complete(step.streamId, error)
      .catch((reason) => console.error('[workflow] The message of a step was not stored:', reason));
    const agentId = plannedAgent(plan, stepId) ?? step.agentId;
    const status = error === undefined ? 'completed' : 'failed';
    this.tell(runId, stepId, agentId, status, status, error);
  }

  private async endRun(relay: Relay, status: WorkflowRunStatus, error?: string): Promise<void> {
    for (const stepId of [...relay.open.keys()]) await this.closeStep(relay, stepId, error);
    try {
      await this.services.index.updateStatus(relay.runId, status);
    } catch (reason) {
      console.warn(`[workflow] Failed to update workflow status to ${status}:`, reason);
    }
    const end = error === undefined ? 'completed' : 'failed';
    this.tell(relay.runId, WHOLE_WORKFLOW, WHOLE_WORKFLOW, end, end, error);
    if (status === 'completed' || status === 'failed') this.services.onEnd?.(relay.plan.projectId, status);
  }

  private tell(
    runId: string,
    stepId: string,
    taskType: string,
    suffix: string,
    status: WorkflowTaskEvent['status'],
    error?: string,
  ): void {
    this.services.send('workflow:onTaskUpdate', {
      runId,
      stepId,
      taskId: `${runId}:${stepId}:${suffix}`,
      taskType,
      status,
      progress: status === 'completed' ? 100 : 0,
      ...(error !== undefined && { error }),
    });
  }
}

function plannedAgent({ steps }: WorkflowPlan, stepId: string): string | undefined {
  return steps.find((step) => step.stepId === stepId)?.agentId;
}

/** The chat of the step's agent; for what was not planned, the one in which the run was started. */
function stageOf(plan: WorkflowPlan, stepId: string): string {
  const planned = plannedAgent(plan, stepId);
  // It fills the canvas that the other has built, and has no stage of its own.
  const agentId = planned === 'asset-generator' ? 'asset-graph-builder' : planned;
  const stage = agentId === undefined ? undefined : findStageByAgentId(agentId);
  return stage?.stageId ?? plan.sourceStageId ?? 'topic';
}
