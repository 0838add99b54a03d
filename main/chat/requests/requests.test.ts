/*
 * Exercises the chat handlers, the history upload, the context estimate and the media counts on a
 * real database file in a temporary folder, with doubles in place of the hosted services. The
 * database, the memory and the chat services are set up once and shared, so the tests lean on
 * their order. The first test has to delete the chat it damages, because the upload test counts
 * the chats that are left. The estimate test reads the agents' memory of the same project p, and
 * the last two tests deal with media tasks alone.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { EventPayload } from '../../../bridge';
import type { BackgroundTask } from '../../../common/tasks';
import { createAgent, createAgentStorage, createMemory, type Memory } from '../../../platform/agents';
import type { Database } from '../../../platform/database';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { type Doubles, startDoubles } from '../../../tests/doubles';
import { makeProject, useFreshHome } from '../../../tests/projects';
import { supabaseAuthService } from '../../account';
import { buildMemoryOptions, openMemoryDatabase } from '../../memory';
import type { TaskQueueUpdate } from '../../tasks';
import { ContextUsageEstimator } from '../contextUsage/ContextUsageEstimator';
import { createChatServices } from '../createChatServices';
import { ProjectMediaActivityService } from '../runs/ProjectMediaActivityService';
import { registerChatHandlers } from './registerChatHandlers';
import { uploadChatHistory } from './uploadChatHistory';

let doubles: Doubles;
let database: Database;
let memory: Memory;
let services: ReturnType<typeof createChatServices>;
const folder = mkdtempSync(join(tmpdir(), 'requests-'));
/**
 * Reads memory when it is called, not when it is defined, since beforeAll assigns it later. The
 * instructions are 16 characters repeated 100 times, so 1600 characters, or 400 tokens at four
 * characters a token.
 */
const orchestrator = () =>
  createAgent({
    id: 'orchestrator',
    name: '',
    instructions: 'You plan films. '.repeat(100),
    model: { id: 'custom/m', url: '', apiKey: '' },
    memory,
  });

beforeAll(async () => {
  useFreshHome();
  doubles = await startDoubles();
  doubles.useHere();
  database = openMemoryDatabase(join(folder, 'memory.db'));
  memory = createMemory({
    storage: createAgentStorage({ db: database, id: 'requests' }),
    options: buildMemoryOptions(),
  });
  const agents = { getAgent: orchestrator, getOrchestrator: orchestrator, database, memory };
  services = createChatServices(agents);
  registerChatHandlers(services);
  await makeProject({ id: 'p' });
  // Makes two chats: topic with a and b, script with c. The upload test expects just these two.
  for (const [stage, id] of [
    ['topic', 'a'],
    ['topic', 'b'],
    ['script', 'c'],
  ] as const) {
    const message = { id, role: 'user' as const, content: id, timestamp: '2026-01-01T00:00:00.000Z' };
    services.chat.sessions.upsertMessageInSession('p', stage, message);
  }
});
// Logging out comes while the doubles still run, and the database is closed before its folder
// goes, because some systems refuse to delete an open file.
afterAll(async () => {
  await supabaseAuthService.logout();
  await doubles.stop();
  database.close();
  rmSync(folder, { recursive: true, force: true });
});

test('a damaged message does not lock its chat', async () => {
  const say = (id: string) =>
    services.chat.sessions.upsertMessageInSession('p', 'damaged', {
      id,
      role: 'user',
      content: id,
      timestamp: '2026',
    });
  for (const id of ['x', 'y', 'z']) say(id);
  // The text '[{' is no valid JSON, so x and y cannot be parsed while z stays whole. Each of the
  // two damaged ones is then the target of one handler.
  database.execute("UPDATE chat_messages SET parts_json = '[{' WHERE id IN ('x', 'y')");
  const place = { projectId: 'p', stageId: 'damaged' };
  const ids = async () => (await dataOf(ask('chat:getHistory', place))).map(({ id }) => id);
  expect(await ids()).toEqual(['x', 'y', 'z']);
  // Reverting to y takes y and the later z, and leaves x.
  await dataOf(ask('chat:revert', { ...place, messageId: 'y' }));
  expect(await ids()).toEqual(['x']);
  await dataOf(ask('chat:deleteMessage', { ...place, messageId: 'x' }));
  expect(await ids()).toEqual([]);
  // The chat is empty by now, but its thread in the agents' memory is filled again, so deleting
  // has to clear the memory even when no message is left to lead there.
  memory.storage.addMessage({ threadId: 'p/damaged', resourceId: 'p', role: 'user', content: 'x' });
  await dataOf(ask('chat:delete', place));
  expect(memory.recall('p/damaged')).toEqual([]);
});

test('chats are uploaded once, and again when they have grown', async () => {
  // Nobody is signed in yet. The raw answer carries the refusal as a field, so nothing is thrown
  // here.
  expect(await ask('chat:uploadHistory')).toMatchObject({ error: expect.stringMatching(/请先登录/) });
  await supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
  const uploads = doubles.hosted.table('chat_uploads');
  const keys: string[] = [];
  const storage = { putObject: async (_: string, key: string) => String(keys.push(key)) };
  const upload = async () => {
    const { uploaded, skipped, errored } = await uploadChatHistory(database, storage);
    return [uploaded, skipped, errored];
  };
  expect(await upload()).toEqual([2, 0, 0]);
  expect(uploads.rows).toMatchObject([{ project_id: 'p' }, { project_id: 'p' }]);
  expect(keys[0]).toBe(
    `tessaloom/chat-history/${doubles.hosted.user.id}/${uploads.rows[0]!.content_hash}.json`,
  );
  expect(await upload()).toEqual([0, 2, 0]);

  const more = { id: 'd', role: 'user' as const, content: 'd', timestamp: '2026-01-02T00:00:00.000Z' };
  // The added message changes the exported bytes of topic and with them its hash, while script is
  // still known. So one chat is skipped and one is tried, and that one fails because the storage
  // now rejects.
  services.chat.sessions.upsertMessageInSession('p', 'topic', more);
  vi.spyOn(console, 'error').mockReturnValue();
  // Replaces the method on the very object that upload passes along, so the next call meets the
  // failure.
  storage.putObject = () => Promise.reject(new Error('no room'));
  expect(await upload()).toEqual([0, 1, 1]);
});

test('the window fills with what would be sent, and typing costs one estimate for each text', async () => {
  // The estimator asks for the time through a function, so the test can move the clock by changing
  // this variable.
  let now = Date.parse('2026-01-01T00:00:00.000Z');
  const estimator = new ContextUsageEstimator({ getOrchestrator: orchestrator, database, memory }, () => now);
  const request = { projectId: 'p', stageId: 'topic' };
  const tokensOf = async (draft = '') => {
    const { breakdown } = await estimator.estimate({ ...request, draft });
    return Object.fromEntries(breakdown.map(({ category, tokens }) => [category, tokens]));
  };
  // The topic chat has stored messages, yet conversation is 0: what counts is the agents' memory,
  // which holds nothing for this thread until the message is added below.
  expect(await tokensOf()).toMatchObject({ conversation: 0, skills: 0, mcpTools: 0 });
  expect((await tokensOf()).systemPrompt).toBeGreaterThan(400);
  // 400 characters make 100 tokens. The 4000 characters added to memory next make about 1000, and
  // the draft lifts the sum above that.
  expect((await tokensOf('a'.repeat(400))).conversation).toBe(100);
  memory.storage.addMessage({
    threadId: 'p/topic',
    resourceId: 'p',
    role: 'user',
    content: 'x'.repeat(4000),
  });
  expect((await tokensOf('b')).conversation).toBeGreaterThan(1000);

  const first = await estimator.estimate(request);
  // After 29 seconds the very same object comes back; after 31 a new estimate is made.
  now += 29_000;
  expect(await estimator.estimate(request)).toBe(first);
  now += 2_000;
  expect((await estimator.estimate(request)).estimatedAt).not.toBe(first.estimatedAt);
  // 900000 characters are about 225000 tokens. The percentage stops at 100 while the total goes on
  // counting.
  const full = await estimator.estimate({ ...request, draft: 'c'.repeat(900_000) });
  expect([full.percentFull, full.totalTokens > 200_000]).toEqual([100, true]);
  await expect(estimator.estimate({ ...request, projectId: 'gone' })).rejects.toThrow();
});

test('pictures in the making count for their project, those of tool windows for none', () => {
  const task = (projectId: string, status = 'queued', type = 'generate-image') =>
    ({ id: '', type, status, args: { projectId } }) as unknown as BackgroundTask;
  // Only the first two count. ' p ' is trimmed to p, the tool window adds to the total without
  // being a project, and the others are finished or no media task. The queue below ignores the
  // status filter, so the service has to sort them out itself.
  let tasks = [task(' p '), task('lip-sync-tool'), task('p', 'completed'), task('p', 'queued', 'clean-up')];
  const listeners: ((update: TaskQueueUpdate) => void)[] = [];
  const change = (next: BackgroundTask[]) => {
    tasks = next;
    for (const listener of listeners) listener({ changedIds: undefined });
  };
  const service = new ProjectMediaActivityService();
  const heard: string[][] = [];
  service.onProjectActivity((ids) => heard.push(ids));
  const stop = service.start({
    subscribe: (listener) => {
      listeners.push(listener);
      return () => {};
    },
    getQueue: () => tasks,
  });
  expect([service.getCount('p'), service.getTotalCount(), service.getActiveProjectIds()]).toEqual([
    1,
    2,
    ['p'],
  ]);
  // p still has one task, now running instead of queued, so nobody is told. The next change takes
  // p to zero and q to one, and both are named together.
  change([task('p', 'running'), task('lip-sync-tool')]);
  change([task('q')]);
  expect(heard).toEqual([['p'], ['p', 'q']]);
  // Stopping clears the listeners before it empties the counts, so the fall to zero is not
  // announced to them.
  stop();
  expect(service.getTotalCount()).toBe(0);
});

test('a project that only has pictures in the making has a state as well', async () => {
  // No run is at work for p, so its state can come only from the media counts.
  vi.spyOn(services.mediaActivity, 'getActiveProjectIds').mockReturnValue(['p']);
  vi.spyOn(services.mediaActivity, 'getCount').mockReturnValue(3);
  const { states } = await dataOf(ask('chat:getProjectRunStates'));
  const state: Partial<EventPayload<'chat:projectRunStateChanged'>['state']> = {
    phase: 'idle',
    activeMediaTaskCount: 3,
  };
  expect(states).toMatchObject([state]);
});
