/*
 * Runs the saving of a reply under fake timers, with a store that throws on its first call.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SupervisorReply } from './SupervisorReply';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('saves that come quickly are joined, and one that fails costs nothing', () => {
  const saved: string[] = [];
  const reply = new SupervisorReply(({ text }) => {
    if (saved.push(text) === 1) throw new Error('The disk is full');
  });
  const say = (content: string) => {
    reply.add({ type: 'text', content });
    reply.saveSoon();
  };
  for (const word of ['a', 'b', 'c']) say(word);
  vi.runAllTimers();
  // 'a' is stored at once and fails; 'b' and 'c' fall within the pause and go out together when
  // its timer fires.
  expect(saved).toEqual(['a', 'abc']);
  reply.close();
  say('too late');
  vi.runAllTimers();
  expect(saved).toEqual(['a', 'abc']);
});
