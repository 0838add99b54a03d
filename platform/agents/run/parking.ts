import { AGENT_LOOP_WORKFLOW, SNAPSHOT_AGENT_KEY, SNAPSHOT_STREAM_KEY } from '../names';
import type { AgentStorage, Snapshot } from '../storage/storage';
import type { AgentConfig } from '../types';
import { type Answer, openQuestions, type Question, type RunState } from './state';

/** A run that waits for the user. */
export interface Parking {
  runId: string;
  agentId: string;
  state: RunState;
  question: Question;
  /** Stops listening to the signals of the turn that asked. */
  release(): void;
}

/**
 * Keeps a run until its question is answered. A run that may outlive the process is stored first, so that nobody sees
 * a question that could get lost.
 */
export function park(config: AgentConfig, parking: Parking): void {
  const { storage } = config.memory;
  if (config.resumeSuspendedTools) {
    const { runId, state } = parking;
    const key = { workflowName: AGENT_LOOP_WORKFLOW, runId, resourceId: state.thread?.resourceId };
    storage.saveSnapshot(key, JSON.stringify(toSnapshot(parking)));
  }
  storage.runs.parked.set(parking.runId, parking);
}

export function unpark(storage: AgentStorage, parking: Parking): void {
  parking.release();
  storage.runs.parked.delete(parking.runId);
  storage.deleteSnapshot(AGENT_LOOP_WORKFLOW, parking.runId);
}

/** Finds the run that an answer is for, in memory or stored by an earlier process. Raises when nothing waits for it. */
export function findParked(
  config: AgentConfig,
  answer: { kind: Answer['kind']; runId: string; toolCallId?: string },
): Parking {
  const { runId, toolCallId, kind } = answer;
  const { storage } = config.memory;
  const parking = storage.runs.parked.get(runId) ?? restore(storage, runId);
  if (!parking || parking.agentId !== config.id) {
    throw new Error(`Run ${runId} is unknown, or its question has been answered already.`);
  }
  const { question } = parking;
  if (toolCallId === undefined ? !config.resumeSuspendedTools : toolCallId !== question.toolCallId) {
    throw new Error(`Run ${runId} does not wait for an answer to call ${toolCallId ?? '(none given)'}.`);
  }
  if (kind !== 'resume' && question.type !== 'tool-call-approval') {
    throw new Error(`Call ${question.toolCallId} waits for the user's answer, not for an approval.`);
  }
  return parking;
}

interface LoopMember {
  agentId: string;
  state: RunState;
  question: Question;
}

function restore(storage: AgentStorage, runId: string): Parking | undefined {
  const snapshot = storage.loadSnapshot(AGENT_LOOP_WORKFLOW, runId)?.snapshot;
  const loop = snapshot?.loop as LoopMember | undefined;
  return loop && { runId, ...loop, release: () => {} };
}

/** One entry for each call that waits, and beside them what the run needs to go on. */
function toSnapshot({ agentId, state, question }: Parking): Snapshot {
  const entries = openQuestions(state).map((waiting) => {
    const { toolCallId, toolName } = waiting;
    const asked =
      waiting.type === 'tool-call-approval'
        ? { requireToolApproval: { toolCallId, toolName, args: waiting.args } }
        : { toolCallSuspended: waiting.suspendPayload };
    const suspendPayload = {
      [SNAPSHOT_AGENT_KEY]: agentId,
      [SNAPSHOT_STREAM_KEY]: { messageList: { memoryInfo: state.thread } },
      toolCallId,
      toolName,
      ...asked,
    };
    return [toolCallId, { status: 'suspended', suspendPayload }] as const;
  });
  const loop: LoopMember = { agentId, state, question };
  return { status: 'suspended', context: Object.fromEntries(entries), loop };
}
