/*
 * Checks how the chunks of an agent's answer are folded into message parts, and how raw events,
 * broken streams and a stop signal are dealt with. The small helpers build chunks, and the table
 * of cases runs them through `fold`, so a case holds just its input and the parts it expects.
 * Later tests go one step back, from an agent's events to chunks, and read real streams to their
 * end or to an abort.
 */
import { expect, test } from 'vitest';
import {
  appendStreamChunk,
  buildCompleteMilestone,
  buildRunningMilestone,
  collectStreamText,
  extractStreamErrorMessage,
  type GrowingReply,
  growReply,
  isBenignStreamError,
  type MessagePart,
  mapAgentStreamEvent,
  mergeMessagePart,
  readStreamChunks,
  type StreamChunk,
  toMilestoneChunk,
} from '.';

const fold = (...chunks: StreamChunk[]) => chunks.reduce<MessagePart[]>(appendStreamChunk, []);
const call = (toolCallId: string, content = '{}'): StreamChunk => ({
  type: 'tool-call',
  toolName: 'exec',
  toolCallId,
  content,
});
/**
 * The type has to come after the spread, or the chunk would remain a tool call.
 */
const result = (toolCallId: string, content: string): StreamChunk => ({
  ...call(toolCallId, content),
  type: 'tool-result',
});
const ready = (taskId: string, outputPath: string): StreamChunk => ({
  type: 'zeravuraru-render-ready',
  content: JSON.stringify({ projectId: 'p', taskId, outputPath }),
});

// Expected parts read "type content status". In the second case the repeated call 1 leaves one
// part, "new", still ahead of call 2, and result "y" replaces "x". A milestone takes the place of
// a running one, but after a complete one it begins a new line.
test.each<[string, StreamChunk[], string[]]>([
  [
    'a text goes on until something else comes',
    [
      { type: 'text', content: 'a' },
      { type: 'text', content: 'b' },
      call('1'),
      { type: 'text', content: 'c' },
    ],
    ['text ab', 'tool-call {} running', 'text c'],
  ],
  [
    'a result completes its call, and a second one takes its place',
    [call('1', 'old'), call('1', 'new'), call('2'), result('1', 'x'), result('1', 'y')],
    ['tool-call new complete', 'tool-call {} running', 'tool-result y complete'],
  ],
  [
    'one line for each piece of work and each film',
    [
      toMilestoneChunk(buildRunningMilestone('researcher')),
      ready('t', 'old'),
      toMilestoneChunk(buildCompleteMilestone('researcher')),
      ready('t', 'new'),
      toMilestoneChunk(buildRunningMilestone('researcher')),
    ],
    [
      'phase-milestone {"stepIndex":1,"agentId":"researcher","fileName":"research.md","status":"complete"} complete',
      'zeravuraru-render-ready {"projectId":"p","taskId":"t","outputPath":"new"} complete',
      'phase-milestone {"stepIndex":1,"agentId":"researcher","fileName":"research.md","status":"running"} running',
    ],
  ],
  [
    'what is only of the moment leaves nothing',
    [{ type: 'text', content: '' }, { type: 'stream-notice', content: 'wait' }, { type: 'done' }],
    [],
  ],
  [
    'errors and warnings',
    [{ type: 'error' }, { type: 'warning', content: 'text', code: 'CODE' }],
    ['error Stream error', 'warning CODE'],
  ],
])('a stream becomes parts: %s', (_, chunks, parts) => {
  // Dropping empty fields keeps a text part without a status at "text ab", with no trailing space.
  const shown = fold(...chunks).map(({ type, content, status }) =>
    [type, content, status].filter(Boolean).join(' '),
  );
  expect(shown).toEqual(parts);
});

test('what was only a thought goes, and what was said before it stays', () => {
  // The blank line and the thought arrive in one chunk, but only "Hm. 1" is taken back, so the
  // break remains before "Tea.".
  const chunks: StreamChunk[] = [
    { type: 'text', content: 'First.' },
    { type: 'text', content: '\n\nHm. 1' },
    { type: 'text-taken-back', content: 'Hm. 1' },
    { type: 'text', content: 'Tea.' },
  ];
  const content = 'First.\n\nTea.';
  const reply = chunks.reduce(growReply<GrowingReply>, { content: '', parts: [] });
  expect(reply).toEqual({ content, parts: [{ type: 'text', content }] });
});

test('merging leaves the given list alone', () => {
  const parts = fold(call('1'));
  mergeMessagePart(parts, { type: 'tool-result', content: 'x', toolCallId: '1' });
  // Compared with a freshly folded list: a call marked complete in place would differ from
  // "running" here.
  expect(parts).toEqual(fold(call('1')));
});

test("an agent's events become chunks", async () => {
  const events = [
    { type: 'text-delta', payload: { text: 'Hi' } },
    { type: 'text-delta', payload: { text: '' } },
    { type: 'tool-call', payload: { toolCallId: 'c', toolName: 'exec', args: { a: 1 } } },
    { type: 'tool-result', payload: { toolCallId: ' c ', toolName: 'exec', result: 'x'.repeat(40_000) } },
    { type: 'tool-call-approval', payload: {} },
    { type: 'finish' },
    'noise',
  ];
  const call = { toolName: 'exec', toolCallId: 'c' };
  // The limit counts the result alone, and the note comes on top of it.
  const cut = `${'x'.repeat(32_768)}\n\n… (truncated, 40,000 chars total)`;
  // Empty text, the approval, the finish and the bare string yield no chunk, and the id " c "
  // comes out trimmed.
  expect(events.flatMap((event) => mapAgentStreamEvent(event) ?? [])).toEqual([
    { type: 'text', content: 'Hi' },
    { type: 'tool-call', content: '{"a":1}', ...call },
    { type: 'tool-result', content: cut, ...call },
  ]);
  const stream = new ReadableStream({
    start(source) {
      for (const event of events) source.enqueue(event);
      source.close();
    },
  });
  expect(await collectStreamText(stream)).toBe('Hi');
});

// The nested error's message wins, a blank error gives way to the outer message, and an empty one
// yields nothing.
test.each([
  [{ payload: { error: { message: 'deep' }, message: 'flat' } }, 'deep'],
  [{ payload: { error: ' ' }, message: 'outside' }, 'outside'],
  [{ payload: { error: {} } }, undefined],
])('the reason in %j', (event, message) => {
  expect(extractStreamErrorMessage(event)).toBe(message);
});

test('a stream that breaks off without a reason after good work has not failed', () => {
  const done: MessagePart[] = [{ type: 'tool-result', content: '{"success":true}' }];
  expect(isBenignStreamError('Unknown streaming error', done)).toBe(true);
  expect(isBenignStreamError('Unknown streaming error', [{ type: 'tool-result', content: 'no JSON' }])).toBe(
    false,
  );
  expect(isBenignStreamError('Out of credit', done)).toBe(false);
});

test('reading stops with the signal, even while nothing comes', async () => {
  const controller = new AbortController();
  // Never closed, so after "first" the next read stays pending and only the signal can end the
  // loop.
  const stream = new ReadableStream({ start: (source) => source.enqueue('first') });
  const read: unknown[] = [];
  for await (const chunk of readStreamChunks(stream, controller.signal)) {
    read.push(chunk);
    // The delay lets the loop return to its waiting read before the abort comes.
    setTimeout(() => controller.abort());
  }
  expect(read).toEqual(['first']);
  expect(stream.locked).toBe(false);
});
