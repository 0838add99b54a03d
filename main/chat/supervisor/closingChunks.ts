/*
 * Turns the verdict of a run into the last chunks of its stream: an error or a warning comes first
 * where there is one, and `done` closes in each case, also alone for a run that was stopped.
 */
import {
  INCOMPLETE_DELEGATION,
  STREAM_IDLE_TIMEOUT,
  STREAM_INCOMPLETE_WARNING,
  type StreamChunk,
} from '../../../common/chat';
import type { SupervisorStreamResult } from './types';

/** What ends the stream of a run for the windows, with its verdict. */
export function closingChunks(result: SupervisorStreamResult): StreamChunk[] {
  const { status, error, message, errorCode, warningCode } = result;
  const done: StreamChunk = { type: 'done' };
  if (status === 'failed') {
    // Another code is left out, and the error is told by its text alone.
    const code = isStreamFailureCode(errorCode) ? { code: errorCode } : {};
    return [{ type: 'error', content: error || message, ...code }, done];
  }
  if (status === 'completed' && warningCode === STREAM_INCOMPLETE_WARNING) {
    return [{ type: 'warning', content: warningCode, code: warningCode }, done];
  }
  return [done];
}

function isStreamFailureCode(code: string | undefined): code is string {
  return code === STREAM_IDLE_TIMEOUT || code === INCOMPLETE_DELEGATION;
}
