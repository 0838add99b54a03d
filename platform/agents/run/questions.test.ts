/*
 * Drives agents through questions to the user: approvals, refusals, tools that suspend, runs that
 * are given up, and runs that go on after a restart. Replies are queued by model name before a run
 * starts; the run is then read to its end, where the last event is the question, and its
 * `toolCallId` goes into the answer. Gateway, studio and the list `rendered` are shared, so tests
 * that look at stored runs take a new place in the memory, and tests that check `rendered` empty
 * it first. Agents used again after a restart come from a small function that builds them anew.
 */
import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import {
  AGENT_LOOP_WORKFLOW,
  AGENT_TABLES,
  type DelegationHooks,
  defineTool,
  RequestContext,
  type StreamEvent,
} from '..';
import { newPlace, outline, read, startGateway, startStudio, until, user } from '../testing/studio';

const gateway = startGateway();
const studio = startStudio(gateway);

/**
 * A run that has to wait ends its stream with the question. The cast spares the tests a check that
 * the last event carries a `toolCallId`; on an empty stream it would hide an undefined.
 */
const last = (events: StreamEvent[]) => events.at(-1) as StreamEvent & { payload: { toolCallId: string } };
/**
 * Reads the stored rows, not the runs parked in memory, so an empty list says nothing about
 * whether a run can still be answered.
 */
const waiting = (resource: string) => studio.memory.storage.listSnapshots(AGENT_LOOP_WORKFLOW, resource);

const rendered: string[] = [];
const render = defineTool({
  id: 'render',
  description: 'Renders a file',
  inputSchema: z.object({ file: z.string() }),
  requireApproval: true,
  // Notes the agent beside the file, so that a test sees who ran the tool as well as whether it
  // ran.
  execute: async ({ file }, { agent }) => {
    rendered.push(`${agent.agentId} ${file}`);
    return { success: true, file };
  },
});

const confirm = defineTool({
  id: 'confirm',
  description: 'Asks the user',
  inputSchema: z.object({ question: z.string() }),
  outputSchema: z.object({ ok: z.literal(true) }),
  // Has three ways through: without resume data it asks, with `yes: true` it finishes, and with
  // any other answer it asks again in a longer form. Even `{}` counts as an answer, because the
  // check is for truthiness.
  async execute({ question }, { agent }) {
    const { yes } = (agent.resumeData ?? {}) as { yes?: unknown };
    if (yes === true) return { ok: true as const };
    await agent.suspend({ question: agent.resumeData ? `${question} Yes or no?` : question });
    // The output schema admits nothing but `ok: true`, hence the cast. The tests see a suspended
    // call here, not this value.
    return { ok: false } as never;
  },
});

test.each([
  { answer: 'approve' as const, result: { success: true, file: 'a.mp4' }, done: ['editor a.mp4'] },
  { answer: 'decline' as const, result: { declined: true, text: expect.any(String) }, done: [] },
])('the user is asked for a sub-agent, and can $answer', async ({ answer, result, done }) => {
  const memory = newPlace();
  rendered.length = 0;
  gateway.chat.reply(
    { model: 'boss' },
    {
      text: 'I ask the editor.',
      toolCalls: [{ name: 'agent-videoEditor', arguments: { prompt: 'Render a.mp4' } }],
    },
    { text: 'All done.' },
  );
  // The sub-agent has its own queue under its own model name. Its second reply is used up once the
  // render call has a result, approved or declined.
  gateway.chat.reply(
    { model: 'editor' },
    { text: 'Rendering.', toolCalls: [{ name: 'render', arguments: { file: 'a.mp4' } }] },
    { text: 'That was it.' },
  );
  const editor = studio.agent({ id: 'editor', tools: { render } });
  // Only the boss gets `resumeSuspendedTools`: the run that is parked and stored is the outer one,
  // and the user answers the boss, not the editor.
  const boss = studio.agent({ id: 'boss', subAgents: { videoEditor: editor }, resumeSuspendedTools: true });

  const run = await boss.stream(user('Render it'), { memory });
  const asked = await read(run);
  // The marked lines come from the sub-agent. The approval itself stands unmarked at the end,
  // since it is the boss's own run that now waits.
  expect(outline(asked)).toEqual([
    'text I ask the editor.',
    'tool-call agent-videoEditor',
    '> text Rendering.',
    '> tool-call render',
    'tool-call-approval render',
  ]);
  expect(rendered).toEqual([]);
  const { toolCallId } = last(asked).payload;

  const reports: unknown[] = [];
  const options = {
    memory,
    delegation: {
      // `void` drops the new length that `push` returns, so the hook hands nothing back.
      onComplete: async ({ text, toolResults }: object & { text: string; toolResults: unknown }) =>
        void reports.push({ text, toolResults }),
    },
  };
  const goOn = await boss[answer]({ runId: run.runId, toolCallId }, options);
  const events = await read(goOn);
  // The result of the render call shows up twice: once for whoever answered the question, and once
  // within the sub-agent's marked events.
  expect(outline(events)).toEqual([
    'tool-result render',
    '> tool-result render',
    '> text That was it.',
    'tool-result agent-videoEditor',
    'text All done.',
    'finish',
  ]);
  expect(events[0]).toMatchObject({ runId: run.runId, payload: { toolCallId, result } });
  expect(rendered).toEqual(done);
  // A declined call reaches the hook as an error, although the sub-agent goes on and closes with
  // its text as usual.
  expect(reports).toEqual([
    {
      text: 'That was it.',
      toolResults: [expect.objectContaining({ toolCallId, result, isError: answer === 'decline' })],
    },
  ]);
  expect(waiting(memory.resource)).toEqual([]);
  // The answer has removed the run from memory and storage, so `findParked` finds no parking for
  // the same call and raises.
  await expect(boss.approve({ runId: run.runId, toolCallId })).rejects.toThrow(
    /unknown, or .* answered already/,
  );
});

test('two calls of one step are asked about one after the other', async () => {
  rendered.length = 0;
  // The second reply is a function that echoes the tool messages it was sent. The final text
  // therefore proves what the model was told about both calls.
  gateway.chat.reply(
    { model: 'maker' },
    {
      toolCalls: [
        { name: 'render', arguments: { file: 'one' } },
        { name: 'render', arguments: { file: 'two' } },
      ],
    },
    ({ messages }) => ({
      text: messages
        .filter(({ role }) => role === 'tool')
        .map(({ content }) => content)
        .join(),
    }),
  );
  // Without `resumeSuspendedTools` the run is kept in memory alone, and an answer has to name its
  // call.
  const maker = studio.agent({ id: 'maker', tools: { render } });
  const run = await maker.stream(user('Both'));
  const first = last(await read(run)).payload;
  const second = last(
    await read(await maker.decline({ runId: run.runId, toolCallId: first.toolCallId })),
  ).payload;
  expect(second).toMatchObject({ toolName: 'render', args: { file: 'two' } });
  expect(second.toolCallId).not.toBe(first.toolCallId);
  // The run still waits, but now for the second call. An answer with the old id must not be taken
  // for an approval of the new question.
  const stale = maker.approve({ runId: run.runId, toolCallId: first.toolCallId });
  await expect(stale).rejects.toThrow(/does not wait/);
  const end = await maker.approve({ runId: run.runId, toolCallId: second.toolCallId });
  // One result appears here, that of the approved call; the declined one was settled in the stream
  // before. The text still mentions it, since the model gets the results of both.
  expect(outline(await read(end))).toEqual([
    'tool-result render',
    expect.stringContaining('did not approve'),
    'finish',
  ]);
  expect(rendered).toEqual(['maker two']);
});

test.each([
  { answer: 'approve' as const, done: ['cutter one', 'cutter two', 'cutter three'] },
  { answer: 'decline' as const, done: ['cutter three'] },
])('one word is enough for calls that belong together: $answer', async ({ answer, done }) => {
  const memory = newPlace();
  rendered.length = 0;
  const heard: boolean[] = [];
  // The file with a question of its own stands between the two that share one, so the grouping
  // cannot rest on calls being neighbours.
  const files = ['one', 'three', 'two'];
  const toolCalls = files.map((file) => ({ name: 'render', arguments: { file } }));
  gateway.chat.reply({ model: 'cutter' }, { toolCalls });
  const tool = {
    ...render,
    // Calls for which this gives the same text are asked about together: `one` and `two` share
    // `film`, while undefined leaves `three` by itself.
    approvedWith: ({ file }: { file: string }) => (file === 'three' ? undefined : 'film'),
    onDecision: (isApproved: boolean) => void heard.push(isApproved),
  };
  const cutter = () => studio.agent({ id: 'cutter', tools: { tool }, resumeSuspendedTools: true });
  const { runId, ...run } = await cutter().stream(user('Cut'), { memory });
  const asked = last(await read({ runId, ...run })).payload;
  // The question is about the first call of the group and lists the rest under `others`. The call
  // for `three` is not mentioned yet.
  expect(asked).toMatchObject({
    args: { file: 'one' },
    others: [{ toolName: 'render', args: { file: 'two' } }],
  });

  // Also when it comes after the next start.
  await studio.restart();
  const next = await read(await cutter()[answer]({ runId, toolCallId: asked.toolCallId }, { memory }));
  const alone = last(next).payload;
  expect(alone).toMatchObject({ args: { file: 'three' } });
  expect(alone).not.toHaveProperty('others');
  await read(await cutter().approve({ runId, toolCallId: alone.toolCallId }, { memory }));
  // Both sides are sorted, so the test does not depend on the order in which the approved calls
  // ran.
  expect(rendered.toSorted()).toEqual(done.toSorted());
  // Three calls, but two decisions: the tool hears one for the group and one for `three`. After a
  // decline that makes `[false, true]`.
  expect(heard).toEqual([answer === 'approve', true]);
});

test('a question outlives the process, and the tool may ask again', async () => {
  const memory = newPlace();
  gateway.chat.reply(
    { model: 'host' },
    { text: 'One moment. ', toolCalls: [{ name: 'confirm', arguments: { question: 'Go on?' } }] },
    { text: 'Fine.' },
  );
  const host = () => studio.agent({ id: 'host', tools: { confirm }, resumeSuspendedTools: true });
  const run = await host().stream([{ role: 'system', content: 'Be kind.' }, ...user('Start')], { memory });
  const question = last(await read(run)).payload;
  expect(question).toMatchObject({ toolName: 'confirm', suspendPayload: { question: 'Go on?' } });

  await studio.restart();
  // Pins the stored form that `toSnapshot` builds: one entry under the id of the waiting call,
  // with the place in the memory nested below the stream state. Changing a key here changes what
  // readers of the table find.
  expect(waiting(memory.resource)).toEqual([
    expect.objectContaining({
      runId: run.runId,
      snapshot: expect.objectContaining({
        status: 'suspended',
        context: {
          [question.toolCallId]: {
            status: 'suspended',
            suspendPayload: {
              __agentId: 'host',
              __streamState: {
                messageList: { memoryInfo: { threadId: memory.thread, resourceId: memory.resource } },
              },
              toolCallId: question.toolCallId,
              toolName: 'confirm',
              toolCallSuspended: { question: 'Go on?' },
            },
          },
        },
      }),
    }),
  ]);

  const restored = host();
  // No call is named, which `findParked` accepts for an agent with `resumeSuspendedTools`. The
  // answer is not `true`, so the tool suspends once more under the same call id.
  const again = await restored.resume({ yes: 'perhaps' }, { runId: run.runId }, { memory });
  expect(last(await read(again)).payload).toMatchObject({
    toolCallId: question.toolCallId,
    suspendPayload: { question: 'Go on? Yes or no?' },
  });
  const texts: string[] = [];
  const end = await restored.resume(
    { yes: true },
    { runId: run.runId },
    { memory, onIteration: async ({ iteration, text }) => void texts.push(`${iteration}: ${text}`) },
  );
  const events = await read(end);
  expect(outline(events)).toEqual(['tool-result confirm', 'text Fine.', 'finish']);
  expect(events[0]?.payload.result).toEqual({ ok: true });
  // The count and the reply both carry on from before the restart: the first report comes when the
  // step with the question is finally settled, and the second has the whole text so far.
  expect(texts).toEqual(['1: One moment. ', '2: One moment. Fine.']);
  // The agent's instructions and the caller's system message arrive as one message. After the
  // user's message follow the step with its call and the result.
  expect(gateway.requests.at(-1)?.json).toMatchObject({
    messages: [{ role: 'system', content: 'You are host.\n\nBe kind.' }, { content: 'Start' }, {}, {}],
  });
  expect(waiting(memory.resource)).toEqual([]);
  // The first entry is the user's message; the second is the step that asked. It was remembered
  // while its call was open and must now show the call as ended.
  const [, step] = studio.memory.recall(memory.thread);
  expect(step?.calls?.[0]?.phase).toMatchObject({ at: 'end', output: '{"ok":true}' });
});

test('whoever lists many runs reads little of each, and whoever answers one finds it whole', async () => {
  const memory = newPlace();
  // Five letters 40,000 times make 200,000, ten times what the list may hold below.
  const args = { file: 'word '.repeat(40_000) };
  const toolCalls = [{ name: 'render', arguments: args }];
  gateway.chat.reply({ model: 'bulky' }, { toolCalls, stream: { letters: 50_000 } });
  const bulky = () => studio.agent({ id: 'bulky', tools: { render }, resumeSuspendedTools: true });
  const { runId, ...run } = await bulky().stream(user('Start'), { memory });
  await read({ runId, ...run });
  await studio.restart();
  // The list reads snapshots, where `toSnapshot` has shortened the arguments. `waitingRun`
  // restores the separately stored state, which keeps them whole.
  expect(JSON.stringify(waiting(memory.resource)).length).toBeLessThan(20_000);
  expect(bulky().waitingRun(runId)?.question.payload.args).toEqual(args);
});

// Both values are SQL literals that go into the statement as they stand: a state that is missing,
// and a text that is not complete JSON.
test.each(['NULL', "'{'"])(
  'a stored run whose state is %s is found by nobody, and can be given up',
  async (state) => {
    const memory = newPlace();
    gateway.chat.reply(
      { model: 'torn' },
      { toolCalls: [{ name: 'confirm', arguments: { question: 'Go?' } }] },
    );
    const torn = () => studio.agent({ id: 'torn', tools: { confirm }, resumeSuspendedTools: true });
    const run = await torn().stream(user('Start'), { memory });
    await read(run);
    await studio.restart();
    // There is no WHERE, so rows left behind by earlier tests lose their state as well.
    studio.database.execute(`UPDATE ${AGENT_TABLES.snapshots} SET state = ${state}`);
    await expect(torn().resume({}, { runId: run.runId })).rejects.toThrow('unknown');
    // The failed answer leaves the row in place. It takes `giveUp` to remove it, and that answers
    // false because no run could be restored.
    expect(waiting(memory.resource)).toHaveLength(1);
    expect(await torn().giveUp(run.runId)).toBe(false);
    expect(waiting(memory.resource)).toEqual([]);
  },
);

test('on a full disk the user is asked all the same', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const limit = (pages: number) => studio.database.execute(`PRAGMA max_page_count = ${pages}`);
  // Seven letters 20,000 times, 140,000 in all, so that the snapshot cannot fit into space the
  // database already has.
  const toolCalls = [{ name: 'confirm', arguments: { question: 'Go on? '.repeat(20_000) } }];
  gateway.chat.reply({ model: 'crowded' }, { toolCalls, stream: { letters: 50_000 } }, { text: 'Fine.' });
  const crowded = studio.agent({ id: 'crowded', tools: { confirm }, resumeSuspendedTools: true });
  const memory = newPlace();
  // SQLite takes the present size when it is asked for less.
  limit(1);
  const run = await crowded.stream(user('Start'), { memory });
  expect(last(await read(run)).type).toBe('tool-call-suspended');
  // Storing has failed, yet `park` goes on to keep the run in memory, which is where the answer
  // below finds it.
  expect(waiting(memory.resource)).toEqual([]);
  const end = await crowded.resume({ yes: true }, { runId: run.runId }, { memory });
  expect(outline(await read(end)).at(-1)).toBe('finish');
  // The database serves the tests that follow, so they need room to grow again.
  limit(1_000_000);
  log.mockRestore();
});

test('an answer that the end of the program cuts short leaves the question waiting', async () => {
  const memory = newPlace();
  gateway.chat.reply({ model: 'late' }, { toolCalls: [{ name: 'confirm', arguments: { question: 'Go?' } }] });
  let restarted: Promise<void> | undefined;
  let answered = false;
  // Building the instructions is used as a way into the middle of `resume`: once `answered` is
  // set, the restart begins while the answer is being taken up.
  const instructions = () => {
    if (answered) restarted = studio.restart();
    return 'Ask.';
  };
  const late = studio.agent({ id: 'late', instructions, tools: { confirm }, resumeSuspendedTools: true });
  const run = await late.stream(user('Start'), { memory });
  await read(run);
  answered = true;
  await expect(late.resume({ yes: true }, { runId: run.runId }, { memory })).rejects.toThrow('closing');
  // Storage is read again only when the restart is complete. The row must have outlasted it, or
  // the question would be lost with the answer.
  await restarted;
  expect(waiting(memory.resource)).toHaveLength(1);
});

test('a sub-agent that waits for two approvals goes on after a restart', async () => {
  const memory = newPlace();
  rendered.length = 0;
  const toolCalls = [{ name: 'agent-videoEditor', arguments: { prompt: 'Render x' } }];
  gateway.chat.reply({ model: 'chief' }, { toolCalls }, { text: 'Done.' });
  gateway.chat.reply(
    { model: 'cutter' },
    { toolCalls: ['x', 'y'].map((file) => ({ name: 'render', arguments: { file } })) },
    { text: 'Ok.' },
  );
  const chief = () => {
    const cutter = studio.agent({ id: 'cutter', tools: { render } });
    return studio.agent({ id: 'chief', subAgents: { videoEditor: cutter }, resumeSuspendedTools: true });
  };
  // One value is a text and one an object. Only the text comes back with the stored run.
  const requestContext = new RequestContext([
    ['episodeId', 'e1'],
    ['tool', { not: 'stored' }],
  ]);
  const run = await chief().stream(user('Go'), { memory, requestContext });
  const { toolCallId } = last(await read(run)).payload;
  await studio.restart();
  // Both open calls have their entry in the snapshot, although the user has been asked about the
  // first one alone.
  const steps = Object.values(waiting(memory.resource)[0]?.snapshot.context ?? {});
  expect(steps).toMatchObject(
    ['x', 'y'].map((file) => ({ suspendPayload: { requireToolApproval: { args: { file } } } })),
  );

  // Whoever restores the run may know no more than that it waits: the approval is then asked again.
  const payload = { toolCallId, toolName: 'render', args: { file: 'x' }, askedBy: 'videoEditor' };
  // `askedBy` is the key under which the sub-agent was given to the chief, not its id, which is
  // `cutter`.
  const question = { type: 'tool-call-approval', runId: run.runId, payload };
  const stored = { runId: run.runId, requestContext: { episodeId: 'e1' }, question };
  expect(chief().waitingRun(run.runId)).toEqual(stored);
  const told: string[] = [];
  const delegation: DelegationHooks = {
    onStart: async () => ({ proceed: true }),
    onResume: async ({ agentKey, prompt, restored }) => void told.push(`${agentKey}: ${prompt} ${restored}`),
    onComplete: async ({ agentKey }) => void told.push(`${agentKey} ends`),
  };
  const restoredContext = new RequestContext([['stageId', 'topic']]);
  const options = { memory, delegation, requestContext: restoredContext };
  // A plain `resume` passes `findParked` even for an approval, but it approves nothing: the sole
  // event is the same question again.
  const asked = await read(await chief().resume({}, { runId: run.runId }, options));
  expect(asked).toEqual([question]);
  // The stored texts are added to the context object that the caller passed in, beside what it
  // already held.
  expect(restoredContext.texts()).toEqual({ stageId: 'topic', episodeId: 'e1' });
  const approve = async (id: string) =>
    read(await chief().approve({ runId: run.runId, toolCallId: id }, options));
  // Works from the inside out: approving `x` ends with the question for `y`, whose id the outer
  // call then approves.
  const events = await approve(last(await approve(toolCallId)).payload.toolCallId);
  expect(outline(events).slice(-3)).toEqual(['tool-result agent-videoEditor', 'text Done.', 'finish']);
  expect(rendered).toEqual(['cutter x', 'cutter y']);
  // Three answers, three resumptions. Just the first one fetched the run from storage; it was then
  // parked in memory for the two approvals.
  const resumed = [true, false, false].map((restored) => `videoEditor: Render x ${restored}`);
  expect(told).toEqual([...resumed, 'videoEditor ends']);
});

test.each(['in the same process', 'after a restart'])(
  'a question that is given up %s leaves what was done in the memory',
  async (when) => {
    const memory = newPlace();
    rendered.length = 0;
    gateway.chat.reply(
      { model: 'planner' },
      {
        text: 'First I look, then I ask.',
        toolCalls: [{ name: 'agent-helper', arguments: { prompt: 'Ask' } }],
      },
    );
    gateway.chat.reply(
      { model: 'asker' },
      { toolCalls: [{ name: 'confirm', arguments: { question: 'Go?' } }] },
    );
    const planner = () => {
      const helper = studio.agent({ id: 'asker', tools: { confirm } });
      return studio.agent({ id: 'planner', subAgents: { helper }, resumeSuspendedTools: true });
    };
    const told: string[] = [];
    const delegation: DelegationHooks = {
      onResume: async ({ restored }) => void told.push(`restored ${restored}`),
      onComplete: async ({ error }) => void told.push(String(error?.message)),
    };
    const run = await planner().stream(user('Plan'), { memory, delegation });
    await read(run);
    if (when === 'after a restart') await studio.restart();
    // The first call finds the run and drops it; the second finds nothing and answers false.
    expect(await planner().giveUp(run.runId, { delegation })).toBe(true);
    expect(await planner().giveUp(run.runId)).toBe(false);
    expect(planner().waitingRun(run.runId)).toBeUndefined();
    expect(waiting(memory.resource)).toEqual([]);
    // The hook may hear of the end after `giveUp` has returned, so the test waits for its message.
    await until(() => told.at(-1) === 'The run was aborted.', 'the hook is told');
    expect(told.slice(0, -1)).toEqual(when === 'after a restart' ? ['restored true'] : []);

    await read(await planner().stream(user('And?'), { memory }));
    // Without the system message, the next turn shows the model the old request, the text written
    // before the question, and a result that calls the delegation interrupted.
    expect(gateway.asked('planner').at(-1)?.messages.slice(1)).toMatchObject([
      { content: 'Plan' },
      { content: 'First I look, then I ask.' },
      { content: expect.stringContaining('interrupted') },
      { content: 'And?' },
    ]);
  },
);

test.each([
  { questions: 'approve' as const, render: '{"success":true,"file":"x"}' },
  { questions: 'decline' as const, render: expect.stringContaining('"declined":true') },
])('where nobody can answer, "$questions" does', async ({ questions, render: rendering }) => {
  const toolCalls = [
    { name: 'confirm', arguments: { question: 'Well?' } },
    { name: 'render', arguments: { file: 'x' } },
  ];
  gateway.chat.reply({ model: 'robot' }, { toolCalls }, { text: 'End' });
  const robot = studio.agent({ id: 'robot', tools: { confirm, render } });
  expect(outline(await read(await robot.stream(user('Go'), { questions }))).at(-1)).toBe('finish');
  const { messages } = gateway.requests.at(-1)!.json as { messages: { content: string }[] };
  // The last two messages are the results in the order of the calls. The question from `confirm`
  // gets the same reply in both cases, since an approval cannot stand in for an answer.
  expect(messages.slice(-2).map(({ content }) => content)).toEqual([
    expect.stringContaining('nobody is there to answer'),
    rendering,
  ]);
});

test('nobody but the user lets an outside server do what it has to ask for', async () => {
  rendered.length = 0;
  // The same tool but for its id and `server`, so running it would leave `maker publish` in the
  // list.
  const publish = { ...render, id: 'publish', server: 'browser' };
  const toolCalls = ['publish', 'render'].map((name) => ({ name, arguments: { file: name } }));
  gateway.chat.reply({ model: 'maker' }, { toolCalls }, { text: 'End' });
  const maker = studio.agent({ id: 'maker', tools: { render } });
  await read(await maker.stream(user('Go'), { questions: 'approve', toolsets: { mcp: { publish } } }));
  expect(rendered).toEqual(['maker render']);
});

test('a tool that looks at what others have done waits for the calls before it, approved ones too', async () => {
  rendered.length = 0;
  const look = defineTool({
    id: 'look',
    description: 'Looks at the last file',
    inputSchema: z.object({}),
    runsInOrder: true,
    // The answer gives the order away: `nothing` if it ran before the first render had finished,
    // `inspector b` if the later call had overtaken it.
    execute: async () => rendered.at(-1) ?? 'nothing',
  });
  const calls = [
    { name: 'render', arguments: { file: 'a' } },
    { name: 'look', arguments: {} },
    { name: 'render', arguments: { file: 'b' } },
  ];
  gateway.chat.reply({ model: 'inspector' }, { toolCalls: calls }, { text: 'Seen.' });
  const inspector = studio.agent({ id: 'inspector', tools: { render, look } });
  const events = await read(await inspector.stream(user('Go'), { questions: 'approve' }));
  const seen = events.find(({ type, payload }) => type === 'tool-result' && payload.toolName === 'look');
  expect(seen?.payload.result).toBe('inspector a');
});
