/*
 * Drives workflow runs through a started runtime, from `createRun` over `stream` or `start` to
 * suspension, restart, failure and cancellation, and compares the events, the stored snapshot and
 * a log kept outside the run. The sample workflow asks agents whose model requests go to one
 * gateway, which can be told to hang or to fail. Gateway and studio are shared by the tests, so a
 * test that waits for a request counts from the number seen before it began.
 */
import { expect, test } from 'vitest';
import { defineWorkflow, RequestContext, type StepContext, type StreamEvent, type Workflow } from '..';
import { read, startGateway, startStudio, until, user } from '../testing/studio';

const gateway = startGateway();
const studio = startStudio(gateway);

interface Plan {
  steps: string[];
}
interface Done {
  paths?: Record<string, string>;
}

/** Runs one agent after another, like the application's workflows, and keeps in its state which are done. */
function production(log: string[] = []): Workflow {
  return defineWorkflow({
    id: 'production',
    steps: [
      {
        id: 'prepare',
        // Keeps `steps` beside `count`, since this output is the next step's input and the loop
        // there reads the plan from it.
        execute: async ({ input }) => ({ ...(input as Plan), count: (input as Plan).steps.length }),
      },
      {
        id: 'work',
        async execute({ input, state, setState, runtime, writer, requestContext }: StepContext<Done>) {
          let paths = { ...state.paths };
          for (const step of (input as Plan).steps) {
            // A repetition starts `execute` from its top. With `one` already in the stored paths
            // and `two` interrupted, the loop passes over `one` and asks only `two` again.
            if (step in paths) continue;
            log.push(`${step} for ${requestContext.get('projectId')}`);
            await writer?.write({ kind: 'step', step });
            const agent = runtime.getAgent(step);
            const run = await agent?.stream(user('Work'));
            if (!run?.fullStream) throw new Error(`Agent not found: ${step}`);
            // Rejects when the agent fails or is interrupted, so the lines below are not reached
            // and the agent does not count as done.
            await writer?.pipe(run.fullStream);
            paths = { ...paths, [step]: (await run.answer()).text };
            // `setState` replaces the whole state, so the new object must carry the earlier paths
            // too. Storing after each agent is what lets a run go on in the middle of this step.
            await setState({ paths });
          }
          return { paths };
        },
      },
    ],
  });
}

/**
 * The agents' ids must match the names in the plan, because the step looks them up by these.
 */
function begin(log?: string[]): Workflow {
  const agents = ['one', 'two'].map((id) => studio.agent({ id }));
  return studio.start({ agents, workflows: [production(log)] }).getWorkflow('production') as Workflow;
}

const input: Plan = { steps: ['one', 'two'] };
const requestContext = () =>
  new RequestContext([
    ['projectId', 'p1'],
    ['tool', { not: 'stored' }],
  ]);
/**
 * Shortens events to words that can be compared: a start becomes `step-start prepare`, a written
 * chunk `step one`, a piece of an agent's answer `text`. Other output of agents is dropped, so the
 * lists do not depend on it.
 */
const kinds = (events: StreamEvent[]) =>
  events.flatMap(({ type, payload }) => {
    const output = payload.output as { type?: string; step?: string } | undefined;
    if (output) return output.step ? [`step ${output.step}`] : output.type === 'text-delta' ? ['text'] : [];
    return [`${type.replace('workflow-', '')} ${payload.id ?? ''}`.trim()];
  });
const atWork = (model: string, times: number) =>
  until(() => gateway.seen({ body: { model } }).length >= times, `${model} is at work`);

test('a run tells each step, and its snapshot which planned steps are done', async () => {
  const run = await begin().createRun({ resourceId: 'p1' });
  const { fullStream, runId } = await run.stream({ input, requestContext: requestContext() });
  expect(kinds(await read({ fullStream }))).toEqual([
    ...['step-start prepare', 'step-result prepare', 'step-start work'],
    ...['step one', 'text', 'step two', 'text', 'step-result work', 'finish'],
  ]);
  const key = { workflowName: 'production', runId };
  const snapshot = await studio.runtime.storage.workflows.loadWorkflowSnapshot(key);
  // The context mixes two sources: `paths` is a member of the state, while `prepare` and `work`
  // are outputs under their steps' ids.
  expect(snapshot).toMatchObject({
    status: 'success',
    context: { prepare: { count: 2 }, paths: { one: '好的。', two: '好的。' }, work: {} },
  });
  await expect(run.cancel()).rejects.toThrow('success');
  await expect(begin().restoreRun('nobody')).rejects.toThrow('Workflow run not found: nobody');
  // Unlike `restoreRun`, `createRun` takes an id that nothing is stored under and makes a new run,
  // which is still pending and so has nothing to cancel.
  const unknown = await begin().createRun({ runId: 'nobody' });
  await expect(unknown.cancel()).rejects.toThrow('pending');
});

test('a run that is suspended in its second step repeats only that, for the same reader', async () => {
  const log: string[] = [];
  const before = gateway.seen({ body: { model: 'two' } }).length;
  gateway.answer({ body: { model: 'two' } }, { hang: true });
  const run = await begin(log).createRun();
  // Not awaited: reading has to go on across the suspension, as the same stream later brings the
  // finish.
  const events = run.stream({ input, requestContext: requestContext() }).then(read);
  await atWork('two', before + 1);
  await run.suspend();
  await until(() => gateway.seen({ body: { model: 'two' } }).at(-1)?.hungUp === true, 'the agent is stopped');
  await expect(run.suspend()).rejects.toThrow('not running');
  // Empty, because the first reader still holds the open stream; a second one would split the
  // events between two readers.
  expect(await run.resume()).toEqual({});
  await expect(run.resume()).rejects.toThrow('running');
  expect(kinds(await events).at(-1)).toBe('finish');
  // `two` stands twice because it is logged before its agent is asked, and the first attempt was
  // interrupted after that.
  expect(log).toEqual(['one for p1', 'two for p1', 'two for p1']);
});

test.each([
  { end: 'closed', status: 'paused' },
  { end: 'killed', status: 'paused' },
  { end: 'closed after a suspension', status: 'suspended' },
])('a run goes on in its second step when the process was $end there', async ({ end, status }) => {
  const log: string[] = [];
  const before = gateway.seen({ body: { model: 'two' } }).length;
  gateway.answer({ body: { model: 'two' } }, { hang: true });
  const run = await begin().createRun({ resourceId: 'p1' });
  await run.stream({ input, requestContext: requestContext() });
  await atWork('two', before + 1);
  // Closing the runtime turns only a running run into a paused one, so a suspension made before it
  // keeps its status.
  if (status === 'suspended') await run.suspend();
  await studio.restart({ killed: end === 'killed' });
  const workflow = begin(log);
  const { runId } = run;
  const { workflows } = studio.runtime.storage;
  const snapshot = await workflows.loadWorkflowSnapshot({ workflowName: 'production', runId });
  expect(snapshot?.status).toBe(status);
  const restored = await workflow.createRun({ runId });
  // The restored run has no stream yet, so `resume` answers one, which then shows neither
  // `prepare` nor the agent `one`.
  const { fullStream } = await restored.resume();
  expect(kinds(await read({ fullStream }))).toEqual([
    'step-start work',
    'step two',
    'text',
    'step-result work',
    'finish',
  ]);
  expect(log).toEqual(['two for p1']);
});

test('a failed step makes the stream raise, and can be repeated', async () => {
  gateway.answer({ body: { model: 'one' } }, { status: 402, json: { error: { message: 'No credit' } } });
  const workflow = begin();
  const run = await workflow.createRun();
  const seen: StreamEvent[] = [];
  const { fullStream } = await run.stream({ input });
  await expect(read({ fullStream }, (event) => seen.push(event))).rejects.toThrow('HTTP 402: No credit');
  // The agent's error event is passed on before the step fails, but `kinds` drops it; the failed
  // run itself emits nothing more.
  expect(kinds(seen).at(-1)).toBe('step one');
  const again = await (await workflow.restoreRun(run.runId)).resume();
  expect(kinds(await read(again)).at(-1)).toBe('finish');
});

test('a step that sets its state twice loses neither change', async () => {
  const twice = defineWorkflow({
    id: 'twice',
    steps: [
      {
        id: 'only',
        async execute({ state, setState }: StepContext<Record<string, number>>) {
          // `state` is one object for the whole run, so the second spread already sees `a: 1` and
          // gives `{ a: 1, b: 2 }`. A copy from the start of the step would lose `a`.
          await setState({ ...state, a: 1, b: 1 });
          await setState({ ...state, b: 2 });
        },
      },
    ],
  });
  const run = await (studio.start({ workflows: [twice] }).getWorkflow('twice') as Workflow).createRun();
  await run.start({ input: {} });
  // A step that returns nothing is recorded as null, since JSON would leave out an undefined
  // member.
  expect(studio.memory.storage.loadSnapshot('twice', run.runId)?.snapshot.context).toEqual({
    a: 1,
    b: 2,
    only: null,
  });
});

test('a step that ignores its interruption does not count', async () => {
  let go: (() => void) | undefined;
  const told: string[] = [];
  const agent = studio.agent({ id: 'one' });
  const stubborn = defineWorkflow({
    id: 'stubborn',
    steps: [
      {
        id: 'only',
        async execute({ setState, writer }) {
          const finished = await agent.stream(user('Work'));
          await finished.answer();
          await new Promise<void>((done) => {
            go = done;
          });
          const late = {
            setState: () => setState({ done: true }),
            write: () => writer?.write({}),
            answer: () => finished.answer(),
            pipe: () => writer?.pipe(finished.fullStream as ReadableStream<StreamEvent>),
          };
          for (const [name, act] of Object.entries(late)) {
            await act()?.catch((error) => told.push(`${name}: ${error.name}`));
          }
          return 'done';
        },
      },
    ],
  });
  const workflow = studio.start({ workflows: [stubborn] }).getWorkflow('stubborn') as Workflow;
  const run = await workflow.createRun({ resourceId: 'p1' });
  const end = run.start({ input: {} });
  await until(() => go !== undefined, 'the step waits');
  // Awaited only after `go`: cancelling waits up to five seconds for the step to unwind, which it
  // cannot do before it is released. The signal is aborted by then, so the late calls are refused.
  const cancelled = run.cancel();
  go?.();
  await cancelled;
  expect(await end).toEqual({ status: 'canceled' });
  expect(told).toEqual(['setState', 'write', 'answer', 'pipe'].map((name) => `${name}: WorkflowInterrupted`));
  expect(studio.memory.storage.loadSnapshot('stubborn', run.runId)?.snapshot).toMatchObject({
    status: 'canceled',
    context: {},
  });
});

test('a step is not repeated before its interrupted attempt has come to an end', async () => {
  const log: string[] = [];
  const slow = defineWorkflow({
    id: 'slow',
    steps: [
      {
        id: 'only',
        async execute({ abortSignal }) {
          log.push('begin');
          // The repetition finds two entries and adds a third, so it returns at once instead of
          // waiting for an abort that will not come.
          if (log.length > 1) return;
          await new Promise((done) => abortSignal.addEventListener('abort', () => setTimeout(done, 20)));
          log.push('end');
        },
      },
    ],
  });
  const workflow = studio.start({ workflows: [slow] }).getWorkflow('slow') as Workflow;
  const run = await workflow.createRun();
  const { fullStream } = await run.stream({ input: {} });
  // Left unawaited so that `resume` meets the step while it still unwinds, 20 ms after the abort;
  // `end` must come before the second `begin`.
  void run.suspend();
  await run.resume();
  expect(kinds(await read({ fullStream })).at(-1)).toBe('finish');
  expect(log).toEqual(['begin', 'end', 'begin']);
});
