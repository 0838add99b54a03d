/*
 * Puts the memory inspector's questions the way a window does and compares the answers with rows
 * that the tests have written themselves. What agents remember goes in through the storage, what
 * the chat shows through the session writer, and plain SQL makes the dates, names and amounts that
 * neither would give. The database and the handlers are set up once for all tests, so each test
 * begins with emptied tables and without a projects folder. Where a request deletes something, the
 * tables are read directly afterwards, as its answer alone would not prove it.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { makeProject } from '../../../tests/projects';
import { ChatSessionWriter } from '../../chat';
import { getProjectsDir, setProjectsDir } from '../../folders';
import { memory, memoryDbClient, startMemoryDatabase } from '../../memory';
import { noteSeenProjects } from '../../projects';
import { setMainLanguage } from '../../requests';
import { memoryDbReadClient, registerMemoryHandlers } from '..';
import { SPAN_SIZE_SCAN_LIMIT } from './spans/measureSpanText';

// Has to come before the database is opened and a folder is asked for: the tests delete the whole
// projects folder, which must not be that of whoever runs them.
vi.stubEnv('HOME', mkdtempSync(join(tmpdir(), 'inspector-')));
// The error texts below are compared word for word in English.
setMainLanguage('en');
const closeDatabase = startMemoryDatabase();
const database = memoryDbClient;
const { storage } = memory;
const chats = new ChatSessionWriter(database);
// The handlers expect to be given a way to drop stored runs; an empty one will do, as no test
// starts a run.
registerMemoryHandlers({ giveUpStoredRuns: async () => {} });
afterAll(() => {
  memoryDbReadClient.shutdown();
  closeDatabase();
});

const DAY = 86_400_000;
/**
 * Takes fractions too: 6.99 days ago is some 14 minutes short of seven days. ISO texts of this
 * form sort by time when they are sorted as text.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * DAY).toISOString();

/**
 * Writes one assistant message into the chat of a project's stage. Without parts the content has
 * to speak for itself.
 */
const say = (projectId: string, stageId: string, id: string, content: string, parts?: string[]) =>
  chats.upsertMessage(projectId, stageId, {
    id,
    role: 'assistant',
    content,
    timestamp: daysAgo(0),
    parts: parts?.map((text) => ({ type: 'text', content: text })),
  });

/**
 * What a test wants to say about a span; addSpan fills in the rest. The days count back from now.
 */
interface SpanFields {
  type?: string;
  days?: number;
  input?: string;
  output?: string | null;
  error?: string;
  threadId?: string;
}

/**
 * Stores one finished span and returns its id. Texts that are not given become null, and each span
 * lasts 1234 ms, which the list has to show as its duration.
 */
function addSpan(
  resourceId: string | null,
  { type = 'tool_call', days = 0, ...span }: SpanFields = {},
): string {
  const spanId = randomUUID();
  const createdAt = daysAgo(days);
  const endedAt = new Date(Date.parse(createdAt) + 1234).toISOString();
  const texts = { input: span.input ?? null, output: span.output ?? null, error: span.error ?? null };
  const threadId = span.threadId ?? null;
  storage.addSpans([
    { spanId, spanType: type, createdAt, startedAt: createdAt, endedAt, ...texts, resourceId, threadId },
  ]);
  return spanId;
}

/**
 * Counts in the table itself, so that a clean-up's own numbers are checked against something.
 */
const countSpans = () => database.execute('SELECT spanId FROM agent_spans').rows.length;

beforeEach(() => {
  // With force a folder that is not there is no error, as before the first test.
  rmSync(getProjectsDir(), { recursive: true, force: true });
  for (const table of [
    'agent_threads',
    'agent_messages',
    'agent_observations',
    'agent_spans',
    'chat_sessions',
  ])
    database.execute(`DELETE FROM ${table}`);
});

test('tables are shown by their exact names, long cells cut', async () => {
  // Inside a quoted SQL name a quote is written twice, so the table is really called odd "name,
  // and is asked for by that name.
  database.script('CREATE TABLE IF NOT EXISTS "odd ""name" (text, bytes)');
  database.execute({
    sql: 'INSERT INTO "odd ""name" VALUES (?, ?), (2, 3)',
    args: ['x'.repeat(5000), new Uint8Array([1, 2])],
  });
  const stats = await dataOf(ask('memory:getTableStats'));
  expect(stats).toContainEqual({ name: 'odd "name', count: 2 });
  // One row at a time, so that a total of 2 can only be the count of the whole table.
  const rows = (tableName: string, offset = 0) => ask('memory:getTableRows', { tableName, offset, limit: 1 });
  // Of 5000 characters 4096 are kept and the other 904 are counted in the note. Bytes arrive as
  // bytes, not as text.
  expect(await dataOf(rows('odd "name'))).toEqual({
    columns: ['text', 'bytes'],
    rows: [{ text: `${'x'.repeat(4096)}… (904 more chars)`, bytes: new Uint8Array([1, 2]) }],
    total: 2,
  });
  // Past the end there are neither rows nor column names, but the total still stands.
  expect(await dataOf(rows('odd "name', 2))).toEqual({ columns: [], rows: [], total: 2 });
  // SQLite would take Agent_threads for agent_threads; the inspector wants the exact name. Its own
  // table sqlite_master exists and is still not offered.
  for (const name of ['Agent_threads', 'agent_threads; --', 'sqlite_master']) {
    expect(await rows(name)).toEqual({ success: false, error: `Table "${name}" not found` });
  }
});

test('a free query can read everything and change nothing', async () => {
  storage.addMessage({ threadId: 't', resourceId: 'p', role: 'user', content: 'hello' });
  const query = (sql: string) => ask('memory:executeQuery', { sql });
  // Leading blanks, small letters and a closing semicolon are all accepted.
  expect(await dataOf(query('  select id, title from agent_threads;'))).toEqual({
    columns: ['id', 'title'],
    rows: [{ id: 't', title: '' }],
    duration: expect.any(Number),
    hasMore: false,
  });
  // A row is an object, in which a second id would overwrite the first; it is renamed to id:1
  // instead.
  const doubled = await dataOf(query('SELECT id, resourceId AS id FROM agent_threads'));
  expect(doubled.rows).toEqual([{ id: 't', 'id:1': 'p' }]);
  expect(await dataOf(query('SELECT 1 AS one WHERE 0'))).toMatchObject({ columns: ['one'], rows: [] });

  const refused = 'Only SELECT and PRAGMA statements are allowed (readonly mode)';
  for (const [sql, error] of [
    ['UPDATE agent_threads SET title = 1', refused],
    ['WITH x AS (SELECT 1) SELECT * FROM x', refused],
    ['SELECT 1; DELETE FROM agent_threads', expect.stringContaining('more than one statement')],
    ['PRAGMA user_version = 7', expect.stringContaining('readonly')],
    ["SELECT 1; ATTACH 'other.db' AS other", expect.stringContaining('more than one statement')],
    ['SELECT * FROM missing', 'no such table: missing'],
  ] as const) {
    expect(await query(sql)).toEqual({ success: false, error });
  }
  expect(await dataOf(query('PRAGMA user_version'))).toMatchObject({ rows: [{ user_version: 0 }] });
  // Nobody else reads under what a statement has set.
  await dataOf(query('PRAGMA locking_mode = EXCLUSIVE'));
  // Exclusive locking would stay with a connection after the statement is over. The next question
  // must still be answered, here with the one thread from above.
  expect(await dataOf(ask('memory:listAllThreads'))).toHaveLength(1);
  // The refusal is worded in the language that holds when the question is asked. English comes
  // back even if the expectation fails.
  setMainLanguage('zh');
  onTestFinished(() => setMainLanguage('en'));
  expect(await query('UPDATE x')).toMatchObject({ error: expect.stringContaining('只能读取') });
});

test('a query that finds too much for a window stops with what can be shown', async () => {
  // Gives 3000 rows: 2999 times "1," and a last 1. The %s is where each query puts its own
  // columns.
  const series = 'SELECT value, %s FROM json_each(?)'.replace('?', `'[${'1,'.repeat(2999)}1]'`);
  const run = async (text: string) => dataOf(ask('memory:executeQuery', { sql: series.replace('%s', text) }));
  const many = await run('2');
  expect([many.rows.length, many.hasMore]).toEqual([1000, true]);
  // 4000 zero bytes are 8000 hex digits, each replaced by a character of three bytes: 24,000 bytes
  // a cell, two cells a row. So the size ends this one long before 1000 rows.
  const large = await run(
    "replace(hex(zeroblob(4000)), '0', '字') AS a, replace(hex(zeroblob(4000)), '0', '字') AS b",
  );
  expect(large.hasMore).toBe(true);
  expect(large.rows.length).toBeLessThan(250);
});

test('threads show what the agents remember, else what the chat says', async () => {
  const project = randomUUID();
  storage.addMessage({
    threadId: `${project}/topic`,
    resourceId: project,
    role: 'user',
    content: 'remembered',
  });
  say(project, 'topic', 'a', 'in the chat');
  // The content is empty, so the text has to come from the parts; the empty one among them must
  // leave no blank line.
  say(project, 'visual_spec', 'b', '', ['from', '', 'parts']);
  say(randomUUID(), 'topic', 'c', 'elsewhere');
  // Gives the topic chats the same form of thread id as the agents' threads, and an old date that
  // puts them behind visual_spec in the list of sessions.
  database.execute(`UPDATE chat_sessions SET thread_id = project_id || '/' || stage_id, updated_at = '2020-01-01'
    WHERE stage_id = 'topic'`);

  const contents = async (stage: string) =>
    (await dataOf(ask('memory:getMessages', { threadId: `${project}/${stage}` }))).map(
      ({ content }) => content,
    );
  expect(await contents('topic')).toEqual(['remembered']);
  const sessions = await dataOf(ask('memory:listSessions', { projectId: project }));
  expect(sessions).toMatchObject([
    { stageId: 'visual_spec', messageCount: 1, isCompacted: false },
    { stageId: 'topic', messageCount: 1 },
  ]);
  expect(await dataOf(ask('memory:getMessages', { threadId: sessions[0]!.threadId }))).toMatchObject([
    { id: 'b', content: 'from\nparts' },
  ]);
  expect(await contents('none')).toEqual([]);

  // A long talk is asked for part by part; one that is over does not go on with the chat of its id.
  const long = {
    threadId: `${project}/topic`,
    resourceId: project,
    role: 'user',
    content: 'x'.repeat(150_000),
  };
  for (let message = 0; message < 3; message++) storage.addMessage(long);
  const part = async (offset: number) =>
    (await dataOf(ask('memory:getMessages', { threadId: long.threadId, offset }))).length;
  // Four messages are there, the short one and three long ones. The first answer stops after two
  // long ones, offset 3 brings the last, and offset 4 finds nothing, not the chat message.
  expect([await part(0), await part(3), await part(4)]).toEqual([3, 1, 0]);

  const threads = await dataOf(ask('memory:listAllThreads'));
  // The topic is both remembered and in the chat, but under one id, so it counts once. The
  // visual_spec chat and the other project's topic make three.
  expect(threads).toHaveLength(3);
  expect(threads[0]).toMatchObject({ resourceId: `${project}_visual_spec`, stageId: 'visual_spec' });

  await makeProject({ id: project, topic: 'Harbour' });
  noteSeenProjects(database, getProjectsDir(), [project]);
  const home = getProjectsDir();
  // No project lies in the new folder, so the topic can only come from what noteSeenProjects has
  // kept.
  setProjectsDir(`${home}-films`);
  onTestFinished(() => setProjectsDir(home));
  expect((await dataOf(ask('memory:listAllThreads')))[0]).toMatchObject({ projectTopic: 'Harbour' });

  // Takes only this project's topic chat: b belongs to another stage and c to another project.
  // Once the thread is deleted as well, there is nothing left to fall back on.
  await dataOf(ask('memory:deleteSession', { projectId: project, stageId: 'topic' }));
  expect(database.execute('SELECT id FROM chat_messages ORDER BY id').rows).toEqual([
    { id: 'b' },
    { id: 'c' },
  ]);
  await dataOf(ask('memory:deleteThread', { threadId: `${project}/topic` }));
  expect(await contents('topic')).toEqual([]);
});

test('projects are listed with what is remembered of them, the one worked on last first', async () => {
  // "Gone" would be said of all of them.
  expect(await ask('memory:listProjectIds')).toMatchObject({ success: false });
  await makeProject({ id: 'quiet' });
  await makeProject({ id: 'busy' });
  // A folder without a project in it is listed too, which makes three.
  mkdirSync(join(getProjectsDir(), 'empty'));
  storage.addMessage({ threadId: 'quiet/topic', resourceId: 'quiet', role: 'user', content: 'hello' });
  // Far in the future, so that quiet comes first although busy is written to later.
  database.execute("UPDATE agent_threads SET updatedAt = '2999-01-01T00:00:00.000Z'");
  say('busy', 'topic', 'a', 'hello');
  say('busy', 'script', 'b', 'hello');

  const projects = await dataOf(ask('memory:listProjects'));
  expect(projects[0]).toMatchObject({
    id: 'quiet',
    threadCount: 1,
    lastActivity: '2999-01-01T00:00:00.000Z',
  });
  expect(projects.find(({ id }) => id === 'busy')).toMatchObject({ threadCount: 0, sessionCount: 2 });
  expect(projects).toHaveLength(3);
  expect(await dataOf(ask('memory:listThreads', { projectId: 'quiet' }))).toMatchObject([
    { id: 'quiet/topic' },
  ]);
});

test('how the agents condense is shown before and after they first did', async () => {
  // No row exists yet, so these are the configured options after their way through JSON, which
  // drops functions but must keep reflection as an object.
  expect(await dataOf(ask('memory:getObservationalMemory'))).toMatchObject({
    isActive: true,
    totalTokensObserved: 0,
    config: { lastMessages: 20, storage: storage.id, observationalMemory: { reflection: {} } },
  });
  storage.changeObservations(
    { threadId: 't', resourceId: 'p' },
    () => '{"lastMessages":5}',
    (row) => ({ ...row, totalTokensObserved: 70 }),
  );
  // The stored row now answers in place of the options: 5 last messages, no longer 20.
  expect(await dataOf(ask('memory:getObservationalMemory'))).toMatchObject({
    isActive: true,
    threadId: 't',
    totalTokensObserved: 70,
    config: { lastMessages: 5 },
  });
});

test('spans are counted, measured and listed by project', async () => {
  const [film, other] = [randomUUID(), randomUUID()];
  await makeProject({ id: film, topic: ' 茶 ' });
  // Sizes are bytes in UTF-8: 茶 has 3 and "de" 2. With the 4 of "abcd" the film comes to 9; the
  // error text is not counted.
  addSpan(film, { input: '茶', output: 'de', days: 3 });
  // Without a resource the span belongs to the project in its thread id.
  addSpan(null, { threadId: `${film}/topic`, type: 'model_step', input: 'abcd', error: 'broken' });
  // Here the resource decides against the thread, and its stage is cut off to get the project.
  addSpan(`${other}_canvas`, { threadId: `${film}/topic`, output: 'f' });
  addSpan('somebody');

  expect(await dataOf(ask('memory:getSpanStats'))).toEqual({
    count: 4,
    sizeBytes: 10,
    byType: {
      tool_call: { count: 3, inputChars: 3, outputChars: 3 },
      model_step: { count: 1, inputChars: 4, outputChars: 0 },
    },
    oldestCreatedAt: expect.stringMatching(/Z$/),
  });
  expect(await dataOf(ask('memory:getSpanProjectBreakdown'))).toMatchObject({
    projects: [
      { projectId: film, topic: '茶', count: 2, sizeBytes: 9 },
      { projectId: other, topic: other, count: 1, sizeBytes: 1 },
    ],
    unassignedCount: 1,
    unassignedBytes: 0,
  });
  const list = (ask_: { filter?: string; projectId?: string; page?: number; limit?: number }) =>
    dataOf(ask('memory:listSpans', { page: 0, limit: 50, ...ask_ }));
  // The third is counted, and listed with the other project.
  expect(await list({ projectId: film })).toMatchObject({
    total: 3,
    rows: [
      { type: 'model_step', inputSize: 4, outputSize: 0, status: 'error', duration: 1234 },
      { type: 'tool_call', status: 'success' },
    ],
  });
  // Pages count from 0, so page 1 holds the third and oldest of the tool calls, the one with 茶 as
  // input.
  expect(await list({ filter: 'tool_call', page: 1, limit: 2 })).toMatchObject({
    total: 3,
    rows: [{ inputSize: 3 }],
  });
});

test('too many spans to measure are counted only', async () => {
  const project = randomUUID();
  // Counts from 0 up to and including the limit, one span more than is measured. Each has a text
  // of four bytes, so a size of 0 below means unmeasured, not empty.
  database.execute({
    sql: `INSERT INTO agent_spans (spanId, spanType, createdAt, input, resourceId)
      WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
      SELECT 's' || i, 'tool_call', '2020', 'text', ? FROM n`,
    args: [SPAN_SIZE_SCAN_LIMIT, project],
  });
  const count = SPAN_SIZE_SCAN_LIMIT + 1;
  const inTwo = { count, sizeBytes: 0 };
  expect(await dataOf(ask('memory:getSpanStats'))).toMatchObject({
    ...inTwo,
    byType: { tool_call: { count } },
  });
  expect(await dataOf(ask('memory:getSpanProjectBreakdown'))).toMatchObject({ projects: [inTwo] });
  const request = { mode: 'projectAll', projectId: project } as const;
  expect(await dataOf(ask('memory:estimateSpanCleanup', request))).toEqual(inTwo);
});

test('a clean-up deletes the spans it was asked for, and the disk gets their room back', async () => {
  const [film, other] = [randomUUID(), randomUUID()];
  // Puts the same four spans back before each request: for each project a large one just over
  // seven days old and one without text just under.
  const fill = () => {
    database.execute('DELETE FROM agent_spans');
    for (const id of [film, other]) {
      // Some minutes before and after the last of seven days.
      addSpan(id, { days: 7.01, input: 'x'.repeat(500_000) });
      addSpan(id, { days: 6.99 });
    }
  };
  for (const [request, deleted] of [
    [{ mode: 'beforeDays', daysAgo: 7 }, 2],
    [{ mode: 'beforeDays', daysAgo: 7, projectId: film }, 1],
    // Without a mode the days count for every project.
    [{ daysAgo: 7, projectId: film }, 2],
    [{ mode: 'projectAll', projectId: film }, 2],
    [{ mode: 'beforeDays', daysAgo: 30 }, 0],
  ] as const) {
    fill();
    const result = await dataOf(ask('memory:cleanupSpans', request));
    expect(result).toMatchObject({ deleted, remainingCount: 4 - deleted });
    // Each request that deletes anything takes at least one span of 500,000 characters with it, so
    // the file has to shrink by most of that.
    expect(result.reclaimedFileBytes > 400_000).toBe(deleted > 0);
    expect(countSpans()).toBe(4 - deleted);
  }
  fill();
  // None of these may delete anything. The last one has SQL in place of a number and must be
  // refused for its type.
  for (const [request, error] of [
    [{ daysAgo: 0 }, 'Invalid span cleanup request'],
    [{ mode: 'all' }, 'Invalid span cleanup request'],
    [{ mode: 'projectAll', projectId: '' }, 'projectId is required for projectAll cleanup'],
    [{ mode: 'beforeDays', daysAgo: "1 days', '+9" }, 'daysAgo is required for beforeDays cleanup'],
  ] as const) {
    expect(await ask('memory:cleanupSpans', request as never)).toEqual({ success: false, error });
  }
  expect(countSpans()).toBe(4);
});

test('single spans go by id, else by time', async () => {
  const ids = [addSpan('p', { days: 9 }), addSpan('p', { days: 5 }), addSpan('p')];
  const remove = (which: { ids?: string[]; before?: string }) => dataOf(ask('memory:deleteSpans', which));
  // Ids go before time: the older spans stay although the date covers them, and the unknown id is
  // neither an error nor counted.
  expect(await remove({ ids: [ids[2]!, 'none'], before: daysAgo(0) })).toEqual({ deleted: 1 });
  // An empty list counts as no ids, so the date decides: nine days go, five stay. With neither,
  // nothing is deleted.
  expect(await remove({ ids: [], before: daysAgo(7) })).toEqual({ deleted: 1 });
  expect(await remove({})).toEqual({ deleted: 0 });
  expect(countSpans()).toBe(1);
});

test('recording spans is a setting for the next start', async () => {
  expect(await dataOf(ask('memory:getObservabilityStatus'))).toEqual({ enabled: false });
  // The answer asks for a restart, yet the status shows the new setting at once.
  const answer = await dataOf(ask('memory:setObservabilityEnabled', { enabled: true }));
  expect(answer).toEqual({ success: true, restartRequired: true });
  expect(await dataOf(ask('memory:getObservabilityStatus'))).toEqual({ enabled: true });
});
