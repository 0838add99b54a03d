/*
 * Fills one database file with chats as the module loads, then reads them back through the same
 * entry point that callers use. The first test runs every read both in the main process and in the
 * reader thread and expects equal answers. The second puts plan files on the disk and follows a
 * milestone from the read into the stored row. It changes messages 'b' and 'e', which the first
 * test expects as they were made, so the order of the tests matters.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
import {
  applyQueueMarker,
  type ChatMessage,
  type MessagePart,
  parsePhaseMilestone,
} from '../../../common/chat';
import { makeProject, putFile } from '../../../tests/projects';
import { setProjectsDir } from '../../folders';
import { openMemoryDatabase } from '../../memory';
import { type ChatReadOps, ChatSessionWriter, chatSessionReadWorkerClient, readChatSessions } from '..';

const folder = mkdtempSync(join(tmpdir(), 'history-'));
// Elsewhere than the user folder, which the reader thread cannot know by itself.
setProjectsDir(join(folder, 'films'));
/**
 * A real file, because the reader thread opens the database by its path and could not see one held
 * in memory here.
 */
const file = join(folder, 'memory.db');
const database = openMemoryDatabase(file);
const writer = new ChatSessionWriter(database);
chatSessionReadWorkerClient.configure(file);
afterAll(() => chatSessionReadWorkerClient.shutdown());

/**
 * Saying the same id again changes that message in place, which the second test relies on.
 */
const say = (stageId: string, id: string, more: Partial<ChatMessage> = {}) =>
  writer.upsertMessage('p', stageId, { id, role: 'assistant', content: id, timestamp: '2024', ...more });
const read = <Op extends keyof ChatReadOps>(op: Op, ask: ChatReadOps[Op]) =>
  readChatSessions({ database, writer }, op, ask);
const idsOf = (histories: Record<string, ChatMessage[]>) =>
  Object.fromEntries(
    Object.entries(histories).map(([stage, messages]) => [stage, messages.map(({ id }) => id)]),
  );

const delegated: MessagePart[] = [
  { type: 'tool-call', toolName: 'agent-researcher', content: '{}', status: 'complete' },
];
say('topic', 'a', { role: 'user' });
// 'b' and 'c' hold the same call, but only 'b' is a reply of the orchestrator; 'c' belongs to
// another agent and must gain nothing.
say('topic', 'b', { parts: delegated, workflowAgentId: 'orchestrator' });
say('topic', 'c', { parts: delegated, workflowAgentId: 'viral-writer' });
say('topic', 'd', { parts: applyQueueMarker(undefined, true) });
say('topic', 'e', {
  parts: [{ type: 'text', content: 'plain' }],
  toolCalls: [{ id: '1', name: 't', input: '{}', status: 'complete' }],
});
say('script', 'f');
// A session without messages yields one joined row with a null message id, which the reader has to
// skip.
writer.ensureSession('p', 'empty');
/**
 * More than two pages of 500: the thread sends 500 and 500 ahead and answers with the last 200.
 */
const long = Array.from({ length: 1200 }, (_, index) => `long-${index}`);
database.transaction(() => long.forEach((id) => void say('long', id)));
/**
 * Three ways to be damaged: text that does not parse, JSON that is no list, and a list whose item
 * is no object.
 */
const damages = { cut: '[{', other: '{"a":1}', hollow: '[null]' };
for (const [id, json] of Object.entries(damages)) {
  say('damaged', id);
  database.execute({ sql: 'UPDATE chat_messages SET parts_json = ? WHERE id = ?', args: [json, id] });
}
// An intact message in the same chat shows that damaged neighbours do not spoil the rest.
say('damaged', 'h');

test.each(['in the main process', 'in the reader thread'])('histories are read %s', async (where) => {
  const choice = vi.spyOn(chatSessionReadWorkerClient, 'isConfigured');
  choice.mockReturnValue(where.includes('thread'));
  onTestFinished(() => choice.mockRestore());
  const project = { projectId: 'p', stageIds: ['topic', 'script', 'empty', 'none'] };
  expect(idsOf(await read('loadProjectHistories', project))).toEqual({ script: ['f'], topic: [...'abcde'] });
  // The last place in 'topic' is 4, so places above 4 - 2 = 2 are read: 3 and 4. 'script' has only
  // place 0 and gives all it has.
  expect(idsOf(await read('loadProjectHistories', { ...project, newest: 2 }))).toEqual({
    script: ['f'],
    topic: ['d', 'e'],
  });
  // Below 3 the highest place is 2, so places above 0 are read: 1 and 2. The bound itself is left
  // out, so pages do not overlap.
  expect(idsOf(await read('loadProjectHistories', { ...project, newest: 2, before: 3 }))).toEqual({
    script: ['f'],
    topic: ['b', 'c'],
  });
  expect(await read('loadProjectHistories', { projectId: 'p' })).toEqual({});
  // A single session starts out as an empty list under its stage, so a chat that does not exist
  // still has a key, unlike in the project read above.
  expect(await read('loadSession', { projectId: 'p', stageId: 'none' })).toEqual({ none: [] });
  expect(idsOf(await read('loadSessionSince', { projectId: 'p', afterSortOrder: 2 }))).toEqual({
    topic: ['d', 'e'],
  });
  await expect(read('drop' as 'loadSession', { projectId: 'p' })).rejects.toThrow(
    'Unknown chat session read op: drop',
  );

  const { damaged } = await read('loadSession', { projectId: 'p', stageId: 'damaged' });
  const error = { type: 'error', content: expect.stringContaining('parts_json') };
  expect(damaged).toMatchObject([
    ...Object.keys(damages).map((id) => ({ id, isDamaged: true, parts: [error] })),
    { id: 'h', content: 'h' },
  ]);
  // Compares all 1200 ids in order, so a lost, doubled or swapped page would show.
  expect(idsOf(await read('loadSession', { projectId: 'p', stageId: 'long' }))).toEqual({ long });

  const { topic } = await read('loadSession', { projectId: 'p' });
  expect(topic![3]).toMatchObject({ orchestratorQueueStatus: 'queued', sortOrder: 3 });
  expect(topic![4]).toMatchObject({ toolCalls: [{ id: '1' }], isInterrupted: false });
});

test('a reply gains what its agents wrote meanwhile, and keeps it', async () => {
  await makeProject({ id: 'p' });
  putFile('p', 'research.md', `## 核心结论\n${'有据可查的结论。'.repeat(40)}`);
  putFile('p', 'script.md', 'too short');

  // One list of agents for each message, empty where it shows no milestone.
  const milestones = async () => {
    const { topic } = await read('loadSession', { projectId: 'p' });
    return topic!.map(({ parts = [] }) =>
      parts.flatMap(({ content }) => parsePhaseMilestone(content)?.agentId ?? []),
    );
  };
  const stored = () => database.execute("SELECT parts_json FROM chat_messages WHERE id = 'b'").rows;

  // The reply goes on while the answer of the reader thread is on its way.
  const longer: MessagePart[] = [...delegated, { type: 'text', content: 'said meanwhile' }];
  // Bound before the spy takes its place, or the mock would call itself.
  const run = chatSessionReadWorkerClient.run.bind(chatSessionReadWorkerClient);
  const reading = vi.spyOn(chatSessionReadWorkerClient, 'run').mockImplementation(async (...request) => {
    const answer = await run(...request);
    // The answer was made from the old parts of 'b'; this write comes before the caller receives
    // it.
    say('topic', 'b', { parts: longer, workflowAgentId: 'orchestrator' });
    return answer;
  });
  expect(await milestones()).toEqual([[], ['researcher'], [], [], []]);
  // The reader's answer shows the milestone, but the row keeps the longer reply: parts read
  // earlier must not overwrite newer ones.
  expect(stored()).toEqual([{ parts_json: JSON.stringify(longer) }]);
  reading.mockRestore();

  expect(await milestones()).toEqual([[], ['researcher'], [], [], []]);
  const before = stored();
  expect(JSON.stringify(before)).toContain('phase-milestone');
  // The step has now ended in the stored reply, so reading it again adds nothing and leaves the
  // row as it is.
  expect(await milestones()).toEqual([[], ['researcher'], [], [], []]);
  expect(stored()).toEqual(before);
  // A later reply, whose agent was stopped, has not written the file again.
  say('topic', 'e', { parts: delegated, workflowAgentId: 'orchestrator', isInterrupted: true });
  // The call in 'e' opens the researcher's step, but 'b' already shows that file's fingerprint in
  // the same chat, so the last list stays empty.
  expect(await milestones()).toEqual([[], ['researcher'], [], [], []]);
});
