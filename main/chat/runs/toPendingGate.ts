/*
 * Rebuilds a question from the first tool call of a suspended run: a tool gate with a preview of
 * its arguments when approval is required, else a supervisor gate with its suspend payload.
 */
import type { PendingGate, SuspendedRun } from '../../../common/chat';
import { buildApprovalArgsPreview } from '../supervisor/toolArgsPreview';

/** The question of a run that waits in storage; nothing when it asks none. */
export function toPendingGate(run: SuspendedRun, streamId: string): PendingGate | undefined {
  const [call] = run.toolCalls;
  if (!call) return undefined;
  const { toolCallId, toolName, args, suspendPayload, askedBy, others, film } = call;
  const base = {
    projectId: run.projectId,
    stageId: run.stageId,
    streamId,
    runId: run.runId,
    toolCallId,
    toolName,
  };
  if (!call.requiresApproval) {
    return { kind: 'supervisor_suspend', payload: { ...base, suspendPayload: suspendPayload ?? {} } };
  }
  // Arguments that are text already stay as they are, since JSON.stringify would quote them again;
  // missing ones become "{}".
  const text = typeof args === 'string' ? args : JSON.stringify(args ?? {});
  const preview = buildApprovalArgsPreview(toolName, text);
  return { kind: 'tool', payload: { ...base, args: preview, askedBy, others, film } };
}
