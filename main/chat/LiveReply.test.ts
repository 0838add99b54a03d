/*
 * Drives a reply by hand, with chunks and stream events, and checks what it saves, what it tells
 * its followers and what text it gathers. The clock is faked, so a delayed save runs when a test
 * moves time on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StreamChunk } from '../../common/chat';
import type { StreamEvent } from '../../platform/agents';
import { LiveReply } from './LiveReply';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('saves that come quickly are joined, and one that fails costs nothing', async () => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const saved: number[] = [];
  const store = ({ parts }: LiveReply) => {
    // push answers the new length, so the first save alone throws, after its number has been
    // noted.
    if (saved.push(parts.length) === 1) throw new Error('The disk is full');
  };
  const reply = new LiveReply({ tell: () => {}, store });
  const add = (toolCallId: string) => reply.add({ type: 'tool-call', toolCallId, content: '{}' });
  add('a');
  await vi.advanceTimersByTimeAsync(0);
  // The clock stands still between these three, so they share one save. It sees four parts,
  // because the failed save took nothing from the reply.
  for (const id of ['b', 'c', 'd']) add(id);
  await vi.runAllTimersAsync();
  expect(saved).toEqual([1, 4]);
  expect(log).toHaveBeenCalledOnce();
  reply.close();
  add('too late');
  await reply.save();
  expect(saved).toEqual([1, 4]);
  log.mockRestore();
});

test('an agent that speaks anew begins a paragraph, and a step that is repeated thinks anew', () => {
  const told: (string | undefined)[] = [];
  const reply = new LiveReply({ tell: ({ content }: StreamChunk) => void told.push(content) });
  const hear = (type: string, payload: Record<string, unknown> = {}) =>
    reply.hear({ type, runId: 'r', payload } satisfies StreamEvent);
  for (const word of ['One', 'Two']) {
    hear('step-start');
    hear('reasoning-delta', { text: 'Half' });
    hear('gateway-wait', { message: 'Busy' });
    hear('gateway-back');
    hear('reasoning-delta', { text: 'Whole.' });
    hear('text-delta', { text: word });
    hear('text-delta', { text: '.' });
  }
  // The second round cuts back to its own start: "Whole.Half" is sliced at 6 to "Whole." before
  // the thought comes again.
  expect(told).toEqual(['Busy', '', 'One', '.', 'Busy', '', '\n\nTwo', '.']);
  expect(reply).toMatchObject({ text: 'One.\n\nTwo.', reasoning: 'Whole.Whole.', gatewayTrouble: undefined });
});

test('a line before the reply comes with its first words, and never alone', () => {
  const reply = new LiveReply({ tell: () => {} });
  reply.preface = '> Note\n\n';
  const say = (text: string) => reply.hear({ type: 'text-delta', runId: 'r', payload: { text } });
  // A blank chunk leaves the preface where it is; "One" then takes it along.
  say(' ');
  expect(reply.text).toBe(' ');
  for (const text of ['One', ' two']) say(text);
  expect(reply.text).toBe(' > Note\n\nOne two');
});
