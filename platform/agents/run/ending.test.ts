/*
 * Brings runs to their end in different ways, by an abort, silence, a failing gateway, cut
 * answers, limits on feedback, a new runtime or a reader that leaves, and checks the last events,
 * what memory keeps and how often the model was asked. Agents run against one shared gateway that
 * is scripted by model name, which is the agent's id; a model without a scripted reply left
 * answers "好的。" and so ends its run. Several tests wait for a condition before they abort or
 * compare, because the run goes on beside the test, and that order must stay.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { z } from 'zod';
import { AGENT_LOOP_WORKFLOW, defineTool, type RunOptions } from '..';
import { newPlace, outline, read, startGateway, startStudio, until, user } from '../testing/studio';

const gateway = startGateway();
const studio = startStudio(gateway);

/**
 * Counts the executions of `endless` for the whole suite. The test that waits for exactly 1 relies
 * on no other test running this tool before it.
 */
let started = 0;
const endless = defineTool({
  id: 'endless',
  description: 'Never ends, and does not listen',
  inputSchema: z.object({}),
  execute: () => {
    started += 1;
    // Neither settles nor heeds an abort, so a run that waited for its tools would hang here.
    return new Promise<never>(() => {});
  },
});
const look = defineTool({
  id: 'look',
  description: '',
  inputSchema: z.object({}),
  execute: async () => ({ seen: 1 }),
});
const calls = (name: string) => ({ toolCalls: [{ name, arguments: {} }] });

// Aborts from within the reader, at the first piece of text, while the response is still open.
test('an abort ends a streaming answer at once, and what was said is remembered', async () => {
  const memory = newPlace();
  gateway.answer(
    { body: { model: 'talker' } },
    { headers: { 'content-type': 'text/event-stream' }, body: oneWord() },
  );
  const controller = new AbortController();
  const run = await studio
    .agent({ id: 'talker' })
    .stream(user('Count'), { memory, abortSignal: controller.signal });
  const events = await read(run, ({ type }) => type === 'text-delta' && controller.abort());
  expect(outline(events)).toEqual(['text One ', 'abort']);
  await expect(run.answer()).rejects.toThrow('aborted');
  // Memory may get the partial answer only after the stream has closed, so this waits for the
  // second entry, the one after the prompt.
  await until(() => studio.memory.recall(memory.thread).length > 1, 'the answer is remembered');
  expect(studio.memory.recall(memory.thread).map(({ text }) => text)).toEqual(['Count', 'One ']);
});

/** An answer that never gets past its first word. */
async function* oneWord() {
  yield `data: ${JSON.stringify({ choices: [{ delta: { content: 'One ' } }] })}\n\n`;
  // Holds the response open. If the generator returned, the stream would end by itself and the
  // abort would not be what is tested.
  await new Promise(() => {});
}

test('an abort does not wait for a tool, and the next prompt is complete all the same', async () => {
  const memory = newPlace();
  gateway.chat.reply({ model: 'digger' }, calls('endless'), { text: 'Hello again.' });
  const digger = studio.agent({ id: 'digger', tools: { endless } });
  const controller = new AbortController();
  const run = await digger.stream(user('Dig'), { memory, abortSignal: controller.signal });
  const events = read(run);
  // Without this wait the abort could come before the tool has begun.
  await until(() => started === 1, 'the tool runs');
  controller.abort();
  expect(outline(await events)).toEqual(['tool-call endless', 'abort']);
  await read(await digger.stream(user('Hello?'), { memory }));
  const messages = gateway.asked('digger')[1]?.messages ?? [];
  // The aborted call is answered by a tool message in the next prompt, although the tool never
  // returned. Chat services refuse a call without a result, so the thread could not go on without
  // it.
  expect(messages.map(({ role }) => role)).toEqual(['system', 'user', 'assistant', 'tool', 'user']);
  expect(messages[3]).toMatchObject({ content: expect.stringContaining('interrupted') });
});

// The first case aborts while nothing runs and the question waits. The second aborts the call of
// `approve` by its own signal, the third by the signal of the first stream alone.
test.each(['the user is asked', 'the answer is taken up', 'another call takes up the answer'])(
  'an abort while %s drops the question, and the delegation ends once',
  async (moment) => {
    const memory = newPlace();
    // The approval makes the helper's call stop for the user, and the question travels up through
    // the boss, whose run is then stored.
    const guarded = { ...look, requireApproval: true };
    gateway.chat.reply(
      { model: 'boss' },
      { toolCalls: [{ name: 'agent-helper', arguments: { prompt: 'Look' } }] },
    );
    gateway.chat.reply({ model: 'helper' }, calls('look'));
    const helper = studio.agent({ id: 'helper', tools: { look: guarded } });
    const controller = new AbortController();
    let answered = false;
    // Instructions are worked out when a run is set up, also when it takes up an answer. The flag
    // keeps the first setup from aborting, so the abort falls into the middle of the second.
    const instructions = () => {
      if (answered) controller.abort();
      return 'Delegate.';
    };
    const boss = studio.agent({
      id: 'boss',
      instructions,
      subAgents: { helper },
      resumeSuspendedTools: true,
    });
    const ends: unknown[] = [];
    const options: RunOptions = {
      memory,
      abortSignal: controller.signal,
      delegation: { onComplete: async ({ agentKey }) => void ends.push(agentKey) },
    };
    const run = await boss.stream(user('Go'), options);
    const question = (await read(run)).at(-1);
    // A run that waits for the user is kept as a snapshot. The count for this resource goes from 1
    // to 0 when the question is dropped.
    const waiting = () => studio.memory.storage.listSnapshots(AGENT_LOOP_WORKFLOW, memory.resource).length;
    expect(waiting()).toBe(1);
    if (moment === 'the user is asked') {
      controller.abort();
    } else {
      answered = true;
      const call = { runId: run.runId, toolCallId: String(question?.payload.toolCallId) };
      if (moment === 'the answer is taken up') {
        expect(outline(await read(await boss.approve(call, options)))).toEqual(['abort']);
      } else {
        // Without a signal of its own this call cannot end as aborted; it finds the run gone and
        // is told that it is unknown.
        await expect(boss.approve(call, { ...options, abortSignal: undefined })).rejects.toThrow('unknown');
      }
    }
    expect(waiting()).toBe(0);
    // Two paths could report the end here, the abort and the answer being taken up, so the list
    // would show a second report.
    expect(ends).toEqual(['helper']);
    await expect(boss.resume({}, { runId: run.runId })).rejects.toThrow('unknown');
  },
);

test('a silent gateway ends the run, a slow hook does not', async () => {
  const patient = studio.agent({ id: 'patient' });
  // Only these timers are faked; the rest stays real, so requests and streams still make progress.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  // Moves the clock on by an hour inside the hook. If the time of a hook counted as silence, the
  // run would end in an error instead of "finish".
  const anHour = async () => void vi.advanceTimersByTime(3_600_000);
  const run = await patient.stream(user('Go'), { onIteration: anHour });
  expect(outline(await read(run)).at(-1)).toBe('finish');
  // The second half needs real time again, for its limit of 100 ms to run out.
  vi.useRealTimers();

  gateway.answer({ body: { model: 'patient' } }, { hang: true });
  const events = await read(await patient.stream(user('Go'), { maxIdleMs: 100 }));
  expect(events.at(-1)).toMatchObject({
    type: 'error',
    payload: { error: { message: 'Stream idle: no updates for 100 ms' } },
  });
});

test('a run waits for a gateway that fails, and says so', async () => {
  // The connection breaks once, and the next attempt gets the usual answer, so the wait and the
  // return show as events before the text.
  gateway.answer({ body: { model: 'waiter' } }, { reset: true });
  const events = await read(await studio.agent({ id: 'waiter' }).stream(user('Go')));
  expect(outline(events)).toEqual(['gateway-wait', 'gateway-back', 'text 好的。', 'finish']);
  expect(events.find(({ type }) => type === 'gateway-wait')?.payload).toEqual({
    message: expect.stringMatching(/^Network error/),
    pauseMs: expect.any(Number),
    waitedMs: expect.any(Number),
  });
  // With no patience the same kind of passing failure is an error at once, with no event for a
  // wait.
  gateway.answer({ body: { model: 'waiter' } }, { status: 503, json: {} });
  const impatient = await studio.agent({ id: 'waiter' }).stream(user('Go'), { patienceMs: 0 });
  expect(outline(await read(impatient))).toEqual(['error']);
});

test('a call that is longer than the answers of the model is made twice at most', async () => {
  // The arguments break off inside a string, so they cannot be parsed as JSON.
  const long = { toolCalls: [{ name: 'look', arguments: '{"text":"It was a dark' }], finishReason: 'length' };
  // Some services say all the same that the calls are whole.
  gateway.chat.reply({ model: 'novelist' }, long, calls('look'), {
    ...long,
    finishReason: 'tool_calls',
    times: 9,
  });
  // The scorer finds every answer wanting, yet it must not keep a run alive that ends because of
  // cut calls.
  const run = await studio
    .agent({ id: 'novelist', tools: { look } })
    .stream(user('Write'), { scorers: never });
  expect((await read(run)).at(-1)).toMatchObject({ type: 'finish', payload: { end: 'cut' } });
  expect(await run.answer()).toEqual({ text: '', end: 'cut' });
  const asked = gateway.asked('novelist');
  // Request 1 is cut, request 2 brings a whole call, and 3 and 4 are cut in a row, which ends the
  // run. The whole call in between starts the count afresh; nine scripted repeats leave room for a
  // run that would not stop.
  expect(asked).toHaveLength(4);
  expect(asked[1]?.messages.at(-1)?.content).toMatch(/cut off.*Write less at a time/);
});

test('a service gets its own fields back, and roles that alternate', async () => {
  const place = newPlace();
  // Writes one server-sent event for each delta, and the closing mark that tells the client that
  // the answer is complete.
  const stream = (...deltas: object[]) => ({
    headers: { 'content-type': 'text/event-stream' },
    body: `${deltas.map((delta) => `data: ${JSON.stringify({ choices: [{ delta }] })}\n\n`).join('')}data: [DONE]\n\n`,
  });
  // The first run fails without an answer, so "One" stays in memory as a user message with nothing
  // after it. The next prompt would make two in a row, and they are joined by a blank line.
  gateway.answer({ body: { model: 'strict' } }, { status: 404, json: {} });
  // Arguments of "null" must still run a tool that takes an empty object, as its result further
  // down shows.
  const called = { tool_calls: [{ index: 0, id: 'a', function: { name: 'look', arguments: 'null' } }] };
  gateway.answer({ body: { model: 'strict' } }, stream({ reasoning: 'Hm.' }, called));
  const strict = studio.agent({ id: 'strict', tools: { look } });
  expect(outline(await read(await strict.stream(user('One'), { memory: place })))).toEqual(['error']);
  await read(await strict.stream(user('Two'), { memory: place }));
  const messages = gateway.asked('strict').at(-1)?.messages ?? [];
  expect(messages.map(({ role }) => role)).toEqual(['system', 'user', 'assistant', 'tool']);
  expect(messages[1]?.content).toBe('One\n\nTwo');
  // The service named its field `reasoning`, so it must come back under that name and not under
  // the one that other services use.
  expect(messages[2]).toMatchObject({ reasoning: 'Hm.' });
  expect(messages[2]).not.toHaveProperty('reasoning_content');
  expect(messages[3]?.content).toBe('{"seen":1}');
});

/**
 * The reason goes back to the model as feedback, which makes it the last message of the next
 * request.
 */
const never = [
  { id: 'never', description: '', score: async () => ({ score: 0 as const, reason: 'Not done yet.' }) },
];
const raising = [{ id: 'raising', description: '', score: () => Promise.reject(new Error('Broken')) }];

// `last` is the final message of the last request, and `reply` the text of all steps joined. With
// feedback alone, "Hi." comes three times: the first answer and one after each of two feedbacks.
// With calls in between, seven steps alternate from "Hi." to "Hi.", which gives four texts, and
// the seventh request ends with the result of the third call.
test.each<{
  name: string;
  replies: object[];
  options: RunOptions;
  requests: number;
  last: string;
  reply: string;
}>([
  {
    name: 'fruitless feedback ends the run after the second time',
    replies: [{ text: 'Hi.', times: 9 }],
    options: { scorers: never },
    requests: 3,
    last: 'Not done yet.',
    reply: 'Hi.Hi.Hi.',
  },
  {
    name: 'with tool calls in between only the step limit ends it',
    replies: [...Array(4)].flatMap(() => [{ text: 'Hi.' }, calls('look')]),
    options: { scorers: never, maxSteps: 7 },
    requests: 7,
    last: '{"seen":1}',
    reply: 'Hi.Hi.Hi.Hi.',
  },
  {
    name: 'a scorer that raises has no say',
    replies: [{ text: 'Hi.' }],
    options: { scorers: raising },
    requests: 1,
    last: 'Go',
    reply: 'Hi.',
  },
  {
    name: 'a callback sends the model on',
    replies: [{ text: 'Hi.' }, { text: 'More.' }],
    options: {
      // Iterations count from 1: the first goes on with feedback, the second stops without any, so
      // no closing step follows.
      onIteration: async ({ iteration }) => ({
        continue: iteration === 1,
        feedback: iteration === 1 ? 'Say more.' : undefined,
      }),
    },
    requests: 2,
    last: 'Say more.',
    reply: 'Hi.More.',
  },
  {
    name: 'a callback that stops with feedback gets a closing step without tools',
    replies: [calls('look'), { text: 'In short: yes.' }],
    options: { onIteration: async () => ({ continue: false, feedback: 'Close now.' }), scorers: never },
    requests: 2,
    last: 'Close now.',
    reply: 'In short: yes.',
  },
])('$name', async ({ name, replies, options, requests, last, reply }) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  // The name of the case doubles as the model name, so each row has its own script and its own
  // count of requests.
  const model = name.replaceAll(' ', '-');
  gateway.chat.reply({ model }, ...replies);
  const events = await read(await studio.agent({ id: model, tools: { look } }).stream(user('Go'), options));
  expect(events.at(-1)?.type).toBe('finish');
  expect(events.map(({ payload }) => payload.text ?? '').join('')).toBe(reply);
  expect(gateway.asked(model)).toHaveLength(requests);
  expect(gateway.asked(model).at(-1)?.messages.at(-1)?.content).toBe(last);
  // The closing step has to offer no tools, or the model could answer with another call instead of
  // words.
  if (last === 'Close now.') expect(gateway.asked(model).at(-1)?.tools).toBeUndefined();
  // A scorer that raises is logged once and then left out of account; the other cases must log
  // nothing.
  expect(log).toHaveBeenCalledTimes(options.scorers === raising ? 1 : 0);
  log.mockRestore();
});

test('a callback hears for how many steps nothing has succeeded', async () => {
  const refuse = { ...look, id: 'refuse', execute: async () => ({ success: false }) };
  // `gone` is not among the agent's tools, so that call fails as surely as `refuse`, which reports
  // no success.
  const replies = ['refuse', 'gone', 'look', 'refuse'].map(calls);
  gateway.chat.reply({ model: 'idle' }, ...replies);
  const idle: number[] = [];
  const onIteration: RunOptions['onIteration'] = async ({ idleSteps }) => void idle.push(idleSteps);
  await read(await studio.agent({ id: 'idle', tools: { look, refuse } }).stream(user('Go'), { onIteration }));
  // Two failures count 1 and 2, the success of `look` sets the count to 0, and the next failure
  // makes it 1. The last step is the unscripted answer, which has no successful call either and
  // makes it 2.
  expect(idle).toEqual([1, 2, 0, 1, 2]);
});

test('callbacks do not wait for a stream that nobody reads', async () => {
  const seen: string[] = [];
  const onIteration: RunOptions['onIteration'] = async ({ text }) => void seen.push(text);
  // The event stream is left unread on purpose: a callback that waited for a reader would keep
  // `answer()` from ever settling.
  const run = await studio.agent({ id: 'unread' }).stream(user('Go'), { onIteration });
  expect((await run.answer()).text).toBe('好的。');
  expect(seen).toEqual(['好的。']);
});

test('a new runtime over the same memory ends the runs of the one before', async () => {
  gateway.answer({ body: { model: 'old' } }, { hang: true });
  const old = studio.agent({ id: 'old' });
  const events = read(await old.stream(user('Go')));
  await until(() => gateway.asked('old').length === 1, 'the model is asked');
  // Starts a second runtime while the request of the first still hangs; nothing else here would
  // end that run.
  studio.start();
  expect(outline(await events)).toEqual(['abort']);
  // The agent made before the change still works, now under the new runtime.
  expect(outline(await read(await old.stream(user('Go')))).at(-1)).toBe('finish');
});

test('a reader that leaves ends the run', async () => {
  gateway.answer({ body: { model: 'lonely' } }, { hang: true });
  const run = await studio.agent({ id: 'lonely' }).stream(user('Go'));
  await until(() => gateway.asked('lonely').length === 1, 'the model is asked');
  // Cancelling the stream is how a reader says that it has left; no abort signal is given here.
  await run.fullStream?.cancel();
  await expect(run.answer()).rejects.toThrow('reader has left');
  // The end must reach the model request as well, or the gateway would go on with an answer for
  // nobody. It sees the closed connection a little later, hence the wait.
  await until(() => gateway.requests.at(-1)?.hungUp === true, 'the request is closed');
});
