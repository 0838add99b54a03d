import { randomUUID } from 'node:crypto';
import { expect, onTestFinished, test, vi } from 'vitest';
import { z } from 'zod';
import type { ChatRequest } from '../../../tests/doubles/gateway';
import { AGENT_TABLES, defineTool, estimateTokens } from '..';
import { newPlace, outline, read, Studio, startGateway, until, user } from '../testing/studio';

/** Long waits are over at once. */
const waits = vi.hoisted((): number[] => []);
vi.mock('node:timers/promises', async (load) => {
  const timers = await load<typeof import('node:timers/promises')>();
  const setTimeout: typeof timers.setTimeout = (ms = 0, ...rest) => {
    waits.push(ms);
    return timers.setTimeout(ms > 10_000 ? 0 : ms, ...rest);
  };
  return { ...timers, setTimeout };
});

const gateway = startGateway();

/** A studio of one test, with memory options of its own. */
function open(observation?: ConstructorParameters<typeof Studio>[1], reflectAbove?: number): Studio {
  const studio = new Studio(gateway, observation, reflectAbove);
  onTestFinished(() => studio.stop());
  return studio;
}

const texts = (request: ChatRequest | undefined) =>
  request?.messages.map(({ role, content }) => `${role}: ${content}`);

const page = defineTool({
  id: 'page',
  description: 'Reads a page',
  inputSchema: z.object({ number: z.number() }),
  execute: async ({ number }) => ({ text: `Page ${number} `.repeat(40) }),
});
const turnTo = (number: number) => ({ toolCalls: [{ name: 'page', arguments: { number } }] });

test('a long run goes on with notes in the place of its oldest steps', async () => {
  const memory = newPlace();
  const studio = open({ messageTokens: 300, blockFactor: 1.5 });
  studio.observer = 'observer-a';
  gateway.chat.replyAlways({ model: 'observer-a' }, ({ messages }) => ({
    text: `Read pages ${[...String(messages[1]?.content).matchAll(/"text":"Page (\d)/g)].map(([, page]) => page)}`,
  }));
  gateway.chat.reply({ model: 'reader' }, ...[1, 2, 3, 4, 5, 6].map(turnTo), { text: 'The end.' });
  const reader = studio.agent({ id: 'reader', tools: { page } });
  const events = await read(await reader.stream(user('Read the book'), { memory }));

  const activations = events
    .filter(({ type }) => type === 'data-om-activation')
    .map(({ payload }) => payload);
  expect(activations[0]).toMatchObject({
    operationType: 'observation',
    messagesActivated: expect.any(Number),
    observationTokens: estimateTokens('Read pages 1,2'),
    activatedAt: expect.stringMatching(/Z$/),
  });
  const steps = gateway.asked('reader');
  for (const { messages } of steps) {
    expect(estimateTokens(JSON.stringify(messages))).toBeLessThan(900);
    const calls = messages.flatMap(({ tool_calls }) => (tool_calls ?? []) as { id: string }[]);
    const results = messages.flatMap(({ tool_call_id }) => tool_call_id ?? []);
    expect(results).toEqual(calls.map(({ id }) => id));
    expect(messages.find(({ role }) => role === 'user')?.content).toBe('Read the book');
  }
  const last = texts(steps.at(-1)) ?? [];
  expect(last[0]).toMatch(/^system: .*\n\nNotes on the earlier part .*\n\nRead pages 1/);
  expect(last.at(-1)).toContain('Page 6');

  await read(await reader.stream(user('And?'), { memory }));
  expect(texts(gateway.asked('reader').at(-1))?.[0]).toMatch(/Read pages 1/);
  expect(studio.rows(`SELECT isObserving, config FROM ${AGENT_TABLES.observations}`)).toEqual([
    { isObserving: 1, config: expect.stringContaining('"messageTokens":300') },
  ]);
});

test('the steps of a run give way to notes also when the caller sends the whole history', async () => {
  const studio = open({ messageTokens: 300 });
  studio.observer = 'observer-g';
  gateway.chat.replyAlways({ model: 'observer-g' }, ({ messages }) => ({
    text: `Of Hi: ${String(messages[1]?.content).includes('Hi')}`,
  }));
  gateway.chat.reply({ model: 'reader-g' }, { text: 'Hello.' }, ...[1, 2, 3, 4, 5, 6].map(turnTo));
  const reader = studio.agent({ id: 'reader-g', tools: { page } });
  const memory = newPlace();
  await read(await reader.stream(user('Hi'), { memory }));
  const history = [...user('Hi'), { role: 'assistant' as const, content: 'Hello.' }, ...user('Read')];
  await read(await reader.stream(history, { memory }));
  const last = texts(gateway.asked('reader-g').at(-1)) ?? [];
  expect(last[0]).toMatch(/\n\nNotes .*\n\nOf Hi: false/);
  expect(last.slice(1, 4)).toEqual(['user: Hi', 'assistant: Hello.', 'user: Read']);
  expect(last.join()).not.toContain('Page 1');
});

test('without an observer that works, the oldest messages are left out', async () => {
  const studio = open({ messageTokens: 300 });
  studio.observer = 'observer-b';
  gateway.answer({ body: { model: 'observer-b' } }, { status: 403, json: {}, times: 99 });
  const log = vi.spyOn(console, 'warn').mockImplementation(() => {});
  gateway.chat.reply({ model: 'reader-b' }, ...[1, 2, 3, 4, 5, 6].map(turnTo), { text: 'The end.' });
  const reader = studio.agent({ id: 'reader-b', tools: { page } });
  const events = await read(await reader.stream(user('Read'), { memory: newPlace() }));
  expect(outline(events).slice(-2)).toEqual(['text The end.', 'finish']);
  const last = texts(gateway.asked('reader-b').at(-1)) ?? [];
  expect(last[1]).toBe('user: Read');
  expect(last.join()).not.toContain('Page 1');
  expect(last.at(-1)).toContain('Page 6');
  expect(gateway.asked('observer-b')).toHaveLength(1);
  expect(log).toHaveBeenCalledOnce();
  log.mockRestore();
});

test('notes that are cut off do not take the place of the messages', async () => {
  const studio = open({ messageTokens: 200 });
  studio.observer = 'observer-m';
  const log = vi.spyOn(console, 'warn').mockImplementation(() => {});
  gateway.chat.reply({ model: 'observer-m' }, { text: 'Likes t', finishReason: 'length' });
  const memory = newPlace();
  await read(await studio.agent({ id: 'friend-m' }).stream(user('Tea! '.repeat(200)), { memory }));
  await until(() => log.mock.calls.length > 0, 'the notes are refused');
  expect(studio.rows(`SELECT * FROM ${AGENT_TABLES.observations}`)).toEqual([]);
  log.mockRestore();
});

test('one run waits for a silent observer, and no other after it', async () => {
  const studio = open({ messageTokens: 300 });
  studio.observer = 'observer-j';
  gateway.answer({ body: { model: 'observer-j' } }, { hang: true, times: 99 });
  waits.length = 0;
  for (const model of ['reader-j', 'reader-k']) {
    gateway.chat.reply({ model }, ...[1, 2, 3, 4, 5, 6].map(turnTo), { text: 'The end.' });
    const reader = studio.agent({ id: model, tools: { page } });
    const events = await read(await reader.stream(user('Read'), { memory: newPlace() }));
    expect(outline(events).at(-1)).toBe('finish');
  }
  expect(waits.filter((ms) => ms > 10_000)).toHaveLength(1);
});

test('a long result counts whole, though it is stored shortened', async () => {
  const studio = open();
  gateway.chat.reply({ model: 'reader-f' }, ...[1, 2, 3, 4].map(turnTo), { text: 'The end.' });
  const book = { ...page, execute: async () => 'word '.repeat(20_000) };
  const reader = studio.agent({ id: 'reader-f', tools: { page: book } });
  await read(await reader.stream(user('Read'), { memory: newPlace() }));
  // The newest result and one more: 25,000 tokens each, of 45,000 that older ones may take.
  expect(
    gateway
      .asked('reader-f')
      .at(-1)
      ?.messages.filter(({ role }) => role === 'tool'),
  ).toHaveLength(2);
});

test('an idle thread is condensed ahead, and its notes are condensed again', async () => {
  const studio = open({ messageTokens: 200 }, 40);
  studio.observer = 'observer-c';
  const notes = 'Likes tea. '.repeat(20).trim();
  gateway.chat.reply({ model: 'observer-c', system: 'Rewrite them' }, { text: 'Tea.' });
  gateway.chat.reply({ model: 'observer-c' }, { text: notes, times: 9 });
  const memory = newPlace();
  const friend = studio.agent({ id: 'friend' });
  const say = async (text: string, more: object = {}) =>
    read(await friend.stream(user(text), { memory: { ...memory, ...more } }));
  const row = () =>
    studio.rows<{ bufferedObservations?: string; bufferedReflection?: string }>(
      `SELECT * FROM ${AGENT_TABLES.observations}`,
    )[0];

  // Nobody would read notes on turns that only they themselves recall.
  await say('Milk! '.repeat(200), { thread: `${memory.thread}/step`, turn: 'a/1', turnsOf: 'a/' });
  await say('Tea! '.repeat(200));
  await until(() => row()?.bufferedObservations === notes, 'the thread is condensed');
  expect(JSON.stringify(gateway.asked('observer-c'))).not.toContain('Milk!');
  expect(studio.memory.recall(memory.thread).map(({ role }) => role)).toEqual(['user', 'assistant']);
  const kinds = (events: Awaited<ReturnType<typeof say>>) =>
    events.flatMap(({ type, payload }) =>
      type === 'data-om-activation' ? `${payload.operationType} ${payload.messagesActivated}` : [],
    );
  expect(kinds(await say('Tea? '.repeat(200)))).toEqual(['observation 1']);
  await until(() => row()?.bufferedReflection === 'Tea.', 'the notes are condensed');
  expect(kinds(await say('Well?'))).toContain('reflection 0');
  expect(texts(gateway.asked('friend').at(-1))?.[0]).toMatch(/\n\nTea\./);
});

test('a run goes on when the database takes nothing more', async () => {
  const studio = open({ messageTokens: 200 });
  studio.observer = 'observer-l';
  gateway.chat.reply({ model: 'observer-l' }, { text: 'Tea.', times: 9 });
  const memory = newPlace();
  const friend = studio.agent({ id: 'friend-l' });
  const say = async (text: string) => outline(await read(await friend.stream(user(text), { memory })));
  await say('Tea! '.repeat(200));
  const buffered = `SELECT bufferedObservations FROM ${AGENT_TABLES.observations}`;
  await until(() => studio.rows(buffered).length > 0, 'the thread is condensed');
  studio.database.execute('PRAGMA query_only = 1');
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect((await say('Well?')).at(-1)).toBe('finish');

  // What cannot be stored gives way in a long run all the same, and is stored once there is room.
  gateway.chat.reply({ model: 'reader-l' }, ...[1, 2, 3, 4, 5, 6].map(turnTo), { text: 'The end.' });
  const reader = studio.agent({ id: 'reader-l', tools: { page } });
  const place = newPlace();
  const pages = await read(await reader.stream(user('Read'), { memory: place }), ({ type }) => {
    if (type === 'tool-call' && gateway.asked('reader-l').length === 6)
      studio.database.execute('PRAGMA query_only = 0');
  });
  expect(outline(pages).at(-1)).toBe('finish');
  expect(texts(gateway.asked('reader-l').at(-1))?.join()).not.toContain('Page 1');
  expect(JSON.stringify(studio.memory.recall(place.thread))).toContain('Page 6');
  log.mockRestore();
});

test('a long answer is not forgotten by the next question', async () => {
  const studio = open({ messageTokens: 300, blockFactor: 1.5 });
  const memory = newPlace();
  const teller = studio.agent({ id: 'teller' });
  gateway.chat.reply(
    { model: 'teller' },
    { text: `Once ${'upon a time '.repeat(500)}the end` },
    { text: 'Yes.' },
  );
  await read(await teller.stream(user('Tell a story'), { memory }));
  await read(await teller.stream(user('Is it over?'), { memory }));
  const remembered = () => texts(gateway.asked('teller').at(-1))?.at(-2);
  expect(remembered()).toMatch(/^assistant: Once .* characters are left out here\].*the end$/s);
  // Nor the long text before a short answer.
  await read(await teller.stream(user('Why?'), { memory }));
  expect(texts(gateway.asked('teller').at(-1))?.[2]).toMatch(
    /^assistant: Once .*characters are left out here/s,
  );
});

test('where nothing can be condensed, prompts begin alike for many turns', async () => {
  const studio = open({ messageTokens: 1000 });
  studio.observer = 'observer-s';
  gateway.answer({ body: { model: 'observer-s' } }, { status: 403, json: {}, times: 99 });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const memory = newPlace();
  const steady = studio.agent({ id: 'steady' });
  const beginnings: (string | undefined)[] = [];
  for (let turn = 1; turn <= 60; turn += 1) {
    gateway.chat.reply({ model: 'steady' }, { text: `Answer ${turn}. ${'word '.repeat(40)}` });
    await read(await steady.stream(user(`Question ${turn}`), { memory }));
    beginnings.push(texts(gateway.asked('steady').at(-1))?.[1]);
  }
  expect(new Set(beginnings).size).toBeLessThan(12);
  expect(beginnings.at(-1)).not.toBe(beginnings[0]);
  vi.restoreAllMocks();
});

test('without a model for it, the last messages are recalled, from a user message on', async () => {
  const studio = open();
  const { storage } = studio.memory;
  const { thread: threadId, resource: resourceId } = newPlace();
  const add = (role: string, text: string) =>
    storage.addMessage({
      threadId,
      resourceId,
      role,
      content: JSON.stringify({ parts: [{ type: 'text', text }] }),
    });
  const times = [add('user', 'first')];
  for (let turn = 1; turn <= 3; turn += 1) {
    times.push(add('user', `question ${turn}`));
    for (let step = 1; step <= 11; step += 1) times.push(add('assistant', `${turn}.${step}`));
  }
  const recalled = studio.memory.recall(threadId).map(({ text }) => text);
  expect(recalled).toHaveLength(24);
  expect(recalled[0]).toBe('question 2');
  expect(recalled.at(-1)).toBe('3.11');
  expect([...new Set(times)].sort()).toEqual(times);
  const { pendingTokens } = await studio.memory.engine().status({ threadId, resourceId });
  expect(pendingTokens).toBeGreaterThan(24 * 5);
  await studio.memory.deleteThread(threadId);
  expect(studio.memory.recall(threadId)).toEqual([]);
});

test('runs live on when all tables are emptied under them', async () => {
  const studio = open({ messageTokens: 100 });
  studio.observer = 'observer-d';
  const guarded = { ...page, requireApproval: true };
  gateway.chat.reply({ model: 'waiter' }, turnTo(1), { text: 'Read it.' });
  gateway.chat.reply({ model: 'speaker' }, turnTo(2), {
    text: 'Some words',
    stream: { letters: 5, pause: 5 },
  });
  const waiter = studio.agent({ id: 'waiter', tools: { page: guarded }, resumeSuspendedTools: true });
  const speaker = studio.agent({ id: 'speaker', tools: { page } });
  const [waiting, speaking] = [newPlace(), newPlace()];
  const run = await waiter.stream(user('Read'), { memory: waiting });
  const question = (await read(run)).at(-1)?.payload as { toolCallId: string };
  const empty = () => {
    for (const table of Object.values(AGENT_TABLES)) studio.database.execute(`DELETE FROM ${table}`);
    studio.database.execute('VACUUM');
  };
  let emptied = false;
  const spoken = await read(await speaker.stream(user('Speak'), { memory: speaking }), ({ type }) => {
    if (type === 'text-delta' && !emptied) empty();
    emptied ||= type === 'text-delta';
  });
  expect(outline(spoken).slice(-2)).toEqual(['text Some words', 'finish']);
  const answered = await waiter.approve(
    { runId: run.runId, toolCallId: question.toolCallId },
    { memory: waiting },
  );
  expect(outline(await read(answered))).toEqual(['tool-result page', 'text Read it.', 'finish']);
  for (const { thread, resource } of [waiting, speaking]) {
    expect(await studio.memory.listThreads({ resourceId: resource })).toEqual([
      expect.objectContaining({ id: thread }),
    ]);
  }
});

test('a thread forgets from a time on, and its notes keep what stands for the time before', async () => {
  const memory = newPlace();
  const studio = open({ messageTokens: 300 });
  studio.observer = 'observer-h';
  let notes = 0;
  gateway.chat.replyAlways({ model: 'observer-h' }, () => ({ text: `Note ${++notes}` }));
  const pages = [1, 2, 3, 4, 5, 6, 7, 8].map(turnTo);
  gateway.chat.reply({ model: 'reader-h' }, ...pages, { text: 'The end.' });
  gateway.chat.reply({ model: 'helper-h' }, { text: 'Helped.' });
  const reader = studio.agent({ id: 'reader-h', tools: { page } });
  await read(await reader.stream(user('Read'), { memory }));
  const below = { thread: `${memory.thread}/helper-1`, resource: `${memory.resource}-helper` };
  await read(await studio.agent({ id: 'helper-h' }).stream(user('Help'), { memory: below }));
  const recalled = () => studio.memory.recall(memory.thread).map(({ text, at }) => ({ text, at }));
  const [row] = studio.rows<{ marks: string }>(
    `SELECT marks FROM ${AGENT_TABLES.observations} WHERE threadId = ?`,
    memory.thread,
  );
  const marks: { upTo: string }[] = JSON.parse(row?.marks ?? '[]');
  expect(marks.length).toBeGreaterThan(1);
  expect(recalled()[0]?.text).toMatch(/Note 1\n\nNote 2/);

  await studio.memory.forget(memory.thread, { from: String(marks[1]?.upTo) });
  expect(studio.memory.recall(below.thread)).toHaveLength(2);
  await studio.memory.forget(memory.thread, { from: String(marks[1]?.upTo) }, { withSubAgents: true });
  expect(recalled()[0]?.text).toMatch(/:\n\nNote 1$/);
  expect(recalled().every(({ at = '' }) => at < String(marks[1]?.upTo))).toBe(true);
  expect(studio.memory.recall(below.thread)).toEqual([]);
  await studio.memory.forget(memory.thread, { from: '2000-01-01' });
  expect(recalled()).toEqual([]);
});

test('after an outage only what can still enter a prompt is condensed', async () => {
  const studio = open({ messageTokens: 300 });
  const { thread: threadId, resource: resourceId } = newPlace();
  const content = JSON.stringify({ parts: [{ type: 'text', text: 'word '.repeat(40) }] });
  for (let number = 0; number < 200; number += 1) {
    studio.memory.storage.addMessage({ threadId, resourceId, role: 'user', content });
  }
  studio.observer = 'observer-i';
  const memory = { thread: threadId, resource: resourceId };
  await read(await studio.agent({ id: 'returner' }).stream(user('Hi'), { memory }));
  await until(() => gateway.asked('observer-i').length > 0, 'the thread is condensed');
  await new Promise((done) => setTimeout(done, 50));
  expect(gateway.asked('observer-i').length).toBeLessThan(4);
});

test('what the observer says about deleted messages is dropped', async () => {
  const studio = open({ messageTokens: 100 });
  studio.observer = 'observer-e';
  let release = () => {};
  const held = new Promise<void>((done) => {
    release = done;
  });
  gateway.chat.reply({ model: 'observer-e' }, async () => held.then(() => ({ text: 'A secret' })));
  const memory = newPlace();
  await read(await studio.agent({ id: 'keeper' }).stream(user('Secret '.repeat(60)), { memory }));
  await until(() => gateway.asked('observer-e').length === 1, 'the observer is asked');
  await studio.memory.deleteThread(memory.thread);
  release();
  await new Promise((done) => setTimeout(done, 50));
  expect(studio.rows(`SELECT * FROM ${AGENT_TABLES.observations}`)).toEqual([]);
});

test('a run may recall its own earlier attempts alone', async () => {
  const place = newPlace();
  const studio = open();
  const reader = studio.agent({ id: 'again', tools: { page } });
  const run = async (turnsOf: string, ...replies: object[]) => {
    gateway.chat.reply({ model: 'again' }, ...replies);
    const memory = { ...place, turn: turnsOf + randomUUID(), turnsOf };
    await read(await reader.stream(user(`Read for ${turnsOf}`), { memory }));
    return texts(gateway.asked('again').at(-1))!.join('\n');
  };
  await run('one/', turnTo(1), { text: 'Read page one.' });
  const second = await run('two/', turnTo(2), { text: 'Read page two.' });
  expect(second).not.toMatch(/page one|Page 1|one\//);
  const third = await run('two/', { text: 'Nothing more.' });
  expect(third).toContain('Page 2');
  expect(third).toMatch(/user: Read for two\/$/);
});

test('of earlier turns a talk recalls what the user has decided, and work that was broken off', async () => {
  const place = newPlace();
  const pay = { ...page, id: 'pay', requireApproval: true };
  const talker = open().agent({ id: 'talk', tools: { page, pay } });
  const turn = async (wish: string) => {
    const memory = { ...place, turn: wish, callsOf: wish, alsoCallsTo: ['ask'] };
    await read(await talker.stream(user(wish), { memory, questions: 'decline' }));
    return texts(gateway.asked('talk').at(-1))!.join('\n');
  };
  const buy = { toolCalls: [{ name: 'pay', arguments: { number: 9 } }] };
  const half = 'data: {"choices":[{"delta":{"content":"Half a"}}]}\n\n';
  gateway.answer({ body: 'Page 2' }, { headers: { 'content-type': 'text/event-stream' }, body: half });
  gateway.chat.reply({ model: 'talk' }, turnTo(1), buy, { text: 'Done.' }, turnTo(2));
  await turn('one');
  const second = await turn('two');
  expect(second).toContain('"declined":true');
  expect(second).not.toContain('Page 1');
  gateway.chat.reply({ model: 'talk' }, { text: 'Done.' });
  expect(await turn('three')).toMatch(/Page 2[\s\S]+Half a/);
});
