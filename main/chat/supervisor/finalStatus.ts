import {
  INCOMPLETE_DELEGATION,
  type MessagePart,
  parsePhaseMilestone,
  STREAM_IDLE_TIMEOUT,
  STREAM_INCOMPLETE_WARNING,
} from '../../../common/chat';
import { isSubAgentToolName } from '../../../common/pipeline';
import type { SupervisorStreamResult } from './types';

/** A gateway that timed out is another matter, and tells it itself. */
const IDLE = /^Stream idle/;

/** What the end of a stream means for the run: one that stopped in the middle of a delegation has failed. */
export function resolveFinalRunStatus(
  result: SupervisorStreamResult,
  reply: { parts: readonly MessagePart[] },
  abortReason: unknown,
  openDelegations: number,
): SupervisorStreamResult {
  const { status, error } = result;
  if (abortReason === 'user' || status === 'suspended') return result;
  const isIdle = abortReason === 'idle' || (error && IDLE.test(error));
  if (isIdle && (status === 'failed' || status === 'aborted')) {
    return {
      ...result,
      status: 'failed',
      error: error || 'Stream idle timeout',
      errorCode: STREAM_IDLE_TIMEOUT,
    };
  }
  const unanswered = hasUnansweredDelegation(reply.parts);
  if (!unanswered && openDelegations === 0 && !hasRunningMilestone(reply.parts)) return result;
  // The answer has come to its own end, so only a line was left open.
  if (!unanswered && openDelegations === 0 && status === 'completed') {
    return { ...result, warningCode: STREAM_INCOMPLETE_WARNING };
  }
  return {
    ...result,
    status: 'failed',
    message: 'Orchestrator stream ended with incomplete delegation',
    error: error || 'Incomplete delegation',
    errorCode: INCOMPLETE_DELEGATION,
  };
}

function hasUnansweredDelegation(parts: readonly MessagePart[]): boolean {
  const answered = new Set(
    parts.flatMap(({ type, toolName, toolCallId }) =>
      type === 'tool-result' ? [`${toolName}:${toolCallId ?? ''}`] : [],
    ),
  );
  return parts.some(
    ({ type, toolName = '', toolCallId }) =>
      type === 'tool-call' &&
      isSubAgentToolName(toolName) &&
      !answered.has(`${toolName}:${toolCallId ?? ''}`),
  );
}

function hasRunningMilestone(parts: readonly MessagePart[]): boolean {
  return parts.some(
    ({ type, content }) => type === 'phase-milestone' && parsePhaseMilestone(content)?.status === 'running',
  );
}
