/*
 * Runs a table of stream endings through resolveFinalRunStatus and compares status and code as one
 * string. Each row combines a stream result, the parts of the reply and an abort reason. The
 * verdict then goes to closingChunks, whose first chunk must carry the same code, or be absent
 * when there is none.
 */
import { expect, test } from 'vitest';
import { buildRunningMilestone, type MessagePart, toMilestonePart } from '../../../common/chat';
import { closingChunks } from './closingChunks';
import { resolveFinalRunStatus } from './finalStatus';
import type { SupervisorStreamResult } from './types';

const running = toMilestonePart(buildRunningMilestone('promptMaster'));
const unanswered: MessagePart = {
  type: 'tool-call',
  content: '{}',
  toolName: 'agent-promptMaster',
  toolCallId: 'c',
};
/**
 * Shares tool name and call id with the call above, and by these two a result is matched to its
 * call.
 */
const answered: MessagePart = { ...unanswered, type: 'tool-result' };

test.each<[string, Partial<SupervisorStreamResult>, MessagePart[], unknown, string]>([
  ['the user stops a delegation', { status: 'aborted' }, [running], 'user', 'aborted'],
  [
    'nothing came for too long',
    { status: 'failed', error: 'Stream idle: no updates for 9 ms' },
    [running],
    undefined,
    'failed STREAM_IDLE_TIMEOUT',
  ],
  [
    'only a line was left open',
    { status: 'completed' },
    [running, unanswered, answered],
    undefined,
    'completed STREAM_INCOMPLETE_WARNING',
  ],
  [
    'an agent never answered',
    { status: 'completed' },
    [unanswered],
    undefined,
    'failed INCOMPLETE_DELEGATION',
  ],
  [
    'a line is open, and the run has failed',
    { status: 'failed' },
    [running],
    undefined,
    'failed INCOMPLETE_DELEGATION',
  ],
  ['all is well', { status: 'completed' }, [unanswered, answered], undefined, 'completed'],
])('%s', (_, result, parts, reason, verdict) => {
  // The count of open delegations is 0 in each row, so the parts alone show whether something was
  // left open.
  const final = resolveFinalRunStatus({ message: '', status: 'completed', ...result }, { parts }, reason, 0);
  // Empty codes are filtered out, so a run without trouble reads just "completed".
  expect([final.status, final.errorCode, final.warningCode].filter(Boolean).join(' ')).toBe(verdict);
  const [closing] = closingChunks(final);
  expect(closing?.code).toBe(final.errorCode ?? final.warningCode);
});
