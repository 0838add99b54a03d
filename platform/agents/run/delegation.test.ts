/*
 * Runs supervisors with two sub-agents against a scripted gateway and compares what three parties
 * learn of a delegation: the delegation hooks, the reader of the event stream, and the models in
 * their next requests. A test scripts replies, streams a prompt, reads the events, and then looks
 * up what was asked of a model. The gateway and the studio are shared by the whole suite, and
 * replies and requests are told apart by model name, which is the agent's id. So a new test needs
 * a name that no other uses, or it takes the replies of its neighbour.
 */
import { expect, test } from 'vitest';
import type { DelegationHooks } from '..';
import { newPlace, outline, read, startGateway, startStudio, until, user } from '../testing/studio';

const gateway = startGateway();
const studio = startStudio(gateway);

/**
 * What is in `more` is spread last, so it can also replace the prompt: `{ prompt: null }` makes a
 * call whose input is not valid.
 */
const to = (key: string, prompt: string, more = {}) => ({
  name: `agent-${key}`,
  arguments: { prompt, ...more },
});

/** A supervisor with two sub-agents; its model's first step is given, later ones say "End." */
function supervisor(
  name: string,
  firstStep: { text?: string; toolCalls: { name: string; arguments: object }[] },
) {
  gateway.chat.reply({ model: name }, firstStep, { text: 'End.' });
  // The key and the id serve different ends: the key makes the tool name and is what hooks are
  // told (`agent-researcher`, `researcher`), while the id is the model name under which replies
  // are scripted and requests found (`pair-research`).
  const subAgents = {
    researcher: studio.agent({ id: `${name}-research` }),
    viralWriter: studio.agent({ id: `${name}-writer`, maxSteps: 7 }),
  };
  return studio.agent({ id: name, subAgents });
}

// Hooks and reader write into one log, so its order shows that the second delegation begins only
// after the first has given its result, though both calls came in one step.
test('delegations of one step follow one another, and hooks see what the reader has handled', async () => {
  const memory = newPlace();
  const log: string[] = [];
  const boss = supervisor('pair', {
    text: 'I delegate.',
    toolCalls: [to('researcher', 'Look it up'), to('viralWriter', 'Write it')],
  });
  gateway.chat.reply({ model: 'pair-research' }, { text: 'Found it.' });
  gateway.chat.reply({ model: 'pair-writer' }, { text: 'Wrote it.' });
  const delegation: DelegationHooks = {
    // The prompt given here takes the place of the one in the call: "Look it up" becomes
    // "researcher, please." in the sub-agent's request.
    onStart: async ({ agentKey }) => {
      log.push(`begin ${agentKey}`);
      return { proceed: true, prompt: `${agentKey}, please.` };
    },
    onComplete: async ({ agentKey, text }) => {
      log.push(`end ${agentKey}: ${text}`);
      return { feedback: 'The user agrees.' };
    },
    filterMessages: (messages) => messages.slice(-1),
  };
  const messages = [{ role: 'system' as const, content: 'Rules' }, ...user('Do both')];
  const run = await boss.stream(messages, { memory, delegation });
  // The pause makes the reader slower than the run. A hook that did not wait for the reader would
  // get into the log before the events that precede it.
  await read(run, async (event) => {
    await new Promise((done) => setTimeout(done, 2));
    log.push(...outline([event]));
  });
  expect(log.filter((line) => !line.startsWith('text') && !line.startsWith('> text'))).toEqual([
    'tool-call agent-researcher',
    'tool-call agent-viralWriter',
    'begin researcher',
    'end researcher: Found it.',
    'tool-result agent-researcher',
    'begin viralWriter',
    'end viralWriter: Wrote it.',
    'tool-result agent-viralWriter',
    'finish',
  ]);
  expect(log.indexOf('> text Found it')).toBeLessThan(log.indexOf('end researcher: Found it.'));
  // The supervisor's system messages are not handed down. What the filter left begins with the
  // assistant, so a user message is put before it, and the new prompt comes last.
  expect(gateway.asked('pair-research')[0]?.messages).toEqual([
    { role: 'system', content: 'You are pair-research.' },
    { role: 'user', content: '(The conversation goes on.)' },
    { role: 'assistant', content: 'I delegate.' },
    { role: 'user', content: 'researcher, please.' },
  ]);
  // The second request of the supervisor carries the results. Its last message answers the second
  // call, with the hook's feedback joined to the text by a blank line.
  expect(gateway.asked('pair')[1]?.messages.at(-1)?.content).toBe(
    '{"success":true,"text":"Wrote it.\\n\\nThe user agrees."}',
  );
  // The sub-agent's thread lies below the supervisor's and ends in a random part, so only the
  // beginning of its id can be compared. Its resource is the supervisor's with the key added.
  const threads = await studio.memory.listThreads({ resourceId: `${memory.resource}-researcher` });
  expect(threads).toEqual([
    expect.objectContaining({ id: expect.stringContaining(`${memory.thread}/`), title: '' }),
  ]);
});

// Both hooks must lead to the same result: the message of a raised error serves as the reason of a
// refusal.
test.each([
  { why: 'says no', onStart: async () => ({ proceed: false as const, reason: 'Not now.' }) },
  {
    why: 'raises',
    onStart: async () => {
      throw new Error('Not now.');
    },
  },
])('a delegation is refused when the start hook $why', async ({ why, onStart }) => {
  // The lengths of the two names differ, 7 and 6, which gives each case a model of its own.
  const model = `refused-${why.length}`;
  const boss = supervisor(model, { toolCalls: [to('researcher', 'Look')] });
  const reports: object[] = [];
  const onComplete: DelegationHooks['onComplete'] = async ({ text, error }) =>
    void reports.push({ text, error });
  const events = await read(await boss.stream(user('Go'), { delegation: { onStart, onComplete } }));
  const text = '[Delegation Rejected] Not now.';
  expect(events.find(({ type }) => type === 'tool-result')?.payload).toMatchObject({ result: { text } });
  // The completion hook hears of a refusal as well, as a text without an error, since nothing has
  // failed.
  expect(reports).toEqual([{ text, error: undefined }]);
  expect(gateway.asked(`${model}-research`)).toEqual([]);
  expect(outline(events).slice(-2)).toEqual(['text End.', 'finish']);
});

test('the completion hook can end the run', async () => {
  const boss = supervisor('ended', { toolCalls: [to('researcher', 'Look'), to('viralWriter', 'Write')] });
  const calls: string[] = [];
  const run = await boss.stream(user('Go'), {
    delegation: {
      // Only sets a flag: the delegation in hand still gets its result, and the run ends after it.
      onComplete: async ({ stopLoop }) => {
        stopLoop();
      },
    },
    // Callback and scorer only leave a trace if they are asked. `push` returns the new length, at
    // least 1, so `&& 0` makes the score 0.
    onIteration: async () => void calls.push('callback'),
    scorers: [
      { id: 's', description: '', score: async () => ({ score: calls.push('scorer') && 0, reason: 'no' }) },
    ],
  });
  const events = await read(run);
  expect(outline(events).slice(-3)).toEqual([
    'tool-result agent-researcher',
    'tool-result agent-viralWriter',
    'finish',
  ]);
  // The call that was not carried out still gets a result, marked as skipped, so no call stays
  // open in the stream.
  const skipped = events.find(
    ({ type, payload }) => type === 'tool-result' && payload.toolName === 'agent-viralWriter',
  );
  expect(skipped?.payload.result).toMatchObject({ skipped: true });
  expect(calls).toEqual([]);
  expect(gateway.asked('ended')).toHaveLength(1);
});

// Where `judged` is missing, success depends on the end being "whole". A judgement overrides that
// both ways: "Done!" fails though it is whole, and "The file is" succeeds though it was cut, and
// then goes without the note on the cut.
test.each([
  { end: 'whole', reply: { text: 'Found it.' }, judged: undefined, success: true, reason: /^Found it\.$/ },
  { end: 'cut', reply: { text: 'Found', finishReason: 'length' }, success: false, reason: /cut off/ },
  {
    end: 'filtered',
    reply: { text: 'Fo', finishReason: 'content_filter' },
    success: false,
    reason: /held back/,
  },
  { end: 'empty', reply: { text: ' ' }, success: false, reason: /without a word/ },
  { end: 'whole', reply: { text: 'Done!' }, judged: false, success: false, reason: /^Done!$/ },
  {
    end: 'cut',
    reply: { text: 'The file is', finishReason: 'length' },
    judged: true,
    success: true,
    reason: /^The file is$/,
  },
])(
  'a supervisor hears how an answer ended, unless its hook judges: $end, $judged',
  async ({ end, reply, judged, success, reason }) => {
    const model = `ends-${end}-${judged}`;
    const boss = supervisor(model, { toolCalls: [to('researcher', 'Look')] });
    gateway.chat.reply({ model: `${model}-research` }, reply);
    const ends: unknown[] = [];
    const onComplete: DelegationHooks['onComplete'] = async (report) => {
      ends.push(report.end);
      return { success: judged };
    };
    await read(await boss.stream(user('Go'), { delegation: { onComplete } }));
    expect(ends).toEqual([end]);
    const heard = JSON.parse(String(gateway.asked(model)[1]?.messages.at(-1)?.content));
    expect(heard).toEqual({ success, text: expect.stringMatching(reason) });
  },
);

test('a sub-agent that fails fails its call, not the run', async () => {
  // The null prompt does not fit the input schema, so the second call fails before its sub-agent
  // begins. Its result has an `error` in place of a text, and the completion hook hears only of
  // the first.
  const boss = supervisor('robust', {
    toolCalls: [to('researcher', 'Look'), to('viralWriter', 'Write', { prompt: null })],
  });
  const failure = { status: 404, json: { error: { message: 'No such model' } } };
  gateway.answer({ body: { model: 'robust-research' } }, failure);
  const errors: unknown[] = [];
  const onComplete: DelegationHooks['onComplete'] = async ({ error }) => void errors.push(error?.message);
  await read(await boss.stream(user('Go'), { delegation: { onComplete } }));
  const results = gateway
    .asked('robust')[1]
    ?.messages.slice(-2)
    .map(({ content }) => JSON.parse(content as string));
  expect(results).toEqual([
    { success: false, text: expect.stringMatching(/HTTP 404: No such model/) },
    { success: false, error: expect.stringContaining('prompt') },
  ]);
  expect(errors).toEqual([expect.stringContaining('404')]);
});

test('an abort ends the delegation for its hooks, too', async () => {
  const boss = supervisor('cut', { toolCalls: [to('researcher', 'Look')] });
  gateway.answer({ body: { model: 'cut-research' } }, { hang: true });
  const ends: object[] = [];
  const controller = new AbortController();
  const run = await boss.stream(user('Go'), {
    abortSignal: controller.signal,
    delegation: {
      onComplete: async ({ agentKey, error }) => void ends.push({ agentKey, error: error?.message }),
    },
  });
  const events = read(run);
  // The abort has to come while the sub-agent waits for its model; earlier, there might be no
  // delegation to close.
  await until(() => gateway.asked('cut-research').length === 1, 'the sub-agent is at work');
  controller.abort();
  expect(outline(await events)).toEqual(['tool-call agent-researcher', 'abort']);
  // The hooks of an aborted delegation are called without the stream waiting for them, so the
  // events can end first.
  await until(() => ends.length > 0, 'the hook was called');
  expect(ends).toEqual([{ agentKey: 'researcher', error: 'The run was aborted.' }]);
});

test('a delegation that ends while the reader lags behind is closed by an abort all the same', async () => {
  const boss = supervisor('lagging', { toolCalls: [to('researcher', 'Look')] });
  const ends: unknown[] = [];
  const controller = new AbortController();
  const run = await boss.stream(user('Go'), {
    abortSignal: controller.signal,
    delegation: { onComplete: async ({ agentKey }) => void ends.push(agentKey) },
  });
  // The reader stops at the first sub-agent event until the sub-agent has had time to end. Its
  // completion hook is then still held back by the reader, and the call still counts as a
  // delegation, so the abort has to report it, and just once.
  await read(run, async ({ type }) => {
    if (type !== 'tool-output') return;
    await until(() => gateway.seen({ body: { model: 'lagging-research' } }).length === 1, 'it is asked');
    await new Promise((done) => setTimeout(done, 50));
    controller.abort();
  });
  await until(() => ends.length > 0, 'the hook hears of it');
  expect(ends).toEqual(['researcher']);
});
