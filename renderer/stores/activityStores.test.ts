// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcOk } from '../../bridge';
import type { AgentCompletion, ProjectRunState } from '../../common/chat';
import type { DailyReportSummary, InspirationDailyReport, ScheduledTaskRun } from '../../common/schedule';
import type { MediaTaskItem } from '../../common/tasks';
import { installTestBridge } from '../installTestBridge';
import { useAgentStatusStore } from './chat/useAgentStatusStore';
import { getProjectRunBadgeKind, useProjectRunStateStore } from './chat/useProjectRunStateStore';
import { useMediaTaskStore } from './tasks/useMediaTaskStore';
import { useScheduledTaskStore } from './tasks/useScheduledTaskStore';

/**
 * Advancing the fake clock by zero runs the timers already due and lets pending promises go on, so
 * bridge answers reach the stores while Date.now() stays the same.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

// With the clock fixed, ages and read times can be compared to the millisecond; time moves on only
// when a test advances it.
beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2026-03-05T12:00:00Z') }));
afterEach(() => void vi.useRealTimers());

/**
 * The age is counted back from the fake clock: 5000 gives 11:59:55 of that day. Call it inside a
 * test, once the clock has been set.
 */
const completion = (agentId: string, ageMs: number): AgentCompletion => ({
  agentId,
  status: 'completed',
  message: '',
  timestamp: new Date(Date.now() - ageMs).toISOString(),
});
/**
 * It names an agent but brings no list, so what a test sees after sending it comes from the status
 * that the store asks for again.
 */
const agentEvent = { type: 'completed', agentId: 'a', timestamp: '' };

test('two bars follow the agents: hiding one leaves the other listening', async () => {
  const snapshot = { runningCount: 0, runningAgents: [], recentCompletions: [] };
  const bridge = installTestBridge({ 'agent:getStatus': ipcOk(snapshot) });
  const agents = useAgentStatusStore.getState();
  // The two calls stand for the two bars. One disposal must leave one listener on the bridge, or
  // the second bar would hear nothing more.
  agents.initializeListener();
  agents.initializeListener();
  agents.disposeListener();
  expect(bridge.listening('agent:onStatusChange')).toBe(1);

  // These sit on the edge of what is shown: an age of 5000 ms still counts, 5001 does not, and a
  // timestamp that is no date is left out.
  const recent = [
    completion('new', 5000),
    completion('old', 5001),
    { ...completion('?', 0), timestamp: 'soon' },
  ];
  // The new answer has to be in place before the event, which makes the store ask for it.
  bridge.answer({ 'agent:getStatus': ipcOk({ ...snapshot, recentCompletions: recent }) });
  bridge.send('agent:onStatusChange', agentEvent);
  await settle();
  const shown = () => useAgentStatusStore.getState().recentCompletions.map(({ agentId }) => agentId);
  expect(shown()).toEqual(['new']);
  // No event is sent here: "new", now 10000 ms old, has to leave the list by the passing of time
  // alone.
  await vi.advanceTimersByTimeAsync(5000);
  expect(shown()).toEqual([]);

  agents.disposeListener();
  expect(bridge.listening('agent:onStatusChange')).toBe(0);
});

test('an agent that ends without a word is at rest when the run of its project is', async () => {
  const running = {
    runningCount: 1,
    runningAgents: [{ agentId: 'a', startedAt: '' }],
    recentCompletions: [],
  };
  const bridge = installTestBridge({ 'agent:getStatus': ipcOk(running) });
  useAgentStatusStore.getState().initializeListener();
  await settle();
  // The store has already taken the answer with one running agent. From here on the bridge says
  // that none runs, but the store learns of it only by asking again.
  bridge.answer({ 'agent:getStatus': ipcOk({ ...running, runningCount: 0, runningAgents: [] }) });
  const state = { projectId: 'p', phase: 'idle', queueLength: 0 } as const;
  // No agent event is sent, so only this change of the project's run can have emptied the list.
  bridge.send('chat:projectRunStateChanged', { projectId: 'p', state });
  await settle();
  expect(useAgentStatusStore.getState().runningAgents).toEqual([]);
  // The store is shared by the tests of this file, so each lets go of the listeners it has
  // started.
  useAgentStatusStore.getState().disposeListener();
});

test('a slow answer about the agents does not overwrite a newer one', async () => {
  // Each question leaves its resolver here, which lets the test choose the order of the answers: 0
  // belongs to the start of the listener, 1 to the event after it.
  const answers: ((count: number) => void)[] = [];
  const bridge = installTestBridge({
    'agent:getStatus': () =>
      new Promise((resolve) =>
        answers.push((runningCount) =>
          resolve(ipcOk({ runningCount, runningAgents: [], recentCompletions: [] })),
        ),
      ),
  });
  useAgentStatusStore.getState().initializeListener();
  bridge.send('agent:onStatusChange', agentEvent);
  // The later question is answered first, with 2. The earlier one then brings 1, which must be
  // dropped.
  answers[1]?.(2);
  await settle();
  answers[0]?.(1);
  await settle();
  expect(useAgentStatusStore.getState().runningCount).toBe(2);
  useAgentStatusStore.getState().disposeListener();
});

// Each row is laid over an idle project with an empty queue. The rows also fix the precedence:
// waiting for the user wins over a queue of 3, and a workflow at work over a queue of 1.
test.each<[Partial<ProjectRunState>, string | undefined]>([
  [{ phase: 'awaiting_user', queueLength: 3 }, 'awaiting'],
  [{ activeMediaTaskCount: 2 }, 'running'],
  [{ hasWorkflowAtWork: true, queueLength: 1 }, 'running'],
  [{ queueLength: 2 }, 'queued'],
  [{}, undefined],
])('a project with %j shows %s', (state, badge) => {
  expect(getProjectRunBadgeKind({ projectId: 'p', phase: 'idle', queueLength: 0, ...state })).toBe(badge);
});

test('run states are followed by the first who asks, until it lets go', async () => {
  const idle: ProjectRunState = { projectId: 'a', phase: 'idle', queueLength: 0 };
  const bridge = installTestBridge({ 'chat:getProjectRunStates': ipcOk({ states: [idle] }) });
  const stop = useProjectRunStateStore.getState().init();
  const stopSecond = useProjectRunStateStore.getState().init();
  await settle();
  // The event adds "b" beside "a", which came with the first answer, and does not replace the
  // whole list.
  bridge.send('chat:projectRunStateChanged', { projectId: 'b', state: { ...idle, projectId: 'b' } });
  // The second caller's stop must change nothing: the states stay until the first one lets go,
  // which empties them and ends the listening.
  stopSecond();
  expect(Object.keys(useProjectRunStateStore.getState().statesByProjectId)).toEqual(['a', 'b']);
  stop();
  expect(useProjectRunStateStore.getState().statesByProjectId).toEqual({});
  expect(bridge.listening('chat:projectRunStateChanged')).toBe(0);
  // Asking once works without a listener too. Only "a" returns, since "b" was known from the event
  // alone.
  await useProjectRunStateStore.getState().refresh();
  expect(useProjectRunStateStore.getState().statesByProjectId).toEqual({ a: idle });
});

test('the history keeps what the queue forgets, and the queue has the newest state', async () => {
  const task = (id: string, createdAt: number, status: MediaTaskItem['status']) =>
    ({ id, createdAt, status }) as MediaTaskItem;
  const bridge = installTestBridge({
    'mediaTask:getQueue': { success: true, tasks: [task('old', 1, 'completed'), task('new', 2, 'queued')] },
    'mediaTask:cancel': { success: false },
  });
  const tasks = () =>
    useMediaTaskStore
      .getState()
      .allTasks()
      .map(({ id, status }) => `${id} ${status}`);
  await useMediaTaskStore.getState().loadQueue();
  const stop = useMediaTaskStore.getState().subscribe();
  // The queue now lacks "old" and has a newer state of "new". The merged list takes "old" from the
  // history and "generating" from the queue, the later createdAt first.
  bridge.send('mediaTask:onQueueUpdated', { tasks: [task('new', 2, 'generating')] });
  expect(tasks()).toEqual(['new generating', 'old completed']);
  useMediaTaskStore.getState().removeHistoryTask('old');
  // "new" is still in the queue and therefore stays visible. Its removal from the history shows
  // only when the next queue comes without it.
  useMediaTaskStore.getState().removeHistoryTask('new');
  expect(tasks()).toEqual(['new generating']);
  bridge.send('mediaTask:onQueueUpdated', { tasks: [task('next', 3, 'queued')] });
  expect(tasks()).toEqual(['next queued']);
  // A refusal by the main process has to reach the caller as a rejection.
  await expect(useMediaTaskStore.getState().cancelTask('new')).rejects.toThrow();
  await expect(useMediaTaskStore.getState().deleteTask('new')).rejects.toThrow();
  stop();
});

test('a report without a word is not ready', async () => {
  // The answer itself is a success; the single space as its text is what makes the store refuse
  // it.
  const report = { reportPath: '/r.md', reportUrl: 'http://x', reportMarkdown: ' ', hookFrameUrls: [] };
  installTestBridge({ 'vudezi:getReport': { success: true, ...report } });
  await expect(useMediaTaskStore.getState().fetchVudeziReport('t')).rejects.toThrow('not ready');
});

test('scheduled tasks: a run started by hand is active until its event says that it ended', async () => {
  const run = (status: ScheduledTaskRun['status'], taskId = 't') =>
    ({ id: 'r', taskId, status }) as ScheduledTaskRun;
  const report = { id: 'd', readAt: null } as DailyReportSummary;
  const bridge = installTestBridge({
    'scheduledTasks:runNow': ipcOk({ runId: 'r', queueTaskId: 'q' }),
    'scheduledTasks:listRuns': ipcOk([run('queued')]),
    'scheduledTasks:listReports': ipcOk([report]),
    'scheduledTasks:create': { success: false, error: 'Invalid cron expression' },
    'scheduledTasks:markReportRead': ipcOk({ success: true }),
  });
  const store = () => useScheduledTaskStore.getState();
  await expect(store().runNow('t')).resolves.toBe(true);
  // The listed run is still queued, which already counts as active.
  expect(store().activeRunsByTaskId.t?.id).toBe('r');

  const stop = store().subscribeRuns();
  // An event replaces the runs of its own task only: "t" keeps its one run while "other" gets a
  // running one.
  bridge.send('scheduledTasks:runsUpdated', { taskId: 'other', runs: [run('running', 'other')] });
  expect([store().runsByTaskId.t?.length, store().activeRunsByTaskId.other?.status]).toEqual([1, 'running']);
  bridge.send('scheduledTasks:runsUpdated', { taskId: 't', runs: [run('completed')] });
  await settle();
  expect(store().activeRunsByTaskId.t).toBeUndefined();
  // The test has not asked for reports itself; the end of the run has loaded them.
  expect(store().reports).toHaveLength(1);
  stop();

  // One that has ended before the window could ask for it.
  bridge.answer({ 'scheduledTasks:listRuns': ipcOk([run('failed')]) });
  // The answer tells whether the run was started, not how it went: it is true although the run has
  // failed by now.
  await expect(store().runNow('t')).resolves.toBe(true);
  expect(store().activeRunsByTaskId.t).toBeUndefined();

  // The count cannot be asked for here; the report is read all the same.
  await store()
    .markReportRead('d')
    .catch(() => {});
  expect(store().reports[0]?.readAt).toBe(Date.now());

  const task = { type: 'inspiration-summary', name: 'n', cron: 'x', prompt: '' } as const;
  const config = { scope: { mode: 'all' }, lookback: { value: 1, unit: 'days' } } as const;
  // A refused task does not reject. The caller gets undefined, and the reason stands in the store.
  await expect(store().createTask({ ...task, config })).resolves.toBeUndefined();
  expect(store().error).toBe('Invalid cron expression');
});

test('every report can be reached, and stays in the list when that is read anew', async () => {
  // 201 makes two full pages of 100 and one report over, so the last step has to find the end.
  const all = Array.from({ length: 201 }, (_, at) => ({ id: `${at}` }) as DailyReportSummary);
  installTestBridge({ 'scheduledTasks:listReports': (ask) => ipcOk(all.slice(0, ask?.limit)) });
  const store = () => useScheduledTaskStore.getState();
  // The test before has left a report in the shared store.
  useScheduledTaskStore.setState({ reports: [] });
  const seen: [number, boolean][] = [];
  for (const load of ['loadReports', 'loadOlderReports', 'loadReports', 'loadOlderReports'] as const) {
    await store()[load]();
    seen.push([store().reports.length, store().hasOlderReports]);
  }
  // The third step reads the newest 100 again and must keep all 200; the fourth then reaches the
  // last one.
  expect(seen).toEqual([
    [100, true],
    [200, true],
    [200, true],
    [201, false],
  ]);
});

test('an open report is that of its row, however late or badly others come', async () => {
  const report = (id: string) => ipcOk({ id, taskId: 't' } as InspirationDailyReport);
  const late: (() => void)[] = [];
  installTestBridge({
    'scheduledTasks:getReport': ({ reportId: id }) =>
      id === 'slow'
        ? new Promise((answer) => late.push(() => answer(report(id))))
        : id === 'gone'
          ? { success: false, error: 'Report not found' }
          : report(id),
  });
  const { loadReport } = useScheduledTaskStore.getState();
  const shown = () => {
    const { selectedReportId, selectedReport, reportError } = useScheduledTaskStore.getState();
    return [selectedReportId, selectedReport?.id, reportError];
  };
  // Not awaited, so that "a" is opened while this answer is still held back.
  const slow = loadReport('slow');
  await loadReport('a');
  late[0]?.();
  await slow;
  expect(shown()).toEqual(['a', 'a', null]);
  // A failed report still selects its row, and the text of "a" must not remain beside the error.
  await loadReport('gone');
  expect(shown()).toEqual(['gone', undefined, 'Report not found']);
});
