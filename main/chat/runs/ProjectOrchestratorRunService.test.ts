/*
 * Drives the orchestrator's run queue through its own methods and the registered chat handlers,
 * over a real chat store and agent memory in a temporary database; the supervisor is scripted. A
 * test enqueues a message, waits until the scripted run appears under its stream id, uses the
 * callbacks that the service handed to that run, and settles it with `end` or by aborting its
 * signal. What came of it is read from the project's state, the stored history, the sent payloads
 * and the finished events. The module's variables hold the current process and are set before each
 * test; `startProcess` needs `database` and `memory` to exist, and a second call to it plays a
 * restart over the same data.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { PendingGate, SupervisorSuspendRequest, SuspendedRun } from '../../../common/chat';
import { createAgentStorage, createMemory, type Memory } from '../../../platform/agents';
import type { Database } from '../../../platform/database';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { buildMemoryOptions, openMemoryDatabase } from '../../memory';
import { readProjectById } from '../../projects';
import type { ChatServices } from '../requests/ChatServices';
import { registerChatHandlers } from '../requests/registerChatHandlers';
import { ChatService } from '../sessions/ChatService';
import type {
  LiveRun,
  Supervisor,
  SupervisorResumption,
  SupervisorRunCallbacks,
  SupervisorStreamResult,
} from '../supervisor/types';
import { setForegroundProject } from './foregroundProject';
import { type OrchestratorRunRequest, ProjectOrchestratorRunService } from './ProjectOrchestratorRunService';

/**
 * A test's hold on one run: the service's own callbacks, the decisions written into the reply, and
 * the switch that ends it.
 */
interface Played {
  callbacks: SupervisorRunCallbacks;
  decisions: string[];
  end(result?: Partial<SupervisorStreamResult>): void;
}

/** Runs that do what the test says, and write their reply at their end as the real ones do. */
class ScriptedSupervisor implements Supervisor {
  /**
   * Entries stay after a run has ended, so `has` tells whether a stream ever reached the
   * supervisor. A second run of the same stream replaces the first.
   */
  readonly runs = new Map<string, Played>();
  readonly resumed: SupervisorResumption[] = [];
  /**
   * Stands for the suspended runs in storage. When a run ends as `suspended`, the service looks it
   * up here by its run id, so it has to be in place before that end.
   */
  waiting: SuspendedRun[] = [];

  constructor(private readonly chat: ChatService) {}

  run(turn: Parameters<Supervisor['run']>[0], callbacks: SupervisorRunCallbacks) {
    return this.play(turn, callbacks);
  }

  resume(resumption: SupervisorResumption, callbacks: SupervisorRunCallbacks) {
    this.resumed.push(resumption);
    this.waiting = this.waiting.filter(({ runId }) => runId !== resumption.run.runId);
    // The stored run gives the project and stage, the resumption gives the stream and the reply:
    // the resumed run writes on in the reply it is handed.
    return this.play({ ...resumption.run, ...resumption }, callbacks);
  }

  async listSuspended(projectId: string) {
    return this.waiting.filter((run) => run.projectId === projectId);
  }

  private async play(
    place: { projectId: string; stageId: string; streamId: string; assistantMessageId: string },
    callbacks: SupervisorRunCallbacks,
  ): Promise<SupervisorStreamResult> {
    const { projectId, stageId, streamId, assistantMessageId: id } = place;
    // Derived from the stream, so a test knows it beforehand: stream `one` runs as `run-of-one`,
    // the id that `question` carries.
    const runId = `run-of-${streamId}`;
    const decisions: string[] = [];
    const live: LiveRun = {
      runId,
      threadId: '',
      reply: { parts: [], text: '' },
      // Keeps the text alone; the subject that the service passes as second argument is dropped.
      addDecision: async (text) => void decisions.push(text),
    };
    // The executor runs at once, so the run is registered and `onStarted` is called before `play`
    // first yields. The first settlement counts: an `end` after an abort changes nothing.
    const result = await new Promise<SupervisorStreamResult>((resolve) => {
      this.runs.set(streamId, {
        callbacks,
        decisions,
        // The given result is spread last, so a bare `end()` means completed, and a test can
        // override each field, the run id included.
        end: (result) => resolve({ runId, status: 'completed', message: '', ...result }),
      });
      // A signal that is already aborted would not fire this listener. The service checks for that
      // before it calls the supervisor.
      callbacks.signal.addEventListener('abort', () => resolve({ runId, status: 'aborted', message: '' }));
      callbacks.onStarted?.(live);
    });
    // Written before the result goes back, so the service finds a reply with text when it settles
    // the end of the run.
    this.chat.sessions.upsertMessageInSession(projectId, stageId, {
      id,
      role: 'assistant',
      content: `reply of ${streamId}`,
      timestamp: new Date().toISOString(),
      isInterrupted: result.status === 'aborted',
      workflowAgentId: 'orchestrator',
    });
    return result;
  }
}

let database: Database;
let memory: Memory;
let supervisor: ScriptedSupervisor;
let services: ChatServices;
let sent: { channel: string; payload: object }[];
let finished: string[];
/**
 * Made once for all tests, so its calls add up until `mockClear`. The service calls it for ended
 * runs too, not only for questions that are given up.
 */
const givenUp = vi.fn(async (_runId: string) => true);

/** What a process builds at its start, over the same database. */
function startProcess(waiting: SuspendedRun[] = []): void {
  sent = [];
  finished = [];
  // The copy keeps each payload as it was when sent, whatever happens to the object later.
  const send = (channel: string, payload: unknown) =>
    void sent.push({ channel, payload: structuredClone(payload as object) });
  const chat = new ChatService(database, send);
  supervisor = new ScriptedSupervisor(chat);
  supervisor.waiting = waiting;
  const runs = new ProjectOrchestratorRunService({
    supervisor,
    replies: chat.replies,
    send,
    listWaitingProjects: async () => waiting.map(({ projectId }) => projectId),
    giveUp: givenUp,
  });
  runs.onRunFinished(({ streamId, outcome }) => void finished.push(`${streamId} ${outcome}`));
  const directChats = { abort: () => {}, answerApproval: () => false, endChatsOf: async () => {} };
  services = { chat, runs, directChats, memory } as unknown as ChatServices;
  // Tests that ask after a restart depend on this putting the new services behind the channels in
  // place of the earlier ones.
  registerChatHandlers(services);
}

beforeEach(async () => {
  useFreshHome();
  // Each test has a database of its own, while `startProcess` opens none: that is why history
  // outlives a restart within a test.
  database = openMemoryDatabase(join(mkdtempSync(join(tmpdir(), 'runs-')), 'memory.db'));
  const storage = createAgentStorage({ db: database, id: 'runs' });
  memory = createMemory({ storage, options: buildMemoryOptions() });
  await makeProject({ id: 'a' });
  startProcess();
  // Vitest calls a function returned from `beforeEach` once the test is over.
  return () => database.close();
});

/**
 * Both message ids carry project and stream, as in `question-a-one` and `reply-a-one`, so tests
 * can name them without asking for them.
 */
const request = (projectId: string, streamId: string): OrchestratorRunRequest => ({
  projectId,
  stageId: 'topic',
  streamId,
  userMessageId: `question-${projectId}-${streamId}`,
  assistantMessageId: `reply-${projectId}-${streamId}`,
  message: `make ${streamId}`,
});
/**
 * Answers true when the message has to wait and false when it starts at once. A refused message
 * throws right here, not later.
 */
const say = (projectId: string, streamId: string) =>
  services.runs.enqueue(request(projectId, streamId)).queued;
/**
 * Needed even for a message that starts at once, because the service calls the supervisor only in
 * a later microtask. A missing entry has to throw, or `waitFor` would take `undefined` for
 * success.
 */
const played = (streamId: string) => vi.waitFor(() => supervisor.runs.get(streamId) ?? raise());
/**
 * The phase alone is not enough: while messages are being taken back, a queue can stand there with
 * no run.
 */
const idle = (projectId: string) =>
  vi.waitFor(() =>
    expect(services.runs.getState(projectId)).toMatchObject({ phase: 'idle', queueLength: 0 }),
  );
/**
 * One line for each message, with empty parts left out: a stored reply `reply-a-two` without text
 * that is queued becomes `reply-two: queued`.
 */
const history = async (projectId: string) =>
  (await services.chat.sessions.getHistory(projectId, 'topic')).map(
    ({ id, content, isInterrupted, orchestratorQueueStatus }) =>
      [id.replace(`-${projectId}`, ''), content, isInterrupted && 'interrupted', orchestratorQueueStatus]
        .filter(Boolean)
        .join(': '),
  );
const raise = (): never => {
  throw new Error('not yet');
};

const question: Omit<SupervisorSuspendRequest, 'streamId'> = {
  projectId: 'a',
  stageId: 'topic',
  runId: 'run-of-one',
  toolCallId: 'call',
  toolName: 'confirm_creative_choices',
  suspendPayload: { message: 'which?' },
};
const approval = { ...question, toolName: 'workspace_edit_file', args: '{}' };
/**
 * The service names the stream of a stored run after its run id, so this one is reached as
 * `resume-old`.
 */
const suspended: SuspendedRun = {
  runId: 'old',
  projectId: 'a',
  stageId: 'topic',
  threadId: 'a/topic',
  toolCalls: [{ toolCallId: 'call', toolName: 'confirm_creative_choices', suspendPayload: {} }],
  createdAt: 0,
};

test('projects work side by side, and each one message after the other', async () => {
  // Each project has its own queue: the first message of `a` and of `b` start at once, and only
  // the second one of `a` waits.
  expect([say('a', 'one'), say('b', 'other'), say('a', 'two')]).toEqual([false, false, true]);
  const [one] = [await played('one'), await played('other')];
  expect(services.runs.getState('a')).toMatchObject({
    phase: 'running',
    queueLength: 1,
    activeRunId: 'run-of-one',
  });
  expect(await history('a')).toEqual([
    'question-one: make one',
    'reply-one',
    'question-two: make two',
    'reply-two: queued',
  ]);

  // With `b` in front, the text chunk of `a` is held back, while `error`, `warning` and `done` go
  // out for any project.
  setForegroundProject('b');
  one.callbacks.sendChunk({ type: 'text', content: 'unseen' });
  one.end();
  (await played('two')).end({ status: 'failed', error: 'no gateway' });
  await idle('a');
  expect(services.runs.getState('b').phase).toBe('running');
  expect(await history('a')).toContain('reply-two: reply of two');
  expect(finished).toEqual(['one completed', 'two failed']);
  const chunks = sent.flatMap(({ channel, payload }) => (channel === 'chat:streamMessage' ? [payload] : []));
  // Matching an array also compares its length, so this proves that `unseen` was not sent. A
  // failed run closes with two chunks, the error and then `done`.
  expect(chunks).toMatchObject([
    { streamId: 'one', chunk: { type: 'done' } },
    { streamId: 'two', chunk: { type: 'error', content: 'no gateway' } },
    { streamId: 'two', chunk: { type: 'done' } },
  ]);
});

test('questions are given up when their stored state goes, and work goes on', async () => {
  say('a', 'asks');
  say('a', 'next');
  say('b', 'works');
  const asked = (await played('asks')).callbacks.approveTool({ ...approval, streamId: 'asks' });
  // Set up before the questions are given up, since the rejection comes during that call and would
  // otherwise go unhandled.
  const refused = expect(asked).rejects.toThrow();
  const givenUp = services.runs.giveUpQuestions();
  await refused;
  (await played('asks')).end({ status: 'aborted' });
  await givenUp;
  // This run has asked nothing, so no stored question ties it to what is given up, and its signal
  // stays untouched.
  expect((await played('works')).callbacks.signal?.aborted).toBe(false);
  (await played('next')).end();
  (await played('works')).end();
  await idle('a');
  await idle('b');
});

test('a message that cannot be stored does not run', async () => {
  // Makes every insert into the messages fail. The service stores a request before it starts it,
  // so the error reaches the caller and the project stays idle.
  database.script(
    "CREATE TRIGGER full BEFORE INSERT ON chat_messages BEGIN SELECT RAISE(ABORT, 'disk full'); END",
  );
  const answer = await ask('chat:enqueueOrchestratorRun', request('a', 'one'));
  expect(answer).toMatchObject({ success: false, error: expect.stringContaining('disk full') });
  expect(services.runs.getState('a').phase).toBe('idle');
  expect(supervisor.runs.size).toBe(0);
});

test('a retry keeps the question and replaces the reply that failed', async () => {
  say('a', 'one');
  await played('one');
  // The same question cannot be enqueued twice while a run answers it. Once that run has been
  // stopped, it can be asked again.
  expect(() => say('a', 'one')).toThrow();
  await dataOf(ask('chat:abortStream', { projectId: 'a', streamId: 'one' }));
  await idle('a');
  // Only stream and reply are new. This request says `make again`, yet the history still shows
  // `make one`: the stored question is kept as it was.
  services.runs.enqueue({ ...request('a', 'again'), userMessageId: 'question-a-one' });
  (await played('again')).end();
  await idle('a');
  expect(await history('a')).toEqual(['question-one: make one', 'reply-again: reply of again']);
});

test('an answer counts once, and only for its own question', async () => {
  say('a', 'one');
  say('b', 'one-b');
  const { callbacks, decisions } = await played('one');
  const answered = callbacks.approveTool({ ...approval, streamId: 'one' });
  // Comes while the question is open, so it joins the queue behind it; the last check of this test
  // still counts it there.
  say('a', 'two');
  expect(services.runs.getState('a')).toMatchObject({ phase: 'awaiting_user', awaitingKind: 'tool' });
  expect(await dataOf(ask('chat:syncProjectRunState', { projectId: 'a' }))).toMatchObject({
    activeStreamId: 'one',
    pendingGate: { kind: 'tool', payload: { toolCallId: 'call' } },
  });

  const answer = (toolCallId: string, approved: boolean) =>
    ask('chat:toolApprovalResponse', { projectId: 'a', streamId: 'one', toolCallId, approved });
  const refused = { success: false, error: 'No pending tool approval' };
  expect(await answer('another', true)).toEqual(refused);
  expect(services.runs.getState('a').phase).toBe('awaiting_user');
  // The service takes the question off the run before it first awaits, so the second answer finds
  // none. The refusal was sent first, therefore the run gets `false` and one decision is noted.
  const both = await Promise.all([answer('call', false), answer('call', true)]);
  expect(both).toEqual([{ success: true }, refused]);
  expect(await answered).toBe(false);
  expect(decisions).toEqual([expect.stringContaining('修改文件')]);
  expect(services.runs.getState('a')).toMatchObject({ phase: 'running', queueLength: 1 });
});

test('an adaptation is answered by its proposal, and by nothing that only looks like it', async () => {
  say('a', 'one');
  const answered = (await played('one')).callbacks.answerSuspension({ ...question, streamId: 'one' });
  const answer = (resumeData: object) =>
    ask('chat:supervisorSuspendResponse', { streamId: 'one', runId: 'run-of-one', resumeData } as never);
  // An answer of the wrong shape is turned away without using up the question, which is why the
  // valid one below still succeeds.
  expect(await answer({ decision: 'perhaps', proposalHash: 'x' })).toMatchObject({
    error: expect.stringMatching(/^Invalid adaptation resume: /),
  });
  const decision = { decision: 'keep_existing', proposalHash: 'x' };
  expect(await answer(decision)).toEqual({ success: true });
  expect(await answered).toEqual(decision);
});

test('a stage that waits for approval ends with the program, while its reply can still be stored', async () => {
  say('a', 'one');
  const { callbacks } = await played('one');
  const stage = { projectId: 'a', stageId: 'research', runId: 'run-of-one', streamId: 'one' };
  // The catch is attached at once because closing rejects this promise; it turns the rejection
  // into a value to compare.
  const answered = callbacks.approveStage(stage as never).catch(() => 'ended');
  await vi.waitFor(() => expect(services.runs.getState('a').awaitingKind).toBe('stage'));
  // An open stage approval is not in storage, so `close` stops this run like one at work and waits
  // for its end, though no longer than three seconds. The reply is therefore stored by the time it
  // returns.
  await services.runs.close();
  expect(await answered).toBe('ended');
  expect(await history('a')).toContain('reply-one: reply of one: interrupted');
});

test('a plan file is approved only when it keeps its rules', async () => {
  say('a', 'one');
  const { callbacks, decisions } = await played('one');
  const stage = { projectId: 'a', stageId: 'research', runId: 'run-of-one', streamId: 'one' };
  // At first the file holds `too short`, nine bytes, as `byteSize` says.
  const answered = callbacks.approveStage({
    ...stage,
    stepId: '2-research',
    primitiveId: 'researcher',
    fileName: 'research.md',
    filePath: putFile('a', 'research.md', 'too short'),
    preview: '',
    previewFormat: 'markdown',
    byteSize: 9,
  });
  const answer = (action: 'approve' | 'revise') => ask('chat:stageApprovalResponse', { ...stage, action });
  expect(await answer('revise')).toMatchObject({ error: 'Revision feedback required' });
  // A refused approval leaves the question open, so the user can mend the file and approve again.
  expect(await answer('approve')).toMatchObject({ error: expect.stringContaining('research.md') });
  expect(services.runs.getState('a')).toMatchObject({ phase: 'awaiting_user', awaitingKind: 'stage' });
  // Eight characters forty times make 320 below the heading. The open request still says nine
  // bytes, so the approval has to go by the file as it is now.
  putFile('a', 'research.md', `## 核心结论\n${'有据可查的结论。'.repeat(40)}`);
  expect(await answer('approve')).toEqual({ success: true });
  expect(await answered).toMatchObject({ action: 'approve' });
  expect(decisions).toEqual([expect.stringContaining('research.md')]);
});

test.each(['queued', 'starting', 'running', 'asking', 'waiting since a restart'])(
  'the user stops a run that is %s',
  async (phase) => {
    let stream = 'one';
    if (phase === 'waiting since a restart') {
      // The stored run alone holds the project, so the messages `two` and `three` below queue
      // behind it although nothing is active.
      startProcess([suspended]);
      await services.runs.restore();
      stream = 'resume-old';
    } else {
      say('a', 'one');
    }
    say('a', 'two');
    say('a', 'three');
    if (phase === 'asking') {
      const { callbacks } = await played('one');
      // Stopping the run rejects this promise, and nobody else listens to it.
      callbacks.answerSuspension({ ...question, streamId: 'one' }).catch(() => {});
    }
    if (phase === 'running') await played('one');
    if (phase === 'queued') stream = 'two';
    // For `starting` nothing may be awaited between enqueuing and this call. The abort then comes
    // before the microtask that would call the supervisor, and the run ends without having reached
    // it.
    await dataOf(ask('chat:abortStream', { projectId: 'a', streamId: stream }));

    if (phase === 'queued') {
      expect(await history('a')).toContain('reply-two: interrupted');
      (await played('one')).end();
    } else {
      (await played('two')).end();
    }
    (await played('three')).end();
    await idle('a');
    // Only a run that was under way is known to the supervisor. A queued message is dropped, one
    // that is starting ends before its call, and a stored one is given up without being resumed.
    expect(supervisor.runs.has(stream)).toBe(phase === 'running' || phase === 'asking');
    // Looks for `old` in particular, since the ids of other ended runs are passed to the same
    // function.
    expect(givenUp.mock.calls.flat().includes('old')).toBe(phase === 'waiting since a restart');
    givenUp.mockClear();
    const { pendingGate } = (await dataOf(ask('chat:syncProjectRunState', { projectId: 'a' })))!;
    expect(pendingGate).toBeUndefined();
  },
);

test('after a restart the question stands there again, and the rest is marked as cut off', async () => {
  say('a', 'one');
  say('a', 'two');
  say('b', 'other');
  await played('other');
  const [reply, run] = ['reply-a-one', 'old'];
  // Ties the reply to the stored run. Without a reply found for its run, the service would give it
  // a random reply id, and `reply-one` would be marked as cut off with the others.
  database.execute({ sql: 'UPDATE chat_messages SET workflow_run_id = ? WHERE id = ?', args: [run, reply] });

  startProcess([suspended]);
  await services.runs.restore();
  // `reply-one` is spared because its run still waits for an answer. The other open replies belong
  // to a process that is gone.
  expect(await history('a')).toEqual([
    'question-one: make one',
    'reply-one',
    'question-two: make two',
    'reply-two: interrupted',
  ]);
  expect(await history('b')).toContain('reply-other: interrupted');
  // A waiting question counts as occupied, so this message is queued even though no run is active.
  expect(say('a', 'three')).toBe(true);
  const { pendingGate, activeStreamId } = services.runs.getSyncPayload('a')!;
  expect([activeStreamId, pendingGate]).toMatchObject([undefined, { payload: { streamId: 'resume-old' } }]);

  const { streamId, runId } = (pendingGate as PendingGate & { kind: 'supervisor_suspend' }).payload;
  const answer = () =>
    ask('chat:supervisorSuspendResponse', { streamId, runId, resumeData: { userInput: 'blue' } });
  expect(await answer()).toEqual({ success: true });
  // Resuming takes the run off the waiting list at once, so the same answer finds nothing the
  // second time.
  expect(await answer()).toEqual({ success: false, error: 'No pending supervisor suspend' });
  const resumed = await played('resume-old');
  expect(supervisor.resumed).toMatchObject([
    { assistantMessageId: reply, answer: { kind: 'resume', resumeData: { userInput: 'blue' } } },
  ]);
  expect(resumed.decisions).toEqual(['blue']);

  // It asks once more, and nobody is there: the next start is not needed to answer it.
  supervisor.waiting = [suspended];
  // The id has to be given: by itself this run would report `run-of-resume-old`, which is not
  // among the suspended runs, and the service would count it as failed instead of asking again.
  resumed.end({ status: 'suspended', runId });
  await vi.waitFor(() => expect(services.runs.getState('a').phase).toBe('awaiting_user'));
  // The same stream and run ids fit again, because the stream is derived from the stored run's id
  // both times.
  expect(await answer()).toEqual({ success: true });
  // `resume` notes the resumption and registers the new run in one go, so after this the lookup
  // below cannot return the run that has already ended.
  await vi.waitFor(() => expect(supervisor.resumed).toHaveLength(2));
  (await played('resume-old')).end({ status: 'failed', error: 'too late' });
  (await played('three')).end();
  await idle('a');
});

test('a revert ends what works on the messages, and the agents forget them', async () => {
  const steps = ['1', '2', '3', '4'].map((id) => ({ id, status: 'done' }));
  // A finished project, so that the revert has later steps to mark as stale and a status to take
  // back.
  await makeProject({ id: 'a', pipeline: steps, status: 'completed' });
  const place = { threadId: 'a/topic', resourceId: 'a' };
  const remember = (role: string, content: string) => memory.storage.addMessage({ ...place, role, content });
  // The bounds are compared as text: the empty string sorts before everything, and `~` after
  // digits and English letters. At most four messages are remembered here, well below the limit.
  const remembered = () =>
    memory.storage
      .messagesBetween('a/topic', '', '~', { from: 'oldest', limit: 9 })
      .map(({ content }) => content);

  say('a', 'one');
  remember('user', 'make one');
  say('a', 'two');
  // Written after the second message was queued, and yet no part of what it began.
  remember('assistant', 'one is made');
  // Keeps what `one` left in memory apart in time from the start of `two`, which follows as soon
  // as `one` ends.
  await new Promise((later) => setTimeout(later, 2));
  (await played('one')).end();
  await played('two');
  await new Promise((later) => setTimeout(later, 2));
  remember('user', 'make two');
  remember('assistant', 'two is on its way');
  const { workflowMessages } = services.chat;
  // An agent's message in another stage, tied to the run of `two`: it has to go when that run's
  // reply is reverted, and not before.
  const agent = workflowMessages.create('a', 'script', 'run-of-two', 'viral-writer', 'viral-writer');
  await workflowMessages.complete(agent.streamId);
  say('a', 'three');

  const revert = (messageId: string) =>
    dataOf(ask('chat:revert', { projectId: 'a', stageId: 'topic', messageId }));
  // Nothing of a message in the queue has begun.
  await revert('question-a-three');
  // Only the queued message is taken away. The run of `two` belongs to an earlier message and goes
  // on, with memory and agent chat left as they were.
  expect(services.runs.getState('a')).toMatchObject({ phase: 'running', queueLength: 0 });
  expect(remembered()).toHaveLength(4);
  expect(await services.chat.sessions.getHistory('a', 'script')).toHaveLength(1);

  // Names the reply and not the question, so `make two` stays in both history and memory. The run
  // that writes this reply is stopped, and its end awaited, before anything is taken back.
  await revert('reply-a-two');
  await idle('a');
  expect(await history('a')).toEqual([
    'question-one: make one',
    'reply-one: reply of one',
    'question-two: make two',
  ]);
  expect(await services.chat.sessions.getHistory('a', 'script')).toEqual([]);
  expect(remembered()).toEqual(['make one', 'one is made', 'make two']);
  expect(await readProjectById('a')).toMatchObject({
    status: 'idle',
    currentStep: '3',
    pipeline: [{ status: 'done' }, { status: 'done' }, { status: 'stale' }, { status: 'stale' }],
  });
  expect(await ask('chat:revert', { projectId: 'a', stageId: 'topic', messageId: 'gone' })).toEqual({
    success: false,
    error: 'Chat message not found: gone',
  });
});

test.each([
  { scope: 'all' as const, kept: 0 },
  { scope: 'orchestrator-only' as const, kept: 1 },
])('with the scope $scope agents remember what their chats keep', async ({ scope, kept }) => {
  say('a', 'one');
  const agent = services.chat.workflowMessages.create('a', 'script', 'run-of-one', 'writer', 'viral-writer');
  await services.chat.workflowMessages.complete(agent.streamId);
  // One thread of the orchestrator and one of an agent below it: the scope decides whether the
  // second is forgotten too.
  for (const threadId of ['a/topic', 'a/topic/viralWriter-1'])
    memory.storage.addMessage({ threadId, resourceId: 'a', role: 'user', content: 'write' });
  const place = { projectId: 'a', stageId: 'topic', messageId: 'question-a-one' };
  await dataOf(ask('chat:revert', { ...place, scope }));
  expect(await history('a')).toEqual([]);
  expect(memory.recall('a/topic')).toEqual([]);
  // The agent's chat and its memory are held to the same number, so neither can outlast the other:
  // both are gone with `all`, both are kept with `orchestrator-only`.
  expect(await services.chat.sessions.getHistory('a', 'script')).toHaveLength(kept);
  expect(memory.recall('a/topic/viralWriter-1')).toHaveLength(kept);
});
