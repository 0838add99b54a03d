/*
 * Runs the writer against an in-memory database and checks the stored rows with plain SQL, so that
 * no reading code stands between a write and what is expected of it. Database and writer are made
 * anew for each test, since the writer remembers positions as well as the tables do. The last test
 * needs neither: it drives the scheduler by a fake clock and notes when it writes.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ChatMessage } from '../../../common/chat';
import type { Database } from '../../../platform/database';
import { openMemoryDatabase } from '../../memory';
import { ChatSessionWriter } from './ChatSessionWriter';
import { PersistScheduler } from './PersistScheduler';

let database: Database;
let writer: ChatSessionWriter;
beforeEach(() => {
  database = openMemoryDatabase(':memory:');
  writer = new ChatSessionWriter(database);
});

const message = (id: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'user',
  content: id,
  timestamp: '2024-01-01T00:00:00.000Z',
  ...more,
});
/**
 * Each row becomes a pair of id and position, in the order of the selected columns.
 */
const orders = () =>
  database.execute('SELECT id, sort_order FROM chat_messages ORDER BY sort_order').rows.map(Object.values);

test('a changed message keeps its place, and a place is never given twice', () => {
  for (const id of ['a', 'b', 'c']) writer.upsertMessage('p', 'topic', message(id));
  // The update finds a row, so no new position is taken and 'a' stays at 0, while the session
  // takes over the message's time.
  writer.upsertMessage('p', 'topic', message('a', { content: 'new', timestamp: '2030-01-01T00:00:00.000Z' }));
  expect(database.execute('SELECT updated_at FROM chat_sessions').rows).toEqual([
    { updated_at: '2030-01-01T00:00:00.000Z' },
  ]);

  // Now the table alone would give 0 + 1 = 1 next. The writer still remembers 3, and the higher
  // one wins, so 'd' gets 3.
  database.execute("DELETE FROM chat_messages WHERE id IN ('b', 'c')");
  writer.upsertMessage('p', 'topic', message('d'));
  // Another writer, as after a restart or in a second chat service.
  new ChatSessionWriter(database).upsertMessage('p', 'topic', message('e'));
  // The first writer remembers 4, which the other one has since given to 'e'; the table says 5, so
  // here the table wins.
  writer.upsertMessage('p', 'topic', message('f'));
  expect(orders()).toEqual([
    ['a', 0],
    ['d', 3],
    ['e', 4],
    ['f', 5],
  ]);
});

test('an empty part list is kept for a chat message and dropped for a workflow message', () => {
  writer.upsertMessage('p', 'topic', message('a', { parts: [] }));
  const entry = { projectId: 'p', stageId: 'topic', messageId: 'w', runId: 'r', stepId: 's', agentId: 'x' };
  writer.upsertWorkflowMessage({ ...entry, content: '', parts: [] });
  // The same messageId again: the row is updated and keeps position 1.
  writer.upsertWorkflowMessage({ ...entry, content: 'more', parts: [] });
  expect(database.execute('SELECT content, parts_json, sort_order FROM chat_messages').rows).toEqual([
    { content: 'a', parts_json: '[]', sort_order: 0 },
    { content: 'more', parts_json: null, sort_order: 1 },
  ]);
});

test('a deleted chat starts anew', () => {
  writer.upsertMessage('p', 'topic', message('a'));
  const before = writer.ensureSession('p', 'topic');
  writer.deleteSession('p', 'topic');
  expect(orders()).toEqual([]);
  writer.upsertMessage('p', 'topic', message('b'));
  expect(writer.ensureSession('p', 'topic')).not.toBe(before);
  // Positions are remembered by session id, and the new session has a new one, so counting begins
  // at 0.
  expect(orders()).toEqual([['b', 0]]);
});

test('pictures in tool results are not stored', () => {
  const content = JSON.stringify({ ok: true, imageB64: 'x'.repeat(50_000) });
  const parts = [{ type: 'tool-result' as const, content }];
  const toolCalls = [{ id: '1', name: 't', input: '{}', status: 'complete' as const, output: content }];
  // Parts and tool calls are shortened on separate paths, so the same content goes through both.
  writer.upsertMessage('p', 'topic', message('a', { parts, toolCalls }));
  const [row] = database.execute('SELECT parts_json, tool_calls_json FROM chat_messages').rows;
  expect(JSON.stringify(row)).not.toContain('imageB64');
  expect(row!.parts_json).toContain('ok');
});

test('streaming text is written once it has been quiet, past a failed write', async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  const writes: [string, number][] = [];
  const start = Date.now();
  // The first write throws; the timer's flush catches and logs that, and the scheduler stays
  // usable.
  const scheduler = new PersistScheduler((key) => {
    writes.push([key, Date.now() - start]);
    if (writes.length === 1) throw new Error('disk full');
  });

  // Calls at 0, 100, up to 900 ms each restart the 400 ms wait, so the only write falls at 900 +
  // 400 = 1300.
  for (let call = 0; call < 10; call++) {
    scheduler.schedule('stream');
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(1000);
  expect(writes).toEqual([['stream', 1300]]);

  scheduler.schedule('stream');
  await scheduler.flush('stream');
  // The flush has cancelled the timer set just before; had it not, a third write would show up
  // here.
  await vi.advanceTimersByTimeAsync(1000);
  expect(writes).toHaveLength(2);
  vi.useRealTimers();
});
