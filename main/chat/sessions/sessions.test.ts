/*
 * Drives `ChatService` against an in-memory database and checks both what is stored and what goes
 * out through `send`. A fresh service and database before each test keep the cases independent, so
 * ids such as `p`, `r` and `a` can be used again. The cases follow messages through their life:
 * streamed, stored late, deleted, recovered, given a notice, and read back as the user's words.
 * Tests that need project files also set up a fresh home folder.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { MessagePart } from '../../../common/chat';
import type { BackgroundTask } from '../../../common/tasks';
import type { Database } from '../../../platform/database';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { openMemoryDatabase } from '../../memory';
import { keepTalkPicture } from '../../projects';
import type { SupervisorRunStep } from '../supervisor/types';
import { ChatService } from './ChatService';
import { detectWorkflowIntent } from './directChatRules';
import { readUserWords } from './readUserWords';

let database: Database;
let chat: ChatService;
const send = vi.fn();
beforeEach(() => {
  database = openMemoryDatabase(':memory:');
  send.mockClear();
  chat = new ChatService(database, send);
  // Vitest runs a function returned from `beforeEach` after the test, so the database is closed
  // even when an expectation fails.
  return () => database.close();
});

/**
 * Fixed times, a number of seconds after one start, let a test compare stored times exactly.
 */
const at = (second: number) => new Date(Date.UTC(2026, 0, 1, 0, 0, second)).toISOString();
/**
 * Gives place and id together, so that one comparison covers both the order and the presence of
 * messages.
 */
const history = async (stageId: string) =>
  (await chat.sessions.getHistory('p', stageId)).map(({ id, sortOrder }) => `${sortOrder} ${id}`);

test('an agent at work is stored as it goes, and shown in its own words at the end', async () => {
  const write = vi.spyOn(chat.sessions.writer, 'upsertWorkflowMessage');
  const { streamId, messageId } = chat.workflowMessages.create(
    'p',
    'script',
    'r',
    'viralWriter',
    'viral-writer',
  );
  // The events share the tool call id '1', which ties the result to its call; the text events
  // carry it too.
  const hear = (type: string, payload: object) =>
    chat.workflowMessages.hear(streamId, {
      type,
      runId: 'r',
      payload: { ...payload, toolName: 't', toolCallId: '1' },
    });
  for (let step = 0; step < 100; step++) hear('text-delta', { text: 'word ' });
  hear('tool-call', { args: {} });
  hear('tool-result', { result: 'x'.repeat(40_000) });
  await vi.waitFor(() => expect(write).toHaveBeenCalled());
  // By now 102 events have come in: 100 pieces of text, a call and its result. A single write
  // holds them all, so storing is gathered up and does not follow each word.
  expect(write).toHaveBeenCalledTimes(1);
  const [stored] = await chat.sessions.getHistory('p', 'script');
  expect(stored).toMatchObject({ id: messageId, content: 'word '.repeat(100), workflowRunId: 'r' });
  // The hundred pieces have become one text part, and the call counts as complete because its
  // result is there.
  expect(stored!.parts!.map(({ type, status }) => [type, status])).toEqual([
    ['text', undefined],
    ['tool-call', 'complete'],
    ['tool-result', 'complete'],
  ]);
  // A result of 40,000 characters is not stored whole; the shortened text tells how long it was.
  expect(stored!.parts![2]!.content).toContain('40,000 chars total');

  // The error text becomes the last part of the message, while the closing chunk still gives
  // `complete` as its reason.
  await chat.workflowMessages.complete(streamId, 'no more credit');
  const [ended] = await chat.sessions.getHistory('p', 'script');
  expect(ended!.parts!.at(-1)).toMatchObject({ type: 'error', content: 'no more credit' });
  expect(send.mock.calls.at(-1)).toMatchObject([
    'chat:workflow-chunk',
    { messageId, chunk: { type: 'done', doneReason: 'complete' } },
  ]);
});

test('a message that was deleted under its agent stays away', async () => {
  const { streamId, messageId } = chat.workflowMessages.create('p', 'script', 'r', 's', 'viral-writer');
  chat.workflowMessages.hear(streamId, { type: 'tool-call', runId: 'r', payload: {} });
  // Waits until the message is in storage: deleted earlier, it would not show that a stored row
  // stays away.
  await vi.waitFor(async () => expect(await history('script')).toHaveLength(1));
  chat.sessions.deleteMessage('p', 'script', messageId);
  // Completing must not write the message anew; whoever listens learns from `superseded` that it
  // no longer counts.
  await chat.workflowMessages.complete(streamId);
  expect(await history('script')).toEqual([]);
  expect(send.mock.calls.at(-1)![1]).toMatchObject({ chunk: { doneReason: 'superseded' } });
});

/**
 * As much of a proof as the record of a step reads: kind, operation, the first path and the
 * artifact's relative path.
 */
const proof = {
  kind: 'artifact-write',
  operation: 'create',
  paths: [{ absolutePath: '/p/script.md', sha256: 'a' }],
  artifact: { relativePath: 'script.md' },
} as unknown as SupervisorRunStep['proof'];
const done = { status: 'completed' as const };

test('a reply that ends on a full disk is read at once, and stored when there is room', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  // Only `setTimeout` is faked, so the retry can be moved on by hand while promises and the clock
  // run as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const message = { id: 'a', role: 'assistant' as const, content: 'Let', timestamp: at(0) };
  chat.sessions.upsertMessageInSession('p', 'topic', message);
  // From here on each transaction fails as on a full disk, until the mock is restored.
  const transaction = vi.spyOn(database, 'transaction').mockImplementation(() => {
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  });
  chat.sessions.storeReply('p', 'topic', { ...message, content: 'Let us begin.' });
  const read = async () => (await chat.sessions.getHistory('p', 'topic')).map(({ content }) => content);
  // `findMessage` still gives the stored "Let", while the history already shows the full reply
  // that waits to be written.
  expect([chat.sessions.findMessage('a')!.content, await read()]).toEqual(['Let', ['Let us begin.']]);
  // Ten seconds pass with the disk still full: a failed retry must not lose the reply. The next
  // ten, with room again, store it.
  await vi.advanceTimersByTimeAsync(10_000);
  transaction.mockRestore();
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(chat.sessions.findMessage('a')!.content).toBe('Let us begin.');
});

// Each case gives a name, the agent key, the reports in the order they arrive, and the row
// expected at the end.
test.each<[string, string, Partial<SupervisorRunStep>[], object]>([
  ['a plan file without proof', 'viralWriter', [done], { status: 'error', error: 'completed_without_proof' }],
  [
    'an edit that only says so after an error',
    'videoEditor',
    [{ status: 'error', error: 'x' }, done],
    { status: 'error', error: 'x' },
  ],
  [
    'a proof after an error',
    'viralWriter',
    [
      { status: 'error', error: 'x' },
      { ...done, proof },
    ],
    { status: 'completed', error: null },
  ],
  [
    'a second try',
    'viralWriter',
    [{ ...done, proof }, { status: 'running' }],
    { status: 'running', proof_json: null, completed_at: null },
  ],
])('a step is recorded: %s', (_, agentKey, reports, expected) => {
  const step = { runId: 'r', projectId: 'p', agentKey, agentId: 'x' };
  // The reports share run and agent key and so meet in the row `r:` plus the key; the list of one
  // expected row also proves that no second was added.
  for (const report of reports) chat.persistSupervisorStep({ ...step, ...report } as SupervisorRunStep);
  expect(database.execute('SELECT * FROM supervisor_run_steps').rows).toMatchObject([expected]);
});

test('a finished film is told once, in the reply that ordered it', async () => {
  const parts = [
    { type: 'tool-result' as const, toolName: 'zeravuraru_render', content: '{"taskId":"film"}' },
  ];
  const reply = { role: 'assistant' as const, content: 'on its way', timestamp: at(1), parts };
  chat.sessions.upsertMessageInSession('p', 'video-synthesis', { ...reply, id: 'a' });
  const task = { id: 'film', type: 'zeravuraru-render', status: 'completed', args: { projectId: 'p' } };
  // The failed task and the one without a project are turned down. The third call adds the notice,
  // and the fourth finds it there, so `send` is called once.
  for (const more of [{ status: 'failed' }, { args: {} }, {}, {}]) {
    chat.addRenderReadyNotice({ ...task, ...more } as unknown as BackgroundTask);
  }
  expect(send.mock.calls).toEqual([
    ['chat:zeravuraruRenderReady', { projectId: 'p', stageId: 'video-synthesis', messageId: 'a' }],
  ]);
  const [message] = await chat.sessions.getHistory('p', 'video-synthesis');
  // The reply keeps its own time although a part was added, since a revert judges by it what came
  // later.
  expect(message).toMatchObject({ timestamp: at(1), parts: [{}, { type: 'zeravuraru-render-ready' }] });
});

// Each case gives the file left behind, fields of the project, and its number of episodes: once a
// file of the project itself, once one in the folder of the active episode.
test.each([
  ['research.md', {}, 0],
  ['episodes/ep-002/script.md', { activeEpisodeId: 'ep-002', projectType: 'tvc' as const }, 2],
])(
  'a question whose run was lost shows what that has left on the disk: %s',
  async (file, fields, episodes) => {
    useFreshHome();
    await makeProject({ id: 'p', ...fields }, episodes);
    const ask = { id: 'q', role: 'user' as const, content: 'make it', timestamp: at(1) };
    chat.sessions.upsertMessageInSession('p', 'topic', ask);
    // With no plan file on the disk there is nothing to show, so the question stays without a
    // reply.
    expect(await chat.recoverOrphanedReply('p')).toBeUndefined();
    putFile('p', file, `## 核心结论\n## Slogan\n${'有据可查的结论。'.repeat(80)}`);
    // Both calls may find the question unanswered before either has read the disk. The second look
    // after reading lets just one add a reply; which of them wins is left open.
    const [found, again] = await Promise.all([
      chat.recoverOrphanedReply('p'),
      chat.recoverOrphanedReply('p'),
    ]);
    expect([found, again].filter(Boolean)).toMatchObject([{ parts: [{ type: 'phase-milestone' }] }]);
    expect(await history('topic')).toHaveLength(2);
    // What the user deletes stays away.
    chat.sessions.deleteMessage('p', 'topic', (found ?? again)!.id);
    // The question is the last message again, but the chat has changed since it was asked, and
    // that rules out another recovery.
    expect(await chat.recoverOrphanedReply('p')).toBeUndefined();
  },
);

// A request for a video counts in Chinese as in English; a mere greeting does not.
test.each([
  ['帮我制作一个短视频', true],
  ['please make a video', true],
  ['你好', false],
])('%s asks for a whole production: %s', (message, expected) => {
  expect(detectWorkflowIntent(message)).toBe(expected);
});

test('the pictures of a run go when it is taken back, those of others stay', async () => {
  const home = useFreshHome();
  await makeProject({ id: 'p' });
  // Two runs in the same chat, each with a picture of different content, so that one can be taken
  // back while the other stays.
  for (const runId of ['r', 's']) {
    const picture = await keepTalkPicture('p', { mimeType: 'image/png', data: btoa(runId) });
    const { streamId } = chat.workflowMessages.create('p', 'script', runId, 'step', 'viral-writer');
    const result = { content: [{ type: 'image', data: picture }] };
    chat.workflowMessages.hear(streamId, { type: 'tool-result', runId, payload: { result } });
    await chat.workflowMessages.complete(streamId);
  }
  await chat.workflowMessages.deleteRun('r');
  const [kept] = await chat.sessions.getHistory('p', 'script');
  const names = readdirSync(join(home, '.tessaloom/projects/p/.talk'));
  // With one file left, `join` gives just its name. If both were still there, the two names with a
  // comma between would not be found in the reference.
  expect(kept!.parts![0]!.pictures).toEqual([expect.stringContaining(names.join())]);
});

test('of a long talk agents hear how it began, what was said lately, and the answers to questions', async () => {
  const say = (id: string, message: string) =>
    chat.sessions.addUserMessage({ projectId: 'p', stageId: 'topic', userMessageId: id, message });
  // Parts are answers of the user unless a case says otherwise; the message's own time is at(9),
  // which tells it apart from the time of an answer.
  const reply = (id: string, ...parts: Partial<MessagePart>[]) =>
    chat.sessions.upsertMessageInSession('p', 'topic', {
      ...{ id, role: 'assistant', content: 'Well', timestamp: at(9), workflowAgentId: 'orchestrator' },
      parts: parts.map((part) => ({ type: 'user-decision', content: '', ...part })),
    });
  expect(await readUserWords(chat.sessions, 'p')).toEqual([]);
  say('first', 'An advertisement,\nwithout music');
  for (let pair = 0; pair < 100; pair += 1) {
    // 700 characters are more than the 500 that `toWords` lets through, so each of these messages
    // is cut.
    say(`shoes ${pair}`, `${pair} shoes `.padEnd(700, '.'));
    reply(`reply ${pair}`, { type: 'text', content: 'Nice' });
  }
  // Of these six only the first is an answer. The others are left out: one belongs to a tool call,
  // one has the status of an approval, and three read like the lines written for a press on a
  // button.
  reply(
    'asks',
    { content: 'No', question: 'With the price?', saidAt: at(5) },
    { content: 'Allowed', toolCallId: 'call' },
    { content: 'Approved', status: 'approved' },
    { content: '已批准「编导」环节产出（script.md）', question: '编导' },
    { content: 'Approved output for "Script" (script.md)' },
    { content: '要求修改「编导」环节产出（script.md）', question: '编导' },
  );
  const words = await readUserWords(chat.sessions, 'p');
  // Counted from the newest, the answer takes 22 characters and a cut message about 504: five make
  // some 2,542, a sixth would pass 3,000. The opening words stand outside this count, and their
  // line break has become a space.
  expect(words.map(({ text }) => text.slice(0, 40))).toEqual([
    'An advertisement, without music',
    ...[95, 96, 97, 98, 99].map((pair) => `${pair} shoes `.padEnd(40, '.')),
    '“With the price?” → No',
  ]);
  // The time is that of the answer, at(5), and not that of the reply which holds it.
  expect(words.at(-1)).toMatchObject({ saidAt: Date.parse(at(5)), messageId: 'asks' });
});
