import { shorten } from '../memory/shorten';
import { estimateTokens } from '../memory/tokens';
import type { Call, CallStatus, RunState } from '../state';
import { jsonWithoutLargeMedia } from '../withoutMedia';
import type { Turn } from './turn';

/** Tokens that one result may take in the next request, and all of a step together: gateways refuse what is too long. */
const LONGEST_RESULT = 32_000;
const LONGEST_STEP = 64_000;
const SHARE_OF_EACH = 4_000;

interface CallEnd {
  /** Replaces what the model gets of the result. */
  output?: string;
  hasFailed?: boolean;
  isUnchanged?: boolean;
}

/** Gives a call its result, and tells it. */
export function finishCall(
  turn: Turn,
  call: Call,
  result: unknown,
  status: CallStatus,
  { output, hasFailed = status !== 'complete' || saysFailure(result), isUnchanged }: CallEnd = {},
): void {
  if (turn.scope.signal.aborted) return;
  const isError = status === 'error' || status === 'declined';
  if (!hasFailed) turn.state.idleSteps = 0;
  const kept = jsonWithoutLargeMedia(result);
  call.phase = {
    at: 'end',
    status,
    output: forModel(turn.state, output ?? kept),
    ...(hasFailed && { hasFailed }),
    ...(isUnchanged && { isUnchanged }),
  };
  const step = turn.state.transcript.at(-1);
  if (step) turn.config.memory.remember(turn.state.thread, step);
  // Hooks look for texts: pictures must not pile up until the sub-agent is done, or get into a snapshot.
  turn.results?.push({ toolName: call.name, toolCallId: call.id, result: JSON.parse(kept), isError });
  turn.emit('tool-result', {
    toolCallId: call.id,
    toolName: call.name,
    result,
    status,
    ...(isError ? { isError } : {}),
  });
}

/** Many tools answer what went wrong, instead of failing. */
function saysFailure(result: unknown): boolean {
  const { success, ok } = (result ?? {}) as { success?: unknown; ok?: unknown };
  return success === false || ok === false;
}

/** Of a result that is too long the model gets the beginning and the end, with a note of what is missing. */
function forModel({ transcript }: RunState, output: string): string {
  let left = LONGEST_STEP;
  for (const { phase } of transcript.at(-1)?.calls ?? []) {
    left -= phase.at === 'end' ? estimateTokens(phase.output) : SHARE_OF_EACH;
  }
  const room = Math.min(LONGEST_RESULT, SHARE_OF_EACH + Math.max(0, left));
  return shorten(output, room, ': the result is too long. Ask for less at a time.');
}
