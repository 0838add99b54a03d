/*
 * Checks how message parts are mended when read back, how queue markers and milestones enter and
 * leave them, and how a tool's question becomes text. Small builders make the parts, and a reducer
 * keeps only the statuses of the calls, so a table row names nothing else. The fixtures are shared
 * but not changed here, so the tests need no order.
 */
import { expect, test } from 'vitest';
import {
  applyQueueMarker,
  buildFileMilestone,
  buildRunningMilestone,
  completePendingToolCalls,
  dropKnownMilestones,
  formatSuspendPayloadText,
  type MessagePart,
  normalizeMessageParts,
  toMilestonePart,
} from '.';

/**
 * Carries no call id, so a result can find its call only by position: after calls a and b, it
 * completes b.
 */
const call = (toolName: string, status?: string): MessagePart => ({
  type: 'tool-call',
  content: '{}',
  toolName,
  ...(status && { status }),
});
const result: MessagePart = { type: 'tool-result', content: 'ok', status: 'complete' };
const text = (content: string): MessagePart => ({ type: 'text', content });
const states = (parts: MessagePart[] = []) =>
  parts.flatMap(({ type, status }) => (type === 'tool-call' ? [status] : []));

test.each<[string, MessagePart[], string[]]>([
  ['a result answers the call before it', [call('a'), call('b'), result], ['running', 'complete']],
  ['a result without a call', [result, call('a')], ['running']],
  ['an answered question', [call('confirm_creative_choices'), text('on we go')], ['complete']],
  ['a question before a blank', [call('confirm_creative_choices'), text(' ')], ['running']],
  ['another call before a text', [call('read_file'), text('on we go')], ['running']],
])('tool calls read back: %s', (_, parts, expected) => {
  expect(states(normalizeMessageParts(parts))).toEqual(expected);
  // Only the length of the expected list counts here: every call ends complete, answered or not.
  expect(states(completePendingToolCalls(parts))).toEqual(expected.map(() => 'complete'));
});

test('a giant result is cut once, and what was said stays whole', () => {
  const said = [text('x'.repeat(40_000))];
  expect(normalizeMessageParts(said)).toEqual(said);
  const cut = normalizeMessageParts([{ ...result, content: 'x'.repeat(40_000) }]);
  expect(cut?.[0]?.content).toBe(`${'x'.repeat(32_768)}\n\n… (truncated, 40,000 chars total)`);
  // The cut text plus its note is still longer than 32,768 characters, yet a second pass must not
  // cut it again.
  expect(normalizeMessageParts(cut)).toEqual(cut);
});

test('the queue marker is set once and leaves no empty list', () => {
  const queued = applyQueueMarker(applyQueueMarker([text('a')], true), true)!;
  expect(queued.map(({ type }) => type)).toEqual(['text', 'data-progress']);
  expect(applyQueueMarker(queued, false)).toEqual([text('a')]);
  expect(applyQueueMarker(applyQueueMarker(undefined, true), false)).toBeUndefined();
});

test('milestones tell of a step and its file, and are shown once', () => {
  const script = buildFileMilestone('viral-writer', 'one\ntwö');
  // Bytes, not characters: the text has seven characters, but "ö" takes two bytes in UTF-8, which
  // makes 8.
  expect(script).toMatchObject({
    stepIndex: 2,
    agentId: 'viralWriter',
    fileName: 'script.md',
    byteSize: 8,
    lineCount: 2,
  });
  expect(buildFileMilestone('assetGraphBuilder', '{"nodes":[1,2]}')).toMatchObject({
    nodeCount: 2,
    edgeCount: 0,
  });
  expect(buildRunningMilestone('video-editor')).toMatchObject({ stepIndex: 0, status: 'running' });

  const shown = { id: '1', role: 'assistant' as const, content: '', timestamp: '' };
  const parts = [toMilestonePart(script), text('c')];
  expect(dropKnownMilestones([{ ...shown, parts }], parts)).toEqual([text('c')]);
  // Milestones in a user's message do not count as shown, and toBe demands the very same list
  // back, not a copy.
  expect(dropKnownMilestones([{ ...shown, role: 'user', parts }], parts)).toBe(parts);
});

// In the second row the number 4 and the blank question drop out, and a label equal to its id is
// not repeated. In the third, "A" already stands in the message, so only "B" follows.
test.each([
  [{ reason: ' Why ', question: 'Which?' }, 'Why\n\nWhich?'],
  [
    { versions: ['A', { id: 'b', label: 'b' }, { id: 'c', label: 'Dawn' }, 4], questions: ['Now?', ' '] },
    '- A\n- b\n- c — Dawn\n\n- Now?',
  ],
  [{ reason: '需要确认', message: 'Choose:\n- A', questions: ['A', 'B'] }, 'Choose:\n- A\n\n- B'],
  [{ proposalHash: 'x' }, '{\n  "proposalHash": "x"\n}'],
])('what a tool asks: %j', (payload, text) => {
  expect(formatSuspendPayloadText(payload)).toBe(text);
});
