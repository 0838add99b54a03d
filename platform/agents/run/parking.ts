import type { AgentConfig } from '../AgentConfig';
import type { Memory } from '../memory/memory';
import { shortenArgs } from '../memory/messages';
import { AGENT_LOOP_WORKFLOW, SNAPSHOT_AGENT_KEY, SNAPSHOT_STREAM_KEY } from '../names';
import type { Parking } from '../RunRegistry';
import { type Answer, openQuestions } from '../state';
import type { AgentStorage, Snapshot } from '../storage/storage';
import type { DelegationHooks, WaitingRun } from '../types/runs';
import { closeDelegations } from './delegation';

/**
 * Keeps a run until its question is answered. A run that may outlive the process is stored first; on a full disk the
 * user can answer it as long as the process lives.
 */
export function park(config: AgentConfig, parking: Parking): void {
  const { storage, runs } = config.memory;
  if (config.resumeSuspendedTools) {
    const { runId, agentId, state, question } = parking;
    const key = { workflowName: AGENT_LOOP_WORKFLOW, runId, resourceId: state.thread?.resourceId };
    const stored: StoredLoop = { agentId, state, question };
    try {
      storage.saveSnapshot(key, JSON.stringify(toSnapshot(parking)), JSON.stringify(stored));
    } catch (error) {
      console.error(`[agents] The waiting run ${runId} was not stored:`, error);
    }
  }
  runs.parked.set(parking.runId, parking);
}

export function unpark({ storage, runs }: Memory, { runId, asker }: Parking): void {
  // First, because it can fail: what stays stored would be carried out again by the next process.
  storage.deleteSnapshot(AGENT_LOOP_WORKFLOW, runId);
  asker?.release();
  runs.parked.delete(runId);
}

/** Drops the run with its question, and tells the hooks of the end of its delegations. */
export function dropParked(memory: Memory, parking: Parking, hooks?: DelegationHooks): void {
  unpark(memory, parking);
  closeDelegations(parking.state, parking.runId, parking.asker ? parking.asker.delegation : hooks);
}

/** Answers whether the run was waiting. One that cannot be restored does not, and nobody must be asked for it again. */
export function giveUpParked(config: AgentConfig, runId: string, hooks?: DelegationHooks): boolean {
  const { memory } = config;
  const parking = parkedRun(config, runId);
  if (parking) dropParked(memory, parking, hooks);
  else if (!restore(memory.storage, runId)) memory.storage.deleteSnapshot(AGENT_LOOP_WORKFLOW, runId);
  return parking !== undefined;
}

/** The run that waits under this id for an answer to the agent, in memory or stored by an earlier process. */
export function parkedRun(config: AgentConfig, runId: string): Parking | undefined {
  const { storage, runs } = config.memory;
  const parking = runs.parked.get(runId) ?? restore(storage, runId);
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

/** One entry for each call that waits. Long arguments are shortened: whoever lists many runs reads all of it. */
function toSnapshot({ agentId, state, requestContext }: Parking): Snapshot {
  const entries = openQuestions(state).map((waiting) => {
    const { toolCallId, toolName } = waiting;
    const asked =
      waiting.type === 'tool-call-approval'
        ? { requireToolApproval: { toolCallId, toolName, args: shortenArgs(waiting.args) } }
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
