/*
 * Runs workflows through the dispatch tool and checks what a window hears, what the chats keep and
 * what the index records. The runtime is a real one on an in-memory database, while the index is a
 * plain map. Each test that lets a run get going first assigns `work`, the body of the workflow's
 * single step, then calls `start`. What that body writes to its stream comes back as task events
 * in `told`, as messages in the stage chats and as statuses in `rows`. Events arrive after `start`
 * has answered, so tests wait for them before they compare.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { WorkflowTaskEvent } from '../../../common/workflow';
import {
  type AgentRuntime,
  createAgentRuntime,
  createAgentStorage,
  createMemory,
  defineWorkflow,
  RequestContext,
  type StepContext,
  type ToolContext,
} from '../../../platform/agents';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { buildMemoryOptions, openMemoryDatabase } from '../../memory';
import { createDispatchWorkflowTool } from '../../tools';
import { ChatService } from '../sessions/ChatService';
import { dispatchWorkflow } from './dispatchWorkflow';
import { STEP_START_KIND } from './mapWorkflowStreamEvent';
import { reconcileWorkflowRuns } from './reconcileWorkflowRuns';
import type { WorkflowRunIndexEntry } from './WorkflowIndex';
import { WorkflowRelays } from './WorkflowRelays';

/**
 * Shared by the chat service and the runtime's memory, so both work on the same tables.
 */
const database = openMemoryDatabase(':memory:');
const rows = new Map<string, WorkflowRunIndexEntry>();
const index = {
  create: (entry: WorkflowRunIndexEntry) => void rows.set(entry.id, entry),
  updateStatus: (id: string, status: WorkflowRunIndexEntry['status']) => {
    // Puts a new object in place of the old one, so an entry read earlier keeps its former status.
    rows.set(id, { ...rows.get(id)!, status });
  },
  listByProject: () => [...rows.values()],
};
let runtime: AgentRuntime;
let told: string[];
/**
 * Looked up when the step executes, so a test can set it long after the runtime was built.
 */
let work: (step: StepContext<object>) => Promise<unknown>;

const tell = (channel: string, payload: unknown) => {
  if (channel !== 'workflow:onTaskUpdate') return;
  const { stepId, taskType, status, error } = payload as WorkflowTaskEvent;
  // An event without an error gives three words, as in "research researcher running"; with one,
  // its text follows.
  told.push([stepId, taskType, status, error].filter(Boolean).join(' '));
};
const chat = new ChatService(database, tell);
const relays = new WorkflowRelays({
  workflowMessages: chat.workflowMessages,
  index,
  send: tell,
});

beforeAll(async () => {
  useFreshHome();
  await makeProject({ id: 'p', pipelineKind: 'article' });
  // No agents are registered: the agent ids in the plan are mere labels here, and no model is
  // called.
  runtime = createAgentRuntime({
    agents: {},
    tools: {},
    memory: createMemory({
      storage: createAgentStorage({ db: database, id: 'workflows' }),
      options: buildMemoryOptions(),
    }),
    workflows: {
      article: defineWorkflow({
        id: 'article',
        steps: [{ id: 'execute-article-steps', execute: (step) => work(step) }],
      }),
    },
  });
});
beforeEach(() => {
  told = [];
  rows.clear();
});
afterAll(() => runtime.shutdown());

/**
 * Asks the runtime for the workflow at each dispatch, so a spy on `getWorkflow` set later still
 * takes effect.
 */
const dispatch = createDispatchWorkflowTool((plan, options) =>
  dispatchWorkflow({ getWorkflow: (id) => runtime.getWorkflow(id), index, relays }, plan, options),
);
/**
 * The project here wins over the "another" that `start` passes as an argument: runs are found
 * under "p".
 */
const context = {
  requestContext: new RequestContext([
    ['projectId', 'p'],
    ['stageId', 'topic'],
  ]),
} as ToolContext;
const start = (workflowId = 'article') => {
  const steps = [
    { stepId: 'research', agentId: 'researcher', prompt: '', dependsOn: [] },
    { stepId: 'script', agentId: 'viral-writer', prompt: '', dependsOn: [] },
  ];
  return dispatch.execute({ workflowId, projectId: 'another', topic: 'tea', steps }, context);
};
/**
 * One workflow step plays all the steps of the plan; this marker tells to which of them the
 * following output belongs.
 */
const begin = ({ writer }: StepContext<object>, stepId: string, agentId: string) =>
  writer!.write({ kind: STEP_START_KIND, stepId, agentId });
const say = ({ writer }: StepContext<object>, text: string) =>
  writer!.write({ type: 'text-delta', payload: { text } });
/**
 * An empty list fails the match too, so this keeps polling until the run's closing event is the
 * last one.
 */
const ended = () => vi.waitFor(() => expect(told.at(-1)).toMatch(/^__workflow__/));

test('each step of a run has a message in the chat of its stage', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  work = async (step) => {
    // Written before any step has begun, so it must show up in neither history below.
    await say(step, 'heard by nobody');
    await begin(step, 'research', 'researcher');
    await say(step, 'facts');
    await begin(step, 'script', 'viral-writer');
    await say(step, 'a text');
    await step.setState({ research: 'research.md' });
    return { script: 'script.md' };
  };
  const answer = await start();
  expect(answer).toMatchObject({ success: true, message: expect.stringContaining('research → script') });
  await ended();
  // The first two events announce the plan. Then the marker of "research" reports it running
  // again, and the marker of "script" first completes "research".
  expect(told).toEqual([
    'research researcher running',
    'script viral-writer queued',
    'research researcher running',
    'research researcher completed',
    'script viral-writer running',
    'script viral-writer completed',
    '__workflow__ __workflow__ completed',
  ]);
  const { research, script } = await chat.sessions.getProjectHistories('p', ['research', 'script']);
  expect([research, script]).toMatchObject([[{ content: 'facts' }], [{ content: 'a text' }]]);

  // Of the two outputs only this file is put on disk, and one of two steps counts as completed.
  putFile('p', 'research.md', 'facts');
  const summaries = await reconcileWorkflowRuns({ index, snapshots: runtime.storage.workflows }, 'p');
  expect(summaries).toMatchObject([
    { id: answer.runId, status: 'completed', stepCount: 2, completedSteps: 1 },
  ]);
});

// A run still "running" in the index takes the status of its stored state; one that has ended
// there keeps its own.
test.each([
  ['running', 'running', 'running'],
  // The disk had room for the end of the run, but not for its state.
  ['failed', 'running', 'failed'],
  ['running', 'suspended', 'suspended'],
  ['canceled', 'running', 'canceled'],
] as const)('a run that is %s by the index and %s by its own state is %s', async (status, stored, told) => {
  const row = {
    id: 'r',
    workflowId: 'article',
    projectId: 'p',
    status,
    plan: '',
    createdAt: 0,
    updatedAt: 0,
  };
  const snapshots = { loadWorkflowSnapshot: async () => ({ status: stored, context: {} }) };
  const [run] = await reconcileWorkflowRuns(
    { index: { listByProject: () => [row] }, snapshots: snapshots as never },
    'p',
  );
  // `told` is the third column of the table here, not the list of events above.
  expect(run?.status).toBe(told);
});

test('a cancelled run is no completed one', async () => {
  work = async (step) => {
    await begin(step, 'research', 'researcher');
    await step.writer!.write({ type: 'gateway-wait', payload: { message: 'Overloaded' } });
    // Settles by abort alone, so the run stays active long enough to be inspected.
    await new Promise((_, reject) =>
      step.abortSignal.addEventListener('abort', () => reject(new Error('stop'))),
    );
  };
  const { runId } = await start();
  await vi.waitFor(() =>
    expect(relays.listActive('p', 'topic')).toMatchObject([
      {
        runId,
        activeStepId: 'research',
        messages: [{ stage: 'research', gatewayTrouble: { reason: 'Overloaded' } }],
      },
    ]),
  );
  await (await runtime.getWorkflow('article')!.restoreRun(runId)).cancel();
  await ended();
  // The window hears "failed" with a reason for a cancelled run; only the index tells "canceled"
  // apart.
  expect(told.slice(-2)).toEqual([
    expect.stringMatching(/^research researcher failed .+/),
    expect.stringMatching(/^__workflow__ __workflow__ failed .+/),
  ]);
  expect(rows.get(runId)!.status).toBe('canceled');
  await vi.waitFor(() => expect(relays.listActive('p', 'topic')).toEqual([]));
});

test('a failed step ends the run, and one that never starts leaves nothing running', async () => {
  work = async (step) => {
    await begin(step, 'research', 'researcher');
    throw new Error('no credit');
  };
  const { runId } = await start();
  await ended();
  expect(told.slice(-2)).toEqual([
    'research researcher failed no credit',
    '__workflow__ __workflow__ failed no credit',
  ]);
  expect(rows.get(runId)!.status).toBe('failed');

  // Replaces the next lookup only: a run is created, but its stream rejects before any output.
  vi.spyOn(runtime, 'getWorkflow').mockReturnValueOnce({
    createRun: async () => ({ runId: 'x', stream: () => Promise.reject(new Error('full')) }),
  } as never);
  expect(await start()).toEqual({ success: false, message: 'full' });
  expect([rows.get('x')!.status, told.at(-1)]).toEqual(['failed', 'research researcher failed full']);
  expect(await start('video-production-generate')).toMatchObject({ success: false });
  // The failed run and "x" have rows; the dispatch of the unregistered workflow added none.
  expect(rows.size).toBe(2);
});
