import { AGENT_LOOP_WORKFLOW, SNAPSHOT_AGENT_KEY, SNAPSHOT_STREAM_KEY } from '../names';
import type { AgentStorage, Snapshot } from '../storage/storage';
import type { AgentConfig, DelegationHooks, WaitingRun } from '../types';
import { closeDelegations } from './delegation';
import { liveRuns } from './registry';
import { type Answer, openQuestions, type Question, type RunState } from './state';

/** A run that waits for the user. */
export interface Parking {
  runId: string;
  agentId: string;
  state: RunState;
  question: Question;
  /** The text entries of its request context. */
  requestContext: Record<string, string>;
  /** The live side of the stream that asked; a run that an earlier process stored has none. */
  asker?: {
    delegation: DelegationHooks | undefined;
    /** Stops listening to the stream's signals. */
    release(): void;
  };
}

/**
 * Keeps a run until its question is answered. A run that may outlive the process is stored first, so that nobody sees
 * a question that could get lost.
 */
export function park(config: AgentConfig, parking: Parking): void {
  const { storage } = config.memory;
  if (config.resumeSuspendedTools) {
    const { runId, agentId, state, question } = parking;
    const key = { workflowName: AGENT_LOOP_WORKFLOW, runId, resourceId: state.thread?.resourceId };
    const stored: StoredLoop = { agentId, state, question };
    storage.saveSnapshot(key, JSON.stringify(toSnapshot(parking)), JSON.stringify(stored));
  }
  liveRuns(storage).parked.set(parking.runId, parking);
}

export function unpark(storage: AgentStorage, { runId, asker }: Parking): void {
  asker?.release();
  liveRuns(storage).parked.delete(runId);
  storage.deleteSnapshot(AGENT_LOOP_WORKFLOW, runId);
}

/** Drops the run with its question, and tells the hooks of the end of its delegations. */
export function dropParked(storage: AgentStorage, parking: Parking, hooks?: DelegationHooks): void {
  unpark(storage, parking);
  closeDelegations(parking.state, parking.runId, parking.asker ? parking.asker.delegation : hooks);
}

/** The run that waits under this id for an answer to the agent, in memory or stored by an earlier process. */
export function parkedRun(config: AgentConfig, runId: string): Parking | undefined {
  const { storage } = config.memory;
  const parking = liveRuns(storage).parked.get(runId) ?? restore(storage, runId);
  return parking?.agentId === config.id ? parking : undefined;
}

export function describeParked({ runId, requestContext, question }: Parking): WaitingRun {
  const { type, ...payload } = question;
  return { runId, requestContext: { ...requestContext }, question: { type, runId, payload } };
}

/** Finds the run that an answer is for. Raises when nothing waits for it. */
export function findParked(
  config: AgentConfig,
  answer: { kind: Answer['kind']; runId: string; toolCallId?: string },
): Parking {
  const { runId, toolCallId, kind } = answer;
  const parking = parkedRun(config, runId);
  if (!parking) throw new Error(`Run ${runId} is unknown, or its question has been answered already.`);
  const { question } = parking;
  if (toolCallId === undefined ? !config.resumeSuspendedTools : toolCallId !== question.toolCallId) {
    throw new Error(`Run ${runId} does not wait for an answer to call ${toolCallId ?? '(none given)'}.`);
  }
  if (kind !== 'resume' && question.type !== 'tool-call-approval') {
    throw new Error(`Call ${question.toolCallId} waits for the user's answer, not for an approval.`);
  }
  return parking;
}

type StoredLoop = Pick<Parking, 'agentId' | 'state' | 'question'>;

function restore(storage: AgentStorage, runId: string): Parking | undefined {
  const row = storage.loadSnapshot(AGENT_LOOP_WORKFLOW, runId);
  const loop = row && (storage.loadState(AGENT_LOOP_WORKFLOW, runId) as StoredLoop | undefined);
  return loop && { runId, ...loop, requestContext: row.snapshot.requestContext ?? {} };
}

/** One entry for each call that waits. */
function toSnapshot({ agentId, state, requestContext }: Parking): Snapshot {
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
  return { status: 'suspended', context: Object.fromEntries(entries), requestContext };
}
