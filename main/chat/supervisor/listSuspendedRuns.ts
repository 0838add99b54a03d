/*
 * Turns the stored snapshots of suspended agent-loop runs into the records that a project's chats
 * show. Each row is first judged and reshaped from its snapshot alone; a row that does not belong
 * is dropped. The survivors are then completed with what the agent's waitingRun can tell: the
 * episode, and a description of the call that waits for approval.
 */
import type { SuspendedRun, SuspendedToolCall } from '../../../common/chat';
import { isPlainObject, textOf } from '../../../common/json';
import {
  AGENT_LOOP_WORKFLOW,
  type Agent,
  SNAPSHOT_AGENT_KEY,
  SNAPSHOT_STREAM_KEY,
} from '../../../platform/agents';
import { describeCall } from './describeCall';
import { stageOfMemoryThread } from './resolveMemoryThread';

type Stored = { runId: string; resourceId: string; createdAt: string; updatedAt: string; snapshot: unknown };

/** The runs of an agent that wait in storage for an answer, those of earlier processes included. */
export async function listSuspendedRuns(agent: Agent, projectId: string): Promise<SuspendedRun[]> {
  const workflows = agent.getMemory()?.storage.workflows;
  const rows = await workflows?.list({ workflowName: AGENT_LOOP_WORKFLOW, resourceId: projectId });
  // The `?? []` makes flatMap skip rows that yield undefined. An agent without memory or workflow
  // storage ends in an empty list, not an error.
  const runs = (rows ?? []).flatMap((row) => toSuspendedRun(row, agent.id, projectId) ?? []);
  return Promise.all(runs.map((run) => withContext(agent, run)));
}

async function withContext(agent: Agent, run: SuspendedRun): Promise<SuspendedRun> {
  // If the agent knows nothing of this run, both values are undefined and the tool calls stay as
  // the snapshot gave them.
  const { requestContext, question } = agent.waitingRun(run.runId) ?? {};
  const place = { projectId: run.projectId, episodeId: requestContext?.episodeId };
  const [asked, ...others] = run.toolCalls;
  // Only the first call is described, and only if it waits for approval; the others pass through
  // unchanged.
  if (!asked?.requiresApproval || !question) return { ...run, ...place };
  const told = await describeCall(place, question.payload);
  return { ...run, ...place, toolCalls: [{ ...asked, ...told }, ...others] };
}

/** Nothing for a run of another agent, or one that belongs to no chat of the project. */
function toSuspendedRun(row: Stored, agentId: string, projectId: string): SuspendedRun | undefined {
  const { runId, snapshot, createdAt, updatedAt } = row;
  if (!isPlainObject(snapshot) || snapshot.status !== 'suspended' || !isPlainObject(snapshot.context))
    return undefined;
  const waiting = Object.values(snapshot.context).flatMap((entry) =>
    isPlainObject(entry) && entry.status === 'suspended' && isPlainObject(entry.suspendPayload)
      ? [entry.suspendPayload]
      : [],
  );
  // This also ends the case where nothing waits: waiting[0] is then undefined and matches no
  // agent, so threadOf below surely gets a payload.
  if (waiting[0]?.[SNAPSHOT_AGENT_KEY] !== agentId) return undefined;
  const threadId = threadOf(waiting[0]);
  const stageId = stageOfMemoryThread(projectId, threadId);
  if (!stageId) return undefined;
  return {
    runId,
    projectId,
    stageId,
    threadId,
    toolCalls: waiting.flatMap((payload) => toToolCall(payload) ?? []),
    suspendedAt: updatedAt,
    createdAt: Date.parse(createdAt) || Date.now(),
  };
}

function threadOf({ [SNAPSHOT_STREAM_KEY]: stream }: Record<string, unknown>): string {
  const { messageList } = stream as { messageList?: { memoryInfo?: { threadId?: string } } };
  return messageList?.memoryInfo?.threadId ?? '';
}

function toToolCall(payload: Record<string, unknown>): SuspendedToolCall | undefined {
  const { requireToolApproval: approval, toolCallSuspended: suspended } = payload;
  const toolCallId = textOf(payload.toolCallId);
  // A call without an id is left out, but its run is still listed.
  if (!toolCallId) return undefined;
  const call = { toolCallId, toolName: textOf(payload.toolName) ?? '' };
  if (isPlainObject(approval)) return { ...call, args: approval.args, requiresApproval: true };
  return {
    ...call,
    requiresApproval: false,
    suspendPayload: isPlainObject(suspended) ? suspended : undefined,
  };
}
