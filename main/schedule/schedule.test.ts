/*
 * Drives the whole schedule through its IPC channels, with a real database file, the real task
 * queue and the real clocks; only the handler's work, the outgoing events and, in some tests, the
 * time are replaced. Each test starts the program on a fresh file, sets what the work does, sends
 * requests as a window would and polls until a run reaches the expected status. Restarts are
 * played by calling quit or kill and then start, which reopens whatever file is current. The
 * variables below are shared by all tests and set anew before each one.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AnswerOf, AskOf, Requests } from '../../bridge';
import { DEFAULT_SUMMARY_CONFIG } from '../../common/schedule';
import { type Database, openDatabase } from '../../platform/database';
import { ipc, type Requester } from '../../platform/desktop';
import { gate } from '../../tests/doubles';
import { taskQueueService } from '../tasks';
import { registerScheduledTaskHandlers } from './registerScheduledTaskHandlers';
import type { ScheduledTaskHandler, ScheduledWork } from './ScheduledTaskService';
import { prepareSchedule } from './startSchedule';

// The program from start to quit: the queue, the clocks, and a handler that each test tells what to do.
let file: string;
let database: Database;
let stops: (() => unknown)[];
let work: ScheduledTaskHandler['run'];
let events: [channel: string, payload: unknown][];

async function start(): Promise<void> {
  database = openDatabase(file);
  // The handler looks up work at each call, so a test can swap it after the start and the next run
  // uses the new one.
  const startClocks = prepareSchedule(database, [
    { type: 'inspiration-summary', run: (given) => work(given) },
  ]);
  // The queue is ready before the clocks start, as array items are evaluated in order and the
  // first is awaited.
  stops = [await taskQueueService.init(database), startClocks()];
}

async function quit(): Promise<void> {
  // Stops in the reverse order of starting: first the clocks, then the queue, and the database
  // closes only when both are done.
  for (const stop of stops.reverse()) await stop();
  database.close();
}

/** As a crash leaves it: nothing is written any more. */
async function kill(): Promise<void> {
  // Counts the file name up, from memory.db1 to memory.db2, because VACUUM INTO needs a target
  // that doesn't already hold a database.
  const left = file.replace(/\d+$/, (number) => String(Number(number) + 1));
  // The copy is taken before quit, so whatever an orderly stop writes lands only in the old file,
  // and the next start sees the state from the moment of the kill.
  database.execute({ sql: 'VACUUM INTO ?', args: [left] });
  await quit();
  file = left;
}

/**
 * Two sources go in, but the first test expects one back, with ' Feed ' trimmed to 'Feed'.
 */
const report = (title: string): ScheduledWork => ({
  entryCount: 3,
  report: {
    title,
    contentMd: '# Today',
    periodStart: 1,
    periodEnd: 2,
    sources: [
      { feedTitle: ' Feed ', title: 'A', url: 'https://a.b' },
      { feedTitle: 'Feed', title: 'B', url: '' },
    ],
  },
});

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  events = [];
  // Set before start, so events sent while starting are recorded as well.
  vi.spyOn(ipc, 'sendToAll').mockImplementation((channel, payload) => void events.push([channel, payload]));
  file = join(mkdtempSync(join(tmpdir(), 'schedule-')), 'memory.db1');
  work = async ({ task }) => report(task.name);
  registerScheduledTaskHandlers();
  await start();
});
afterEach(async () => {
  await quit();
  vi.restoreAllMocks();
});

/**
 * Strips the prefix from the channel names, so tests write 'create' for 'scheduledTasks:create'
 * and keep the payload and answer types of that channel.
 */
type Asked = keyof Requests extends infer C
  ? C extends `scheduledTasks:${infer Name}`
    ? Name
    : never
  : never;

/**
 * Gives back the whole answer, for tests that expect a refusal; read below unwraps the data.
 */
const ask = <Name extends Asked>(name: Name, payload: AskOf<`scheduledTasks:${Name}`>) =>
  ipc.invoke({} as Requester, `scheduledTasks:${name}`, payload) as Promise<
    AnswerOf<`scheduledTasks:${Name}`>
  >;
/**
 * Throws when the answer is a failure, so a refusal that a test didn't expect fails it at once
 * with the real message.
 */
async function read<Name extends Asked>(name: Name, payload: AskOf<`scheduledTasks:${Name}`>) {
  const answer = (await ask(name, payload)) as { success: boolean; data: unknown; error?: string };
  if (!answer.success) throw new Error(answer.error);
  return answer.data as Extract<AnswerOf<`scheduledTasks:${Name}`>, { success: true }> extends {
    data: infer Data;
  }
    ? Data
    : never;
}

const fresh = {
  type: 'inspiration-summary' as const,
  name: ' 早报 ',
  cron: '0 8 * * *',
  prompt: '',
  config: DEFAULT_SUMMARY_CONFIG,
};
const create = async (changes = {}) => (await read('create', { ...fresh, ...changes })).taskId;
/**
 * Runs come newest first, so the first is the latest. A task without runs gives undefined here
 * despite the type.
 */
const lastRun = async (taskId: string) => (await read('listRuns', { taskId }))[0]!;
const ended = (taskId: string, status: string) =>
  vi.waitFor(async () => expect(await lastRun(taskId)).toMatchObject({ status }));

test('a run leaves a report, which is read and deleted', async () => {
  // A disabled task has no next time, hence the null nextRunAt below, yet it can still be run by
  // hand.
  const taskId = await create({ enabled: false });
  const { runId } = await read('runNow', { taskId });
  expect(await ask('runNow', { taskId })).toEqual({ success: false, error: 'Task already running' });
  await ended(taskId, 'completed');
  // Polls, because the events may follow the write of the completed status. Their order counts:
  // the runs first, then the unread count.
  await vi.waitFor(() =>
    expect(events.slice(-2)).toEqual([
      ['scheduledTasks:runsUpdated', { taskId, runs: [expect.objectContaining({ entryCount: 3 })] }],
      ['scheduledTasks:unreadChanged', { count: 1 }],
    ]),
  );
  const [task] = await read('list', undefined);
  expect(task).toMatchObject({ name: '早报', nextRunAt: null, reportCount: 1 });
  expect(task!.lastRunAt).toBe((await lastRun(taskId)).finishedAt);

  const reportId = (await read('listReports', undefined))[0]!.id;
  expect(await read('getReport', { reportId })).toMatchObject({
    runId,
    contentMd: '# Today',
    readAt: null,
    sources: [{ feedTitle: 'Feed', title: 'A', url: 'https://a.b' }],
  });
  await read('markReportRead', { reportId });
  expect(await read('getUnreadReportCount', undefined)).toEqual({ count: 0 });
  await read('deleteReport', { reportId });
  expect(await ask('deleteReport', { reportId })).toEqual({ success: false, error: 'Report not found' });
});

test.each([
  ['* * * * * *', {}, 'exactly 5 parts'],
  ['', { scope: { mode: 'feeds' } }, 'Cron expression is required'],
  [fresh.cron, { scope: { mode: 'categories', categoryIds: [] } }, 'Select at least one category'],
  [fresh.cron, { scope: { mode: 'feeds' } }, 'Select at least one feed'],
  [fresh.cron, { lookback: { value: 0, unit: 'days' } }, 'Lookback value must be at least 1'],
  [fresh.cron, { lookback: undefined }, 'Invalid task config'],
])('a task of "%s" with %j is refused', async (cron, config, error) => {
  // The spread copies a key even when its value is undefined, so the last case really removes the
  // default lookback. In the second case cron and config are both bad, and the cron error is the
  // one reported.
  const task = { ...fresh, cron, config: { ...DEFAULT_SUMMARY_CONFIG, ...config } };
  const refused = { success: false, error: expect.stringContaining(error) };
  expect(await ask('create', task as typeof fresh)).toEqual(refused);
  expect(await read('list', undefined)).toEqual([]);
});

test.each([
  ['a quit', quit],
  ['a kill', kill],
])('a run that %s cuts off goes on at the next start, and writes one report', async (_, end) => {
  const taskId = await create();
  const begun = gate();
  // Hangs until the run is aborted, so only the end of the program can cut it off.
  work = ({ signal }) => {
    begun.open();
    return new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
  };
  await read('runNow', { taskId });
  // Without this wait the program could end before the work had begun, and the test would no
  // longer cover a run that is cut off.
  await begun.opened;
  await end();
  // Swapped before the start, since the run may be taken up again as soon as the queue is ready.
  work = async () => report('late');
  await start();
  await ended(taskId, 'completed');
  expect(await read('listReports', {})).toHaveLength(1);
  // One run in the list means that the interrupted one was continued, not replaced by a second.
  expect(await read('listRuns', { taskId })).toHaveLength(1);
});

test('a cancelled run leaves no report, whatever its model still answers', async () => {
  const taskId = await create();
  const [begun, answer] = [gate(), gate()];
  // Ignores the abort signal on purpose: the report still arrives after the cancellation and has
  // to be dropped.
  work = async () => {
    begun.open();
    await answer.opened;
    return report('too late');
  };
  const { runId } = await read('runNow', { taskId });
  await begun.opened;
  expect(await read('cancelRun', { runId })).toEqual({ success: true });
  expect(await read('cancelRun', { runId })).toEqual({ success: false });
  answer.open();
  // The next one waits until the other has ended.
  work = async () => ({ entryCount: 0 });
  await read('runNow', { taskId });
  await ended(taskId, 'completed');
  expect((await read('listRuns', { taskId }))[1]).toMatchObject({ status: 'cancelled', error: 'Cancelled' });
  expect(await read('listReports', {})).toEqual([]);
});

test('a run whose place in the queue was cancelled does not silence its schedule', async () => {
  // The first task holds the queue until the gate opens, so the second's run is still waiting when
  // it is cancelled.
  const [busy, waiting] = [await create(), await create()];
  const answer = gate();
  work = async () => {
    await answer.opened;
    return { entryCount: 0 };
  };
  await read('runNow', { taskId: busy });
  const { queueTaskId } = await read('runNow', { taskId: waiting });
  // Goes to the queue directly instead of through cancelRun; the run's own record must still end
  // as cancelled, or the next runNow would be refused as already running.
  await taskQueueService.cancel(queueTaskId);
  expect(await lastRun(waiting)).toMatchObject({ status: 'cancelled' });
  answer.open();
  await read('runNow', { taskId: waiting });
  await ended(waiting, 'completed');
});

test('a deleted schedule takes its runs and reports with it, the one under way too', async () => {
  const taskId = await create();
  await read('runNow', { taskId });
  await ended(taskId, 'completed');
  const [begun, answer] = [gate(), gate()];
  work = async () => {
    begun.open();
    await answer.opened;
    return report('too late');
  };
  await read('runNow', { taskId });
  await begun.opened;
  await read('delete', { taskId });
  answer.open();
  // The new task's run has to wait for the old work to end, so its completion shows that the late
  // report has already come in when the lists are checked.
  const next = await create();
  work = async () => ({ entryCount: 0 });
  await read('runNow', { taskId: next });
  await ended(next, 'completed');
  expect(await read('listReports', {})).toEqual([]);
  expect(await read('listRuns', { taskId })).toEqual([]);
});

test('a failed run says why, and the next time is one to come', async () => {
  const taskId = await create();
  // One millisecond after the epoch, so the stored time is long past and has to be moved on when
  // the run ends, even though it fails.
  database.execute('UPDATE scheduled_tasks SET next_run_at = 1');
  work = async () => {
    throw new Error('No chat model');
  };
  await read('runNow', { taskId });
  await ended(taskId, 'failed');
  expect(await lastRun(taskId)).toMatchObject({ error: 'No chat model', entryCount: null });
  expect((await read('get', { taskId })).nextRunAt).toBeGreaterThan(Date.now());

  // Made past once more, this time to see that a start also moves it on.
  database.execute('UPDATE scheduled_tasks SET next_run_at = 1');
  await quit();
  await start();
  expect((await read('get', { taskId })).nextRunAt).toBeGreaterThan(Date.now());
});

test('damaged tasks leave the others alone, and runs that nobody takes up are closed', async () => {
  const [whole, broken, odd] = [await create(), await create(), await create()];
  // A config that isn't JSON drops the task from the list, while a cron of six parts leaves it
  // listed.
  database.execute({ sql: "UPDATE scheduled_tasks SET config = '{' WHERE id = ?", args: [broken] });
  database.execute({ sql: "UPDATE scheduled_tasks SET cron = '* * * * * *' WHERE id = ?", args: [odd] });
  // Written straight into the table, so no place in the queue belongs to this run and the next
  // start has to close it.
  const stale =
    "INSERT INTO scheduled_task_runs (id, task_id, status, started_at) VALUES ('r', ?, 'running', 1)";
  database.execute({ sql: stale, args: [whole] });
  await quit();
  await start();
  expect((await read('list', undefined)).map(({ id }) => id)).toEqual([whole, odd]);
  expect(await lastRun(whole)).toMatchObject({ status: 'failed', error: 'Interrupted by app restart' });
  // It can still be run by hand, and mended.
  await read('runNow', { taskId: odd });
  await ended(odd, 'completed');
  await read('update', { taskId: odd, cron: '0 9 * * *' });
});

test('the clock starts a run, and only one at a time', async () => {
  // Months count from 0, so this is 4 January 2027 at 07:59:50. The 15 seconds below lead to
  // 08:00:05, just past one full minute.
  vi.useFakeTimers({ now: new Date(2027, 0, 4, 7, 59, 50), toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  try {
    const answer = gate();
    work = async () => {
      await answer.opened;
      return { entryCount: 0 };
    };
    const taskId = await create({ cron: '* * * * *' });
    await vi.advanceTimersByTimeAsync(15_000);
    expect(await read('listRuns', { taskId })).toEqual([expect.objectContaining({ trigger: 'cron' })]);
    expect(events.at(-1)).toMatchObject(['scheduledTasks:runsUpdated', { taskId }]);
    // Three more full minutes go by, up to 08:03:05, but the first run still waits at the gate, so
    // no other is added.
    await vi.advanceTimersByTimeAsync(180_000);
    expect(await read('listRuns', { taskId })).toHaveLength(1);
    // The computer sleeps until noon.
    answer.open();
    await vi.waitFor(async () => expect((await lastRun(taskId)).status).toBe('completed'));
    await read('update', { taskId, cron: '0 9 * * *' });
    // Moves the date without firing timers, as sleep does. Nine o'clock has passed by then, and
    // the missed run is made up within 31 seconds.
    vi.setSystemTime(new Date(2027, 0, 4, 12));
    await vi.advanceTimersByTimeAsync(31_000);
    expect(await read('listRuns', { taskId })).toHaveLength(2);
  } finally {
    vi.useRealTimers();
  }
});

test('eight o’clock is that of the place where the computer is', async () => {
  const { TZ } = process.env;
  // Stops the clocks that beforeEach started on real timers, so that the new start runs on the
  // fake ones.
  await quit();
  vi.useFakeTimers({ now: Date.UTC(2027, 0, 4, 20), toFake: ['Date', 'setTimeout', 'setInterval'] });
  try {
    process.env.TZ = 'Europe/Berlin';
    await start();
    const taskId = await create();
    const nextHour = async () => new Date((await read('get', { taskId })).nextRunAt!).getUTCHours();
    // It is 21:00 in Berlin, an hour ahead of UTC in winter, so the next eight o'clock there is
    // 07:00 UTC.
    expect(await nextHour()).toBe(7);
    process.env.TZ = 'Asia/Shanghai';
    await vi.advanceTimersByTimeAsync(60_000);
    // Within a minute the time is reckoned anew: Shanghai is eight hours ahead, so eight o'clock
    // there is 00:00 UTC. Four hours on it is 00:01 UTC, and the run has started.
    expect(await nextHour()).toBe(0);
    await vi.advanceTimersByTimeAsync(4 * 3_600_000);
    expect(await read('listRuns', { taskId })).toHaveLength(1);
  } finally {
    vi.useRealTimers();
    // Assigning undefined to an environment variable would store the text 'undefined', so an unset
    // TZ has to be deleted.
    if (TZ === undefined) delete process.env.TZ;
    else process.env.TZ = TZ;
  }
});

test('a model that never answers ends its run after ten minutes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const taskId = await create();
    const begun = gate();
    work = ({ signal }) => {
      begun.open();
      return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
    };
    await read('runNow', { taskId });
    await begun.opened;
    // 600,000 ms are ten minutes. The signal then aborts, the work rejects with its reason, and
    // the run ends as failed, not cancelled.
    await vi.advanceTimersByTimeAsync(600_000);
    expect(await lastRun(taskId)).toMatchObject({
      status: 'failed',
      error: 'The run took longer than 10 minutes',
    });
  } finally {
    vi.useRealTimers();
  }
});
