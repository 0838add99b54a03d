// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { type AskOf, ipcOk } from '../../../bridge';
import type { ChatMessage, ProjectRunState, StreamChunk, ToolApprovalRequest } from '../../../common/chat';
import type { ProjectRecord } from '../../../common/project';
import type { WorkflowRunSummary } from '../../../common/workflow';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { playRun, readRecordedRun } from '../../recordedRuns';
import { useToastStore } from '../../widgets';
import {
  getDisplayParts,
  selectIsChatBusy,
  selectIsInputBlocked,
  selectVisibleOrchestratorMessages,
} from '..';
import { useUnsavedTexts } from '../documents/useUnsavedTexts';
import { usePipelineStore } from '../pipeline/usePipelineStore';
import { useWorkflowRunStore } from '../pipeline/useWorkflowRunStore';
import { useProjectStore } from '../projects/useProjectStore';
import { useChatSessionStore } from './useChatSessionStore';

/**
 * Reads the state anew at each call. A state kept in a variable would still show the values from
 * before an action.
 */
const chat = () => useChatSessionStore.getState();
/**
 * Goes through the selector and not through orchestratorMessages, because the visible list can
 * stand still while a question waits.
 */
const shown = () =>
  selectVisibleOrchestratorMessages(chat()).map(({ role, content }) => `${role}: ${content}`);
/**
 * The cast lets a project consist of just the fields that a test needs.
 */
const project = (id: string, more?: Partial<ProjectRecord>) => ({ id, topic: id, ...more }) as ProjectRecord;
/**
 * The role follows from the place: even numbers are the user's, odd ones the assistant's. So 0 is
 * a question and 1 its reply, and a third message at 2 is the user's again.
 */
const message = (id: string, content: string, sortOrder: number): ChatMessage => ({
  id,
  role: sortOrder % 2 ? 'assistant' : 'user',
  content,
  timestamp: '2026-01-01T00:00:00.000Z',
  sortOrder,
});

let bridge: ReturnType<typeof installTestBridge>;
/** What the main process has stored of the orchestrator's chat. */
let stored: ChatMessage[];
const accepted = { success: true as const };

beforeEach(() => {
  // The clock has to be faked before a session starts, so that the timers it sets are moved by
  // settle and not by real time.
  vi.useFakeTimers();
  // Some tests make requests fail on purpose, and the stores report such failures to the console.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  stored = [];
  // The handlers look at stored when they are asked, so a test can assign a new list in the middle
  // of a talk and the next read finds it. As in the main process, a read since some place leaves
  // out that place itself: after 0 the message at 1 is the first to come. Other stages have no
  // stored messages unless a test replaces the answer.
  bridge = installTestBridge({
    'chat:recoverOrchestratorHistory': ipcOk(null),
    'chat:getProjectHistories': () => ipcOk({ histories: { topic: stored } }),
    'chat:getHistorySince': ({ stageId, afterSortOrder }) =>
      ipcOk(stageId === 'topic' ? stored.filter(({ sortOrder = 0 }) => sortOrder > afterSortOrder) : []),
    'chat:syncProjectRunState': ipcOk(null),
    'chat:resumeWorkflowStreams': { success: true, runs: [] },
    'chat:enqueueOrchestratorRun': ({ projectId, streamId }) => ipcOk({ projectId, streamId, queued: false }),
    'chat:abortStream': ({ projectId }) => ipcOk({ projectId }),
    'workflow:getRuns': { runs: [] },
  });
  useProjectStore.setState({ activeProject: project('p') });
  // The stores are modules that live on from test to test, so the session is left before the next
  // one starts.
  chat().detachSession();
  // Comes after the session was left, so that anything written while leaving it is cleared as
  // well.
  localStorage.clear();
  // Vitest runs the returned function after each test. The draft and the attachments go before the
  // session is left, because a project gets its draft back when it is opened again. The real clock
  // returns last, so that leaving still happens under the faked one.
  return () => {
    chat().setDraftInput('');
    for (const { id } of chat().attachments) chat().removeAttachment(id);
    chat().detachSession();
    vi.useRealTimers();
  };
});

/** Sends a message and answers what the main process was asked for it. */
async function say(text: string) {
  chat().setDraftInput(text);
  await chat().sendOrchestratorMessage();
  // Looks for the last request on this channel and not for the last of all, since sending may ask
  // for other things too. When the text served as the answer to a question no run was enqueued,
  // and this gives the request of an earlier turn.
  return bridge.asked.findLast(
    ([channel]) => channel === 'chat:enqueueOrchestratorRun',
  )?.[1] as AskOf<'chat:enqueueOrchestratorRun'>;
}
/**
 * Moves the faked clock by 400 ms and lets promises run between the timers, so that batched words
 * are drawn and reads that were begun can finish.
 */
const settle = () => vi.advanceTimersByTimeAsync(400);

test('a turn with a document to approve: the talk stands still meanwhile, and nothing is lost', async () => {
  await chat().initForProject('p');
  bridge.answer({ 'chat:stageApprovalResponse': accepted });
  // The recording takes over the ids of the request that was just sent. With other ids its events
  // would belong to a stream that this window does not know.
  const run = readRecordedRun('delegated-stage', await say('写一份调研'));
  // Each call of play goes on from where the last one stopped, up to the next question or to the
  // end, and hands back the answer that the recording holds for that question.
  const play = playRun(run, bridge);
  // Nothing has been played yet: sending alone already blocks the input.
  expect(selectIsInputBlocked(chat())).toBe(true);

  expect(play()).toMatchObject({ action: 'revise', feedback: '补充关键发现' });
  expect(chat().interactionGate).toEqual({ active: true, kind: 'stage_approval' });
  expect(usePipelineStore.getState().pipelineStatus.steps).toContainEqual(
    expect.objectContaining({ id: '2-research', status: 'awaiting_approval' }),
  );
  // The words before the question are there, though no frame was drawn since.
  expect(shown().at(-1)).toBe('assistant: 先做调研。');
  // Deliberately not awaited at once. The gate has to close with the click, before the main
  // process has replied.
  const answered = chat().respondToStageApproval('revise', '补充关键发现');
  expect(chat().interactionGate.active).toBe(false);
  await answered;

  expect(play()).toMatchObject({ action: 'approve' });
  // The same message grows on after the question: both sentences stand in one reply, not in two.
  expect(shown().at(-1)).toBe('assistant: 先做调研。按你的意见修改。');
  // Feedback belongs to a revision. The text passed along with an approval must not reach the main
  // process.
  await chat().respondToStageApproval('approve', 'ignored');
  expect(
    bridge.asked.findLast(([channel]) => channel === 'chat:stageApprovalResponse')?.[1],
  ).not.toHaveProperty('feedback');

  // Has to be in place before the last stretch is played, because the end of the run makes the
  // window read what is stored.
  stored = run.history;
  play();
  await settle();
  expect(selectIsChatBusy(chat())).toBe(false);
  expect(shown()).toHaveLength(2);
  expect(shown().at(-1)).toContain('调研已完成');
  // The revision made the researcher answer a second time, so the same words rightly appear twice
  // and must not be merged into one.
  expect(chat().subAgentMessages.research?.map(({ content }) => content)).toEqual([
    'researcher：文件已写好。',
    'researcher：文件已写好。',
  ]);
  expect(usePipelineStore.getState().isRunning).toBe(false);
});

test('the stage bar tells nothing of a turn for another episode than the open one', async () => {
  const episodes = [{ id: 'ep-001' }, { id: 'ep-002' }] as ProjectRecord['episodes'];
  // Replaces the plain project from beforeEach: the second episode is open, while the run will
  // work on the first.
  useProjectStore.setState({
    activeProject: project('p', { seriesMode: 'multi', episodes, activeEpisodeId: 'ep-002' }),
  });
  // Taken before the run, as the state that the stage bar has to keep.
  const idle = usePipelineStore.getState().pipelineStatus;
  await chat().initForProject('p');
  const run = readRecordedRun('delegated-stage', await say('写一份调研'));
  const episodeId = 'ep-001';
  // The recording knows no episodes, so the id is added to each event, and also to the run state
  // inside those that carry one.
  const events = run.events.map((event) => {
    const { state, ...payload } = event.payload as { state?: object };
    return { ...event, payload: { ...payload, episodeId, ...(state && { state: { ...state, episodeId } }) } };
  });
  playRun({ ...run, events }, bridge)();
  // The chat itself does follow the turn: its gate opens and it notes the episode at work. Only
  // the stage bar stays as it was.
  expect(chat()).toMatchObject({ interactionGate: { active: true }, workedEpisodeId: episodeId });
  expect(usePipelineStore.getState().pipelineStatus).toEqual(idle);
});

test('what the user says is the answer to a question about the choices', async () => {
  await chat().initForProject('p');
  bridge.answer({ 'chat:supervisorSuspendResponse': accepted });
  const play = playRun(readRecordedRun('suspended-question', await say('帮我定一个风格')), bridge);
  play();
  // The ids are read before the answer is given, since answering takes the question away.
  const { streamId, runId } = chat().pendingSupervisorSuspend!;
  await say(' 手绘 ');
  // The last request is the answer to the question and not a new run, and the blanks around the
  // typed words are gone.
  expect(bridge.asked.at(-1)).toEqual([
    'chat:supervisorSuspendResponse',
    { streamId, runId, resumeData: { confirmed: true, userInput: '手绘' } },
  ]);
  play();
  await settle();
  // The answer appears as no message of its own, and the reply goes on in the message that asked.
  expect(shown()).toEqual(['user: 帮我定一个风格', 'assistant: 有两个方向。好，就用手绘。']);
});

const approval = (toolCallId: string, stageId = 'topic'): ToolApprovalRequest => ({
  projectId: 'p',
  stageId,
  streamId: 's',
  toolCallId,
  toolName: 'exec',
  args: '',
});
const runState = (phase: ProjectRunState['phase']) => ({ projectId: 'p', phase, queueLength: 0 });

test('a refused answer brings its question back with the reason, unless nobody asks it any more', async () => {
  await chat().initForProject('p');
  // The refusal alone does not settle whether the question still stands. The run state does, and
  // here it still names the tool call a as waiting.
  bridge.answer({
    'chat:toolApprovalResponse': { success: false, error: 'disk full' },
    'chat:syncProjectRunState': ipcOk({
      state: runState('running'),
      stageId: 'topic',
      pendingGate: { kind: 'tool', payload: approval('a') },
    }),
  });
  bridge.send('chat:toolApprovalRequest', approval('a'));
  const answerDraft = { to: 'a', text: 'Yes, because' };
  chat().setAnswerDraft('a', answerDraft.text);
  await chat().respondToApproval('topic', true);
  // The draft keeps its link to the call a, so the begun answer is there again together with its
  // question.
  const isBack = { answerError: 'disk full', interactionGate: { kind: 'tool_approval' }, answerDraft };
  expect(chat()).toMatchObject(isBack);

  // The answer is refused as before, and only the run state differs: with no run there is nothing
  // left to ask, so question, gate and draft all go.
  bridge.answer({ 'chat:syncProjectRunState': ipcOk(null) });
  await chat().respondToApproval('topic', true);
  const isGone = { pendingApprovals: {}, interactionGate: { active: false }, answerDraft: null };
  expect(chat()).toMatchObject(isGone);
});

test('who asks the agents learns which document they read without its last words', async () => {
  // The expected sentence is English and contains the translated name of the document, so the
  // language has to be fixed first.
  setUiLanguage('en');
  // Of the three keys only the first belongs to the open project outside any episode. The second
  // names an episode that is not open, the third another project, and the message must mention
  // neither.
  useUnsavedTexts.setState({ keys: ['p//script.md', 'p/ep-001/storyboard.md', 'q//research.md'] });
  await chat().initForProject('p');
  await say('Go on');
  // This store is shared as well, and beforeEach does not reset it.
  useUnsavedTexts.setState({ keys: [] });
  expect(useToastStore.getState().toasts.map(({ message }) => message)).toEqual([
    'Not saved yet: Creative Script. The agents read what was saved last.',
  ]);
});

test('after a talk beside a stopped run the bar waits for that run again', async () => {
  await chat().initForProject('p');
  const plan = { workflowId: 'w', projectId: 'p', steps: [{ stepId: 'a', agentId: 'video-editor' }] };
  const run = { id: 'r', status: 'suspended', completedSteps: 0, plan } as WorkflowRunSummary;
  // The suspended run has to be known before the talk ends, as it is what the bar falls back to.
  useWorkflowRunStore.setState({ runs: [run] });
  usePipelineStore.getState().updateWorkflowStepStatus('3-script', 'running');
  // The end of the talk would otherwise leave the bar idle. With a suspended run present it has to
  // show paused, and not running either.
  bridge.send('chat:projectRunStateChanged', { projectId: 'p', state: runState('idle') });
  expect(usePipelineStore.getState()).toMatchObject({
    isRunning: false,
    pipelineStatus: { status: 'paused' },
  });
});

test('an answer that takes long clears only its own question', async () => {
  await chat().initForProject('p');
  // The empty function is only there for the types. A promise runs its callback at once, so arrive
  // holds the real resolve before anything can call it.
  let arrive = (_: typeof accepted) => {};
  const answer = new Promise<typeof accepted>((resolve) => (arrive = resolve));
  bridge.answer({ 'chat:toolApprovalResponse': () => answer });
  bridge.send('chat:toolApprovalRequest', approval('a'));
  // Left pending on purpose, so that the next question can arrive while this answer is under way.
  const answered = chat().respondToApproval('topic', true);
  // Takes the place of the first question, as both belong to the stage topic and a stage holds one
  // pending approval.
  bridge.send('chat:toolApprovalRequest', approval('b'));
  arrive(accepted);
  await answered;
  // Clearing by stage alone would remove b here. The late answer may only clear the call that it
  // was given for.
  expect(chat().pendingApprovals.topic?.toolCallId).toBe('b');
});

test.each(['stopped here', 'ended elsewhere'])('a run that is %s takes its question along', async (how) => {
  await chat().initForProject('p');
  playRun(readRecordedRun('suspended-question', await say('帮我定一个风格')), bridge)();
  // This request belongs to the stage script and not to the run's own chat, which makes it the
  // counterpart that has to survive.
  bridge.send('chat:toolApprovalRequest', approval('agent', 'script'));
  if (how === 'stopped here') chat().stopOrchestratorStream();
  else bridge.send('chat:projectRunStateChanged', { projectId: 'p', state: runState('idle') });
  // Both ways to end must leave the same state: no gate, no frozen list, no open question and no
  // message that still counts as streaming.
  expect(chat()).toMatchObject({
    interactionGate: { active: false },
    frozenOrchestratorMessages: null,
    pendingSupervisorSuspend: null,
    streamingMessageId: null,
  });
  expect(selectIsInputBlocked(chat())).toBe(false);
  // What an agent asks in its own chat is not the run's affair.
  expect(chat().pendingApprovals.script).toBeDefined();
});

test('what could not be sent stands in the composer again, in front of what was typed since', async () => {
  await chat().initForProject('p');
  const file = {
    id: 'asset:/a.png',
    name: 'a.png',
    path: '/a.png',
    kind: 'image',
    source: 'asset-library',
  } as const;
  // The handler types into the composer while the request is under way, and refuses only then.
  // This puts the new text between the sending and its failure.
  bridge.answer({
    'chat:enqueueOrchestratorRun': () => {
      chat().setDraftInput('and more');
      return { success: false, error: 'disk full' };
    },
  });
  chat().addAttachments([file]);
  await say('Look');
  // The unsent text comes first and the later one follows on a new line. The attachment returns
  // too, so the user can send again without choosing it anew.
  expect(chat()).toMatchObject({ draftInput: 'Look\nand more', attachments: [file], sendError: 'disk full' });
  // The question and the empty reply that were shown in advance are taken out again, as nothing of
  // them was stored.
  expect(chat().orchestratorMessages).toEqual([]);
  expect(selectIsChatBusy(chat())).toBe(false);
});

test('a failed reply is asked for again under the same question', async () => {
  await chat().initForProject('p');
  const first = await say('怎么做广告？');
  playRun(readRecordedRun('failed-run', first), bridge)();
  expect(chat().orchestratorMessages.at(-1)?.parts?.at(-1)).toMatchObject({ type: 'error' });
  await chat().retryOrchestratorStream();
  // The retry sends the same user message id, so the question is not entered a second time.
  expect(bridge.asked.at(-1)?.[1]).toMatchObject({
    userMessageId: first.userMessageId,
    message: first.message,
  });
  // The failed reply has made way for a new and still empty one, so the list keeps its two
  // entries.
  expect(shown()).toEqual(['user: 怎么做广告？', 'assistant: ']);
});

test('a reply that fails before its first word tells why once', async () => {
  await chat().initForProject('p');
  const { streamId } = await say('你好');
  const chunk = { type: 'error' as const, content: 'HTTP 401' };
  // No text comes before the error. The reason must show as a single error part, without the same
  // words beside it as text.
  bridge.send('chat:streamMessage', { projectId: 'p', streamId, chunk });
  expect(getDisplayParts(chat().orchestratorMessages.at(-1)!).map(({ type }) => type)).toEqual(['error']);
});

test('every reply says that it waits for the model, and stops saying so', async () => {
  await chat().initForProject('p');
  const { streamId } = await say('你好');
  // Ties the stream named direct to the stage research. Its chunks carry no stage of their own, so
  // without this request they could not be placed.
  bridge.send('chat:toolApprovalRequest', { ...approval('a', 'research'), streamId: 'direct' });
  const ids = { projectId: 'p', runId: 'w', stepId: 'script', agentId: 'viral-writer', messageId: 'm' };
  // Sends one chunk along three ways: the orchestrator's stream, the direct talk with an agent,
  // and a step of a workflow.
  const tell = (chunk: StreamChunk) => {
    bridge.send('chat:streamMessage', { projectId: 'p', streamId, chunk });
    bridge.send('chat:streamMessage', { projectId: 'p', streamId: 'direct', chunk });
    bridge.send('chat:workflow-chunk', { ...ids, stageId: 'script', chunk });
  };
  const waits = () => {
    const { orchestratorMessages, subAgentMessages } = chat();
    return [orchestratorMessages, subAgentMessages.research, subAgentMessages.script].map(
      (messages) => messages?.at(-1)?.gatewayTrouble?.attempt,
    );
  };
  tell({ type: 'stream-notice', content: 'Overloaded' });
  tell({ type: 'stream-notice', content: 'Overloaded' });
  await settle();
  // The same notice came twice, and each counts as one more attempt, so all three replies stand at
  // 2.
  expect(waits()).toEqual([2, 2, 2]);
  // A notice without words means that the waiting is over, and takes the trouble away from the
  // message.
  tell({ type: 'stream-notice', content: '' });
  await settle();
  expect(waits()).toEqual([undefined, undefined, undefined]);
  // The stored reply takes the place of the one that streamed.
  tell({ type: 'done' });
  await settle();
  // Nothing is stored for research, so its streamed reply gives way to an empty list. The approval
  // that opened the stream is gone with it.
  expect(chat()).toMatchObject({ subAgentMessages: { research: [] }, streamingStageIds: [] });
  expect(chat().pendingApprovals).toEqual({});
});

test('while a question waits, a deleted message leaves what is shown, and one that stays returns', async () => {
  stored = [message('a', 'One', 0), message('b', 'Two', 1), message('c', 'Three', 2)];
  await chat().initForProject('p');
  // The question freezes the visible list, so the deletion has to reach that frozen copy too and
  // not only the live messages.
  bridge.send('chat:toolApprovalRequest', approval('x'));
  const deleted = chat().deleteOrchestratorMessage('b');
  // Checked before the deletion is answered: the message leaves at once. The third message is at 2
  // and thus the user's.
  expect(shown()).toEqual(['user: One', 'user: Three']);
  await deleted;
  // This test sets no answer that would confirm the deletion, so the message comes back, and at
  // its old place between the other two.
  expect(shown()).toEqual(['user: One', 'assistant: Two', 'user: Three']);
});

test('words that are stored while they are on their way show once', async () => {
  stored = [message('q', 'Go', 0), message('r', '', 1)];
  await chat().initForProject('p');
  await settle();
  const state = { ...runState('running'), activeStreamId: 'x', activeAssistantMessageId: 'r' };
  bridge.send('chat:projectRunStateChanged', { projectId: 'p', state });
  // The store already holds the word that the next chunk brings, so this window gets it twice.
  stored = [message('q', 'Go', 0), { ...message('r', 'One', 1), parts: [{ type: 'text', content: 'One' }] }];
  const chunk = { type: 'text' as const, content: 'One' };
  bridge.send('chat:streamMessage', { projectId: 'p', streamId: 'x', chunk });
  // Makes the window read the reply again. With r at 1 named as changed, the read starts after
  // min(1, 1 - 1) = 0 and so includes r, although the window already knows it.
  bridge.send('chat:zeravuraruRenderReady', { projectId: 'p', stageId: 'topic', messageId: 'r' });
  await settle();
  // Words under way are shown before the stored copy is merged. Merged first, the stored word
  // would be followed by the same word from the stream.
  expect(shown()).toEqual(['user: Go', 'assistant: One']);
});

test('a message that is deleted stays away, though its chat was being read meanwhile', async () => {
  stored = [message('a', 'One', 0), message('b', 'Two', 1)];
  await chat().initForProject('p');
  await settle();
  // The event arrives before the deletion is confirmed and starts a read. The stored list still
  // contains b all the while, so that read brings it along.
  bridge.answer({
    'chat:deleteMessage': async ({ projectId, messageId }) => {
      // The run that replied has ended by it.
      bridge.send('chat:zeravuraruRenderReady', { projectId, stageId: 'topic', messageId: 'a' });
      return ipcOk({ projectId, messageId });
    },
  });
  await chat().deleteOrchestratorMessage('b');
  await settle();
  // The id of b is remembered as deleted, and the read filters its answer by that. Removing the
  // message from the list once would not be enough.
  expect(shown()).toEqual(['user: One']);
});

test('a queued reply streams when its turn comes, and one asked for elsewhere is shown with its question', async () => {
  await chat().initForProject('p');
  bridge.answer({
    'chat:enqueueOrchestratorRun': ({ projectId, streamId }) => ipcOk({ projectId, streamId, queued: true }),
  });
  const queued = await say('你能做什么？');
  // A queued reply already has its message, but it must not look as if it streamed, and the input
  // stays free for more questions.
  expect(chat().orchestratorMessages.at(-1)).toMatchObject({
    isStreaming: false,
    orchestratorQueueStatus: 'queued',
  });
  expect(selectIsInputBlocked(chat())).toBe(false);
  playRun(readRecordedRun('plain-answer', queued), bridge)();
  expect(shown().at(-1)).toContain('制作**视频**、文章');

  // Question and reply were stored without this window having asked for them, so it has to learn
  // of both by reading.
  stored = [message('q', 'From the phone', 4), { ...message('r', '', 5), orchestratorQueueStatus: 'queued' }];
  const queue = (queueLength: number, more = {}) => {
    const state = { ...runState('running'), queueLength, ...more };
    bridge.send('chat:projectRunStateChanged', { projectId: 'p', state });
  };
  // The longer queue is the only sign that something was added elsewhere.
  queue(1);
  await settle();
  expect(shown().at(-2)).toBe('user: From the phone');
  expect(chat().orchestratorMessages.at(-1)?.orchestratorQueueStatus).toBe('queued');
  // Names the stream together with the message it writes into. Without the pair the chunk that
  // follows would have no place in this window.
  queue(0, { activeStreamId: 'x', activeAssistantMessageId: 'r' });
  const chunk = { type: 'text' as const, content: 'Hello' };
  bridge.send('chat:streamMessage', { projectId: 'p', streamId: 'x', chunk });
  await settle();
  expect(shown().slice(-2)).toEqual(['user: From the phone', 'assistant: Hello']);
});

test('a window that comes into a running reply shows all of it', async () => {
  stored = [message('q', 'Go', 0), message('r', 'One', 1)];
  bridge.answer({
    'chat:syncProjectRunState': () => {
      // Sent before the answer, and told by it as well.
      const chunk = { type: 'text' as const, content: ' two' };
      // The same words reach the window twice: as a chunk sent before the answer, and inside the
      // activeReply of the answer. Adding both would give One two two.
      bridge.send('chat:streamMessage', { projectId: 'p', streamId: 'x', chunk });
      return ipcOk({
        state: { ...runState('running'), activeStreamId: 'x', activeAssistantMessageId: 'r' },
        stageId: 'topic',
        activeStreamId: 'x',
        activeAssistantMessageId: 'r',
        activeReply: { content: 'One two', parts: [{ type: 'text', content: 'One two' }] },
      });
    },
  });
  await chat().initForProject('p');
  // Lets the answer about the run be taken in before the next chunk. That one is not part of
  // activeReply and has to be added to it.
  await vi.advanceTimersByTimeAsync(0);
  bridge.send('chat:streamMessage', {
    projectId: 'p',
    streamId: 'x',
    chunk: { type: 'text', content: ' three' },
  });
  await settle();
  expect(shown().at(-1)).toBe('assistant: One two three');
});

test('a message that still waited is taken back, and the run before it goes on', async () => {
  stored = [message('q', 'Go', 0), message('r', '', 1)];
  const parts: ChatMessage['parts'] = [{ type: 'text', content: 'One' }];
  const run = { activeStreamId: 'x', activeAssistantMessageId: 'r' };
  // Uses the same stream as the run, so the question belongs to the reply that is being attached
  // again.
  const question = { ...approval('a'), streamId: 'x', runId: 'run', suspendPayload: {} };
  const pendingGate = { kind: 'supervisor_suspend' as const, payload: question };
  const activeReply = { content: 'One', parts };
  bridge.answer({
    'chat:revert': ({ projectId, messageId }) => ipcOk({ projectId, messageId }),
    'chat:syncProjectRunState': () => {
      const state = { ...runState('awaiting_user'), ...run, awaitingKind: 'supervisor_suspend' as const };
      return ipcOk({ state, stageId: 'topic', ...run, activeReply, pendingGate });
    },
  });
  await chat().initForProject('p');
  await settle();
  // The reverted message only waited in the queue. The store has to find its way back to the run
  // before it, which still waits for an answer.
  expect(await chat().revertOrchestratorMessage('queued', 'all')).toBe(true);
  expect(shown()).toEqual(['user: Go', 'assistant: One']);
  // The stream, its question and the finished reattachment belong together: with a phase left over
  // the window would still count as attaching.
  expect(chat()).toMatchObject({
    activeOrchestratorStreamId: 'x',
    interactionGate: { kind: 'supervisor_suspend' },
    reattachPhase: null,
  });

  // When the run ends its question still stands there: the reply is read again as soon as that has left.
  stored = [message('q', 'Go', 0), { ...message('r', 'One', 1), parts, isInterrupted: true }];
  // The stream ends first and the run state follows. Neither tells that the reply was interrupted,
  // which only the stored copy knows.
  bridge.send('chat:streamMessage', { projectId: 'p', streamId: 'x', chunk: { type: 'done' } });
  bridge.send('chat:projectRunStateChanged', { projectId: 'p', state: runState('idle') });
  await settle();
  expect(chat().orchestratorMessages.at(-1)?.isInterrupted).toBe(true);
});

test('a window that comes while agents write shows all of their words', async () => {
  const ids = { projectId: 'p', stageId: 'script', runId: 'run', stepId: 's', agentId: 'viral-writer' };
  const tell = (messageId: string, chunk: StreamChunk) =>
    bridge.send('chat:workflow-chunk', { ...ids, messageId, chunk });
  const written = (id: string, content: string, isStreaming?: boolean): ChatMessage => {
    const parts: ChatMessage['parts'] = [{ type: 'text', content }];
    return { ...message(id, content, 0), stage: 'script', parts, isStreaming };
  };
  // What is stored is some moments behind.
  const script = [written('a', 'One')];
  // Reply a comes back through the run state and b through the resumed workflow, so both ways of
  // catching up are tried at once. The later read gives a its summary as content and the full
  // words as parts.
  bridge.answer({
    'chat:getProjectHistories': () => ipcOk({ histories: { script } }),
    'chat:getHistorySince': () => ipcOk([{ ...written('a', 'One two three'), content: 'Done.' }]),
    'chat:syncProjectRunState': () => {
      // Sent before the answer that also contains it, so that the word two may be counted only
      // once.
      tell('a', { type: 'text', content: ' two' });
      const agentReplies = [written('a', 'One two', true)];
      return ipcOk({ state: runState('running'), stageId: 'topic', agentReplies });
    },
    'chat:resumeWorkflowStreams': () => {
      const messages = [written('b', 'Four', true)];
      return { success: true, runs: [{ runId: 'w', sourceStageId: 'topic', activeStepId: 's', messages }] };
    },
  });
  await chat().initForProject('p');
  await settle();
  tell('a', { type: 'text', content: ' three' });
  tell('b', { type: 'text', content: ' five' });
  await settle();
  // Looks at the parts and not at the content, as those hold the words that an agent wrote.
  const said = () => chat().subAgentMessages.script!.map(({ parts }) => parts?.map(({ content }) => content));
  expect(said()).toEqual([['One two three'], ['Four five']]);
  // Only answers that may become a document name their stage.
  expect(chat().subAgentMessages.script![1]).not.toHaveProperty('stage');
  tell('a', { type: 'done', doneReason: 'complete' });
  await settle();
  // The end of the reply makes the window read the stored copy. The words stay whole, although the
  // content of that copy is just the summary.
  expect(said()).toEqual([['One two three'], ['Four five']]);
});

test('a text that is put into the composer leaves what the user wrote there', async () => {
  await chat().initForProject('p');
  chat().setDraftInput('And softer.');
  chat().prepareDraft('Write the script');
  chat().prepareDraft('Draw the storyboard');
  // The second prepared text replaces the first instead of adding to it, while the user's own
  // sentence stays below after an empty line.
  expect(chat().draftInput).toBe('Draw the storyboard\n\nAnd softer.');
});

test('each project keeps what stands in its composer', async () => {
  // The run has to be waiting still. With an ended run the begun answer would move into the
  // composer instead of staying an answer.
  const sync = { state: runState('awaiting_user'), stageId: 'topic' };
  bridge.answer({ 'chat:syncProjectRunState': ipcOk(sync) });
  await chat().initForProject('p');
  chat().setDraftInput('half a thought');
  chat().setAnswerDraft('a', 'half an answer');
  chat().detachSession();
  await chat().initForProject('other');
  // Checked in the other project first: neither text may follow the user there.
  expect(chat()).toMatchObject({ draftInput: '', answerDraft: null });
  await chat().initForProject('p');
  expect(chat()).toMatchObject({ draftInput: 'half a thought', answerDraft: { text: 'half an answer' } });
});

test.each(['awaiting_user', 'idle'] as const)(
  'what the user was about to answer outlives its question, with a run that is %s',
  async (phase) => {
    await chat().initForProject('p');
    chat().setDraftInput('half a thought');
    chat().setAnswerDraft('a', 'half an answer');
    bridge.send('chat:projectRunStateChanged', { projectId: 'p', state: runState(phase) });
    const isOver = phase === 'idle';
    // When the run is over the begun answer moves to the front of the draft, with an empty line
    // between them. While it waits both stay where they are.
    expect(chat().draftInput).toBe(isOver ? 'half an answer\n\nhalf a thought' : 'half a thought');
    expect(chat().answerDraft === null).toBe(isOver);
  },
);

test('after a restart that has ended the run, the answer that was begun stands in the composer', async () => {
  await chat().initForProject('p');
  chat().setAnswerDraft('a', 'half an answer');
  // Leaves and enters the project again, in place of a restart. The run state is answered with
  // null by default, so there is no run when the window returns.
  chat().detachSession();
  await chat().initForProject('p');
  // The draft can only move once the answer about the run is in, which takes a turn of the
  // promises but no time.
  await vi.advanceTimersByTimeAsync(0);
  expect(chat()).toMatchObject({ draftInput: 'half an answer', answerDraft: null });
});

test('in a series a reply becomes a document of its episode, or of that at work', async () => {
  const place = { projectId: 'p', episodeId: 'ep-002' };
  const episodes = [{ id: 'ep-001' }, { id: 'ep-002' }] as ProjectRecord['episodes'];
  const series = project('p', { seriesMode: 'multi', episodes, activeEpisodeId: 'ep-002' });
  // Two episodes with the second one open, so an episode that is taken from the wrong source shows
  // up in the requests.
  useProjectStore.setState({ activeProject: series });
  bridge.answer({
    'pipeline:saveStageDocument': ({ stageId }) => ipcOk({ stageId }),
    'pipeline:markDownstreamStale': ipcOk({ markedStale: [] }),
  });
  await chat().initForProject('p');
  // The message names no episode, so the open one is used. A result of null means that there is no
  // error to show.
  expect(await chat().saveStageFromMessage({ ...message('a', '# Fog', 1), stage: 'script' })).toBeNull();
  const asked = bridge.asked.filter(([channel]) => channel.startsWith('pipeline:'));
  // Saving and marking what follows as stale are two requests. Both must name the same episode, or
  // the marks would land on another one.
  expect(asked.map(([, ask]) => ask)).toMatchObject([place, place]);
  const ofFirst = { ...message('b', '# Rain', 2), stage: 'script', episodeId: 'ep-001' };
  expect(await chat().saveStageFromMessage(ofFirst)).toBeNull();
  // The message's own episode goes before the open one: the reply was written for ep-001, though
  // ep-002 is open.
  expect(bridge.asked.at(-1)?.[1]).toMatchObject({ episodeId: 'ep-001' });
});
