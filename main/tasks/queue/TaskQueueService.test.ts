/*
 * Runs a task queue against an in-memory SQL database with hand-made handlers in place of the real
 * work, and checks what callers, hooks and subscribers get to see. A test begins with start, which
 * registers handlers and a recording hook, opens the queue and leaves its stop function in a
 * shared variable for the clean-up. Calling start again in the same test plays a restart, because
 * both queues use the same database. Tests steer the work through promises they settle themselves,
 * let the queue settle with turns, and read ends through end. Where waiting matters, only the
 * named clock functions are faked, so setImmediate goes on working.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { type BackgroundTask, isDeleted, mayBePaid, type TaskType } from '../../../common/tasks';
import { type Database, openDatabase } from '../../../platform/database';
import { gate } from '../../../tests/doubles';
import { GatewayError, NoAnswer, NonsenseAnswer, OrderUnanswered } from '../../remote';
import type { TaskQueueUpdate } from './QueueUpdates';
import { type RemoteTaskHandler, type RunTaskHandler, TaskRejected } from './TaskHandler';
import { TaskQueueService } from './TaskQueueService';

/**
 * One database per test. Every start within the test opens its queue on it, so a second queue
 * finds the rows that the first one left.
 */
let database: Database;
/**
 * Belongs to the queue that was started last. A test that starts a second queue without calling
 * this first leaves the older one unstopped, which is how a killed program is played.
 */
let stop: () => Promise<void> | undefined = () => undefined;
beforeEach(() => {
  database = openDatabase(':memory:');
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
});
afterEach(async () => {
  // Several tests have stopped their queue by themselves before they get here, so stopping twice
  // must do no harm.
  await stop();
  // Without this, a test that starts no queue would stop the queue of the test before it once
  // more.
  stop = () => undefined;
});

/**
 * What a test holds of one start. The list of ends is filled by a hook of that queue alone, so
 * after a restart the two lists show who was told what.
 */
interface Started {
  queue: TaskQueueService;
  /** Tasks in the order of their ends. */
  ended: BackgroundTask[];
  /**
   * Waits until the recording hook has heard of the task, which can be later than the change of
   * its status. It gives the first end recorded for the id: after a resume, the list has to be
   * emptied to see the second one.
   */
  end(id: string): Promise<BackgroundTask>;
}

/**
 * The handlers and the hook are registered before init, because init takes up the tasks it finds
 * in the database, and these need their handler and may end soon.
 */
async function start(...handlers: (RunTaskHandler | RemoteTaskHandler)[]): Promise<Started> {
  const queue = new TaskQueueService();
  const ended: BackgroundTask[] = [];
  for (const handler of handlers) queue.registerHandler(handler);
  // The void drops the new length that push returns, so the hook hands nothing back to the queue.
  queue.registerTaskCompleteHook((task) => void ended.push(task));
  stop = await queue.init(database);
  // Throwing makes waitFor look again after 2 ms. While timers are faked, waitFor also moves them
  // on by those 2 ms at each look, so a test that counts milliseconds has to allow for it.
  const end = (id: string) =>
    vi.waitFor(
      () => {
        const task = ended.find((one) => one.id === id);
        if (!task) throw new Error('The task has not ended');
        return task;
      },
      { interval: 2 },
    );
  return { queue, ended, end };
}

/** Ends each run when the test says so. */
function byHand(type: TaskType): RunTaskHandler & { runs: { name: unknown; finish(): void }[] } {
  // Ordered by when the runs began, not by when their tasks were enqueued. A task that still waits
  // has no entry, so the length tells how many were started.
  const runs: { name: unknown; finish(): void }[] = [];
  // The promise never rejects and the abort signal is not looked at: a cancelled run stays open
  // until the test finishes it.
  const run = (args: Record<string, unknown>) =>
    new Promise<{ result: Record<string, unknown>; paths: string[] }>((resolve) => {
      runs.push({
        name: args.name,
        finish: () => resolve({ result: { name: args.name }, paths: ['a.png'] }),
      });
    });
  return { type, run, runs };
}

/** The queue takes its steps between the turns of the event loop, never by the clock: after these it has come to rest. */
async function turns(): Promise<void> {
  // Ten turns leave room for chains of several awaits. This works under faked timers too, since
  // the tests here fake Date, setTimeout or clearTimeout but not setImmediate.
  for (let turn = 0; turn < 10; turn++) await new Promise((resolve) => setImmediate(resolve));
}

// Images and sounds share three places. Of the five, 1, 2 and 3 start while 4 and 5 wait; the
// renders have a single place of their own, so "a" runs beside them and "b" waits.
test('three media tasks run at once, every other type alone, the oldest first', async () => {
  const [image, sound, render] = [
    byHand('generate-image'),
    byHand('generate-audio'),
    byHand('zeravuraru-render'),
  ];
  const { queue, end } = await start(image, sound, render);
  const first = queue.enqueue('generate-image', { name: 1 });
  queue.enqueue('generate-audio', { name: 2 });
  queue.enqueue('generate-image', { name: 3 });
  queue.enqueue('generate-audio', { name: 4 });
  queue.enqueue('generate-image', { name: 5 });
  const render1 = queue.enqueue('zeravuraru-render', { name: 'a' });
  queue.enqueue('zeravuraru-render', { name: 'b' });
  // Reads the runs afresh at each call and groups them by handler, so [[1, 3], [2], ['a']] means
  // images 1 and 3, sound 2 and render "a".
  const started = () => [image, sound, render].map(({ runs }) => runs.map(({ name }) => name));

  await turns();
  expect(started()).toEqual([[1, 3], [2], ['a']]);
  image.runs[0]!.finish();
  expect(await end(first)).toMatchObject({
    status: 'completed',
    progress: 100,
    result: { name: 1, paths: ['a.png'] },
  });
  await turns();
  // The free place goes to 4, the older one, although 5 is of the same type as the task that
  // ended.
  expect(started()).toEqual([[1, 3], [2, 4], ['a']]);
  render.runs[0]!.finish();
  await end(render1);
  await turns();
  expect(started()).toEqual([
    [1, 3],
    [2, 4],
    ['a', 'b'],
  ]);
});

// Four states side by side: an image that runs, an image that is done, a render that runs and a
// render that waits behind it.
test('a cancel that was answered holds, and the hooks hear of it once', async () => {
  const image = byHand('generate-image');
  const render = byHand('zeravuraru-render');
  const { queue, ended, end } = await start(image, render);
  const running = queue.enqueue('generate-image', {});
  const done = queue.enqueue('generate-image', {});
  const blocking = queue.enqueue('zeravuraru-render', {});
  const waiting = queue.enqueue('zeravuraru-render', {});
  await turns();

  image.runs[1]!.finish();
  await end(done);
  // A task that has ended cannot be cancelled any more, and the answer says so.
  expect(await queue.cancel(done)).toBe(false);
  expect(await queue.cancel(waiting)).toBe(true);
  expect(await queue.cancel(running)).toBe(true);
  // The status changes as soon as the cancel is answered, while the work itself is still open. The
  // hooks hear of it only when that work settles.
  expect(queue.getTaskById(running)).toMatchObject({ status: 'cancelled', error: 'Aborted' });
  // A running task has to be cancelled before it can be deleted.
  expect(queue.deleteTask(blocking)).toBe(false);

  // The work does not look at the signal and brings its result all the same, even after its task is deleted.
  expect(queue.deleteTask(running)).toBe(true);
  image.runs[0]!.finish();
  expect(await end(running)).toMatchObject({ status: 'cancelled', error: 'Aborted' });
  // This one never ran, so there was nothing to abort and it carries no error text.
  expect((await end(waiting)).error).toBeUndefined();
  // The render that still runs is missing, and a second report of the cancelled image would make
  // the list four long. The order of the ends does not matter here, hence the sorting.
  expect(ended.map(({ id }) => id).sort()).toEqual([done, waiting, running].sort());
  expect(queue.deleteTask(waiting)).toBe(true);
  expect(queue.getTaskById(waiting)).toBeUndefined();
});

test('an order is taken back until it goes out, also from a task that makes ready for it', async () => {
  const ready = gate();
  const submit = vi.fn(async () => ({ externalTaskId: 'job' }));
  const film: RemoteTaskHandler = {
    type: 'generate-video',
    prepare: async (args) => {
      // Holds the second and third task in their preparation, before submit, until the gate opens.
      if (args.isSlow) await ready.opened;
      return args;
    },
    submit,
    poll: async () => ({ status: 'running' }),
  };
  const { queue, ended, end } = await start(film);
  // Travels with the order and comes back as takenBack in the result, so that a hook can restore
  // the state from before the order.
  const nodeBefore = { status: 'done' };
  const [ordered, ...others] = [false, true, true, false].map((isSlow) =>
    queue.enqueue('generate-video', { isSlow }, { nodeBefore }),
  );
  await vi.waitFor(() => expect(submit).toHaveBeenCalled());
  // Only the first has reached submit and can no longer be taken back. The next two are still in
  // prepare, and the fourth has not ordered either.
  expect(await Promise.all([ordered!, ...others].map((id) => queue.takeBack(id)))).toEqual([
    false,
    true,
    true,
    true,
  ]);
  // Tasks that were taken back leave the list at once, even those whose prepare has not returned
  // yet.
  expect(queue.getQueue().map(({ id }) => id)).toEqual([ordered]);
  ready.open();
  for (const id of others) {
    expect(await end(id)).toMatchObject({ status: 'cancelled', result: { takenBack: nodeBefore } });
  }
  await turns();
  // One order and three ends: a prepare that returns after its task was taken back does not lead
  // on to submit.
  expect([submit.mock.calls.length, ended.length]).toEqual([1, 3]);
  // The job that was ordered reports "running" for ever, so it has to be ended by a cancel.
  expect(await queue.cancel(ordered!)).toBe(true);
});

test('who waits for the ends of a project hears when their hooks are done, and waits for no other project', async () => {
  const { queue } = await start({ type: 'generate-image', run: async () => ({ result: {}, paths: [] }) });
  const written = gate();
  let isWritten = false;
  const hook = vi.fn(async () => {
    await written.opened;
    isWritten = true;
  });
  queue.registerTaskCompleteHook(hook);
  queue.enqueue('generate-image', { projectId: 'p' });
  await vi.waitFor(() => expect(hook).toHaveBeenCalled());
  // Returns although a hook for project "p" is still at work. If it waited for all projects, the
  // test would hang here, because the gate opens only later.
  await queue.untilTold('other');
  expect(isWritten).toBe(false);
  // Reads the flag at the moment the wait is over. A wait that ended before the hook had finished
  // would give false.
  const told = queue.untilTold('p').then(() => isWritten);
  written.open();
  expect(await told).toBe(true);
});

// Renders run one at a time: the first "gone" runs, the second "gone" and "here" wait behind it.
test('a deleted project takes its tasks with it, and no other', async () => {
  const render = byHand('zeravuraru-render');
  const { queue } = await start(render);
  const ids = ['gone', 'gone', 'here'].map((projectId) => queue.enqueue('zeravuraru-render', { projectId }));
  await turns();
  // Resolves although the running render has not finished. Its place becomes free only with the
  // next line.
  await queue.endProject('gone');
  render.runs[0]!.finish();
  await turns();
  expect(ids.map((id) => queue.getTaskById(id)?.status)).toEqual(['cancelled', 'cancelled', 'running']);
  // The two runs are the first "gone" and "here". The second "gone" was cancelled while it waited
  // and never started.
  expect(render.runs).toHaveLength(2);
});

test('tasks of a dropped episode know no node: the next episode of that name has one like it', async () => {
  const image = byHand('generate-image');
  const { queue, ended, end } = await start(image);
  const order = (episodeId: string) =>
    queue.enqueue('generate-image', { projectId: 'drama', episodeId, nodeId: 'S01' });
  const made = order('ep-002');
  await turns();
  image.runs[0]!.finish();
  await end(made);
  // The image of "ep-002" is enqueued first and is therefore runs[1], the one finished below.
  const [running, other] = [order('ep-002'), order('ep-001')];
  await turns();
  await queue.endProject('drama', ['ep-002']);
  image.runs[1]!.finish();
  await end(running);
  // Both tasks of "ep-002" have lost their node, the finished one as well as the running one. The
  // task of "ep-001" keeps it, although the node has the same name.
  expect(queue.getQueue({ nodeId: 'S01' }).map(({ id }) => id)).toEqual([other]);
  expect(ended.at(-1)).toMatchObject({ id: running, status: 'cancelled' });
  // The hooks get the arguments without the node as well, so a late end cannot be written to a
  // node of the same name in the next episode.
  expect(ended.at(-1)?.args).not.toHaveProperty('nodeId');
});

/** A job at a remote service: each call takes its next answer, an error is thrown. */
function remote(answers: { poll: unknown[]; download?: unknown[] }): RemoteTaskHandler & { submits: number } {
  // The last answer stays for all further calls: [running, done] gives "running" once and then
  // "done" however often it is asked. An empty list gives undefined.
  const next = async (list: unknown[]) => {
    const answer = list.length > 1 ? list.shift() : list[0];
    if (answer instanceof Error) throw answer;
    return answer as never;
  };
  return {
    type: 'generate-video',
    submits: 0,
    async submit() {
      // Counts orders, which is how tests prove that nothing was paid for twice. It goes through
      // this, so submit has to be called on the handler itself.
      this.submits++;
      return { externalTaskId: 'job-1' };
    },
    poll: () => next(answers.poll),
    // The default is a list with one answer, and that answer is itself a list of paths, hence the
    // double brackets.
    download: () => next(answers.download ?? [['video.mp4']]),
  };
}
/**
 * Passed as the arguments of a task and stored with it, so a resumed or restarted task polls every
 * millisecond too.
 */
const quick = { pollConfig: { pollIntervalMs: 1 } };
const done = { status: 'completed', result: { videoUrl: 'https://host/v' } };

test('lost answers do not end a job that was paid for', async () => {
  // A plain error becomes a passing fault by its status of 502. Without a status it would end the
  // job, as the handler fault further down does.
  const badGateway = Object.assign(new Error('502'), { status: 502 });
  // Three polls go wrong in different ways, the fourth says "running", the fifth is done, and then
  // the first download is lost. The one submit has to last through all of it.
  const handler = remote({
    poll: [new NoAnswer('asleep'), badGateway, new NonsenseAnswer('<html>'), { status: 'running' }, done],
    download: [new NoAnswer('asleep'), ['video.mp4']],
  });
  const { queue, end } = await start(handler);
  const task = await end(queue.enqueue('generate-video', quick));
  expect(task).toMatchObject({
    status: 'completed',
    result: { videoUrl: 'https://host/v', paths: ['video.mp4'] },
  });
  expect(handler.submits).toBe(1);
});

test('what was paid for but found no room fails in words, and a retry only fetches it', async () => {
  const handler = remote({
    poll: [done],
    download: [Object.assign(new Error('no space'), { code: 'ENOSPC' }), ['video.mp4']],
  });
  const { queue, end } = await start(handler);
  const task = await end(queue.enqueue('generate-video', quick));
  // The message tells the user in Chinese that the disk is short of space, in place of the raw
  // error text.
  expect(task).toMatchObject({ status: 'failed', error: expect.stringMatching(/磁盘空间不足/) });
  const { paid } = queue.planRetry(task);
  expect(paid).toMatchObject({ externalTaskId: 'job-1' });
  // Handing the payment to a new task makes it skip submit: it asks for "job-1" again and
  // downloads, so the count of orders stays at one.
  expect((await end(queue.enqueue('generate-video', quick, { paid }))).status).toBe('completed');
  expect(handler.submits).toBe(1);

  handler.poll = async () => ({ status: 'failed', error: 'bad prompt' });
  // The service itself gave this job up, so there is nothing to fetch and a retry starts from
  // nothing.
  expect(queue.planRetry(await end(queue.enqueue('generate-video', quick)))).toEqual({});
});

/** Some services know nothing of an order until a while has passed. */
const unknown = Object.assign(new Error('No such job'), { status: 404 });

test('a service that does not know a job yet is asked again, and believed after five minutes', async () => {
  // Both steps meet the 404 once and then succeed, so the patience covers the download as well as
  // the poll.
  const handler = remote({ poll: [unknown, done], download: [unknown, ['video.mp4']] });
  const { queue, end } = await start(handler);
  expect((await end(queue.enqueue('generate-video', quick))).status).toBe('completed');
  expect(handler.submits).toBe(1);

  handler.poll = async () => {
    // Each poll moves the date on by a minute, so the five minutes pass within a few polls.
    vi.setSystemTime(Date.now() + 60_000);
    throw unknown;
  };
  // Only the date is faked. The pause between two polls still uses real timers and lasts a
  // millisecond.
  vi.useFakeTimers({ toFake: ['Date'] });
  const gone = await end(queue.enqueue('generate-video', quick));
  vi.useRealTimers();
  // Once the time is over, the task fails with the words of the service itself.
  expect(gone).toMatchObject({ status: 'failed', error: 'No such job' });
});

test('a picture that is not at its address yet is fetched by a press, as often as it takes in five minutes', async () => {
  const send = vi.fn(async () => ({ url: 'picture' }));
  const { queue, end } = await start({
    type: 'generate-image',
    async run(_args, _folder, { order }) {
      // Calls send only when the task brings no payment along. Otherwise it gives back the answer
      // that was kept, and the run goes straight on to fetching, which fails here.
      await order(send);
      throw unknown;
    },
  });
  const press = async (last?: BackgroundTask) =>
    end(queue.enqueue('generate-image', {}, { paid: last && queue.planRetry(last).paid }));
  let task = await press();
  for (let presses = 0; presses < 3; presses++) task = await press(task);
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.setSystemTime(Date.now() + 300_000);
  // The first miss after the five minutes must still leave the payment in place: otherwise the
  // second press would call send again, and the count below would be two.
  for (let misses = 0; misses < 2; misses++) task = await press(task);
  vi.useRealTimers();
  expect(send).toHaveBeenCalledOnce();
  // After the last miss the message asks for a new generation, and the retry no longer carries the
  // old payment.
  expect([task.error, queue.planRetry(task)]).toEqual([expect.stringMatching(/再次生成/), {}]);
});

test('a deleted task that knows of a payment stays for who orders next, until a later one counts', async () => {
  // An order without an answer may have been paid for, a refused one was not. Any other word for
  // "how" finds no entry here and gets a picture.
  const ends: Record<string, () => Promise<never>> = {
    lost: () => Promise.reject(new OrderUnanswered('No answer')),
    refused: () => Promise.reject(new Error('No credit')),
  };
  const { queue, end } = await start({
    type: 'generate-image',
    async run({ how }, _folder, { order }) {
      const made = await order(ends[String(how)] ?? (async () => ({ url: 'picture' })));
      if (how === 'paid') throw new Error('The disk is full');
      return { result: made, paths: [] };
    },
  });
  // The tasks are made one after another, so for each node it is certain which order is the later
  // one.
  const make = (nodeId: string, how: string) =>
    end(queue.enqueue('generate-image', { projectId: 'p', nodeId, how }));
  const tasks = [
    await make('a', 'paid'),
    await make('b', 'lost'),
    await make('b', 'made'),
    await make('c', 'refused'),
    await make('d', 'lost'),
    await make('d', 'lost'),
  ];
  // Shows tasks by their place in the list above, with a mark for those that are deleted but still
  // kept.
  const left = () =>
    queue.getQueue().map((task) => [tasks.findIndex(({ id }) => id === task.id), isDeleted(task)]);
  // From the top of the list, as users do.
  for (const { id } of tasks.slice(2).toReversed()) expect(queue.deleteTask(id)).toBe(true);
  // The lost one for "b" would count without the one after it.
  expect(left()).toEqual([
    [0, false],
    [1, false],
    [2, true],
    [5, true],
  ]);
  for (const { id } of tasks.slice(0, 2)) expect(queue.deleteTask(id)).toBe(true);
  // With 1 deleted there is nothing left for 2 to outweigh, so both go. 0 stays for its known
  // payment and 5 for its possible one.
  expect(left()).toEqual([
    [0, true],
    [5, true],
  ]);
  // The two kinds of knowledge exclude each other here: 0 has an answer that a retry can fetch,
  // while 5 has only the chance that it was charged.
  const known = queue.getQueue().map((task) => [queue.planRetry(task).paid !== undefined, mayBePaid(task)]);
  expect(known).toEqual([
    [true, false],
    [false, true],
  ]);
});

test('a task that ends while the disk is full has ended for everybody, and on the disk once there is room', async () => {
  const image = byHand('generate-image');
  const { queue, end } = await start(image);
  const id = queue.enqueue('generate-image', {});
  await turns();
  // The spy stands on transaction, whatever its name says. Single statements through execute still
  // work.
  const execute = vi.spyOn(database, 'transaction').mockImplementation(() => {
    throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
  });
  image.runs[0]!.finish();
  expect((await end(id)).status).toBe('completed');
  // The queue answers from what it knows, not from the row it could not write, so nothing seems to
  // be running any more.
  expect([queue.countUnfinished(), queue.getQueue({ status: 'running' })]).toEqual([0, []]);
  execute.mockRestore();
  // With room on the disk again, stopping writes down the end that was held back.
  await stop();
  expect(database.execute('SELECT status FROM background_tasks').rows).toEqual([{ status: 'completed' }]);
});

test('on a full disk nothing is ordered that a restart would order again, and what waits begins once there is room', async () => {
  // Taken before the spy replaces it, so that the mock can pass on the statements it does not
  // refuse.
  const { execute } = database;
  let refused: RegExp | undefined;
  vi.spyOn(database, 'execute').mockImplementation((statement, reader) => {
    if (refused?.test(typeof statement === 'string' ? statement : statement.sql)) {
      throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
    }
    return execute(statement, reader) as never;
  });
  const send = vi.fn(async () => ({ url: 'picture' }));
  const { queue, end } = await start({
    type: 'generate-image',
    run: async (_args, _folder, { order }) => ({ result: await order(send), paths: [] }),
  });
  // Refuses a write that has to succeed before the order goes out. The task fails and send is not
  // reached, so there is no order that a restart could repeat.
  refused = /SET status = \?/;
  const failed = await end(queue.enqueue('generate-image', {}));
  expect(failed).toMatchObject({ status: 'failed', error: expect.stringMatching(/磁盘空间不足/) });
  expect(send).not.toHaveBeenCalled();
  expect(queue.planRetry(failed)).toEqual({});

  // Now the start itself cannot be written down. The task is not failed for that but stays
  // waiting.
  refused = /SET status = 'running'/;
  // Faked before the task is enqueued, so that the timer for the next try is a faked one and ten
  // seconds pass at once.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const waiting = queue.enqueue('generate-image', {});
  await turns();
  refused = undefined;
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect((await end(waiting)).status).toBe('completed');
});

test('who could not write down an end on a full disk is told once more, and nobody else', async () => {
  const { queue, ended, end } = await start({
    type: 'generate-image',
    run: async () => ({ result: {}, paths: [] }),
  });
  const writes = vi
    .fn()
    .mockRejectedValueOnce(Object.assign(new Error('no space'), { code: 'ENOSPC' }))
    .mockResolvedValue(undefined);
  queue.registerTaskCompleteHook(writes);
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  await end(queue.enqueue('generate-image', {}));
  await turns();
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(writes).toHaveBeenCalledTimes(2);
  // The recording hook took the end the first time and is not told again. Only the hook that
  // failed is.
  expect(ended).toHaveLength(1);
});

test('an order whose answer the program did not live to hear is not placed again by itself', async () => {
  const orders: string[] = [];
  const handler: RunTaskHandler = {
    type: 'generate-image',
    async run(_args, _folder, { order }) {
      const { url } = await order(async () => {
        orders.push('picture');
        // Never settles: the order went out, and its answer is never heard.
        return new Promise<Record<string, unknown>>(() => undefined);
      });
      return { result: { url }, paths: [] };
    },
  };
  const before = await start(handler);
  const id = before.queue.enqueue('generate-image', {});
  await vi.waitFor(() => expect(orders).toHaveLength(1));
  // Killed: nothing is told to stop.
  const { queue, end } = await start(handler);
  // The new queue cannot know whether the order was carried out. It fails the task with a message
  // that it may be done and charged, in place of ordering a second time.
  expect(await end(id)).toMatchObject({
    status: 'failed',
    error: expect.stringMatching(/可能已经完成并计费/),
  });
  expect(orders).toHaveLength(1);
  // Without an answer there is no job to ask for, so a retry has nothing to fetch.
  expect(queue.planRetry(queue.getTaskById(id)!)).toEqual({});
});

test('a computer that sleeps through the deadline asks again when it wakes', async () => {
  const handler = remote({ poll: [{ status: 'running' }] });
  const { queue, end } = await start(handler);
  // Bound before the spy is set, otherwise the mock would call itself without end.
  const awake = performance.now.bind(performance);
  let slept = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => awake() + slept);
  handler.poll = async () => {
    if (slept > 0) return done;
    // The first poll lets eight hours go by and then fails, as if the computer had slept in the
    // middle of a request. The job completes only if it is polled once more despite the deadline.
    slept = 8 * 3_600_000;
    throw new NoAnswer('asleep');
  };
  expect((await end(queue.enqueue('generate-video', quick))).status).toBe('completed');
  clock.mockRestore();
});

// These answers are final, unlike the lost ones above. An error without a status counts as a fault
// of the handler, and a refusal without a reason gets the text "Task failed".
test.each([
  ['a refusal', [{ status: 'failed', error: 'bad prompt' }], 'bad prompt'],
  ['a refusal without a reason', [{ status: 'failed' }], 'Task failed'],
  ['a fault of the handler', [new Error('No proxy route')], 'No proxy route'],
])('%s ends a remote job', async (_, poll, error) => {
  const { queue, end } = await start(remote({ poll }));
  expect(await end(queue.enqueue('generate-video', quick))).toMatchObject({ status: 'failed', error });
});

test('a cancel during the download holds', async () => {
  const handler = remote({ poll: [done] });
  let arrive: (paths: string[]) => void = () => undefined;
  // The test receives the resolver only once the queue asks for the download, and until then
  // arrive does nothing.
  handler.download = () => new Promise((resolve) => (arrive = resolve));
  const { queue, end } = await start(handler);
  const id = queue.enqueue('generate-video', quick);
  await turns();
  expect(await queue.cancel(id)).toBe(true);
  // The files come after the cancel was answered and must not turn the task into a completed one.
  arrive(['video.mp4']);
  expect((await end(id)).status).toBe('cancelled');
});

test('a job given up for time is asked for again without a new order', async () => {
  const handler = remote({ poll: [{ status: 'running' }] });
  const { queue, ended, end } = await start(handler, byHand('generate-image'));
  expect(queue.resumePoll('none')).toEqual({ success: false, error: 'Task not found' });

  // With no time allowed for polling, the job is ordered and then given up at once.
  const unasked = await end(queue.enqueue('generate-video', { pollConfig: { maxPollMs: 0 } }));
  expect(unasked).toMatchObject({ status: 'failed', error: 'Task timed out' });
  handler.poll = async () => done;
  // Otherwise end would find the old failure of this id and return before the resumed task is
  // through.
  ended.length = 0;
  // The stored arguments still allow 0 ms, so the resumed task would time out again. The new ones
  // take effect because resuming works with what the row holds.
  database.execute(`UPDATE background_tasks SET args = '${JSON.stringify(quick)}'`);
  expect(queue.resumePoll(unasked.id)).toEqual({ success: true });
  // Read before the queue can take another step: the task waits again, its error is gone and its
  // progress stands at 50.
  expect(queue.getTaskById(unasked.id)).toMatchObject({ status: 'queued', progress: 50, error: undefined });
  expect((await end(unasked.id)).status).toBe('completed');
  // The resumed task polls the job it already had.
  expect(handler.submits).toBe(1);
  expect(queue.resumePoll(unasked.id)).toEqual({ success: false, error: 'Task is not in failed state' });
});

test('a resumed task that is cancelled at once ends for the hooks too, which still deal with its first end', async () => {
  const { queue, ended, end } = await start(remote({ poll: [{ status: 'running' }] }));
  // The hook never finishes with the failure, so the second end has to be told while the first is
  // still being dealt with.
  queue.registerTaskCompleteHook(({ status }) =>
    status === 'failed' ? new Promise(() => undefined) : undefined,
  );
  const { id } = await end(queue.enqueue('generate-video', { pollConfig: { maxPollMs: 0 } }));
  expect(queue.resumePoll(id)).toEqual({ success: true });
  expect(await queue.cancel(id)).toBe(true);
  expect(ended.map(({ status }) => status)).toEqual(['failed', 'cancelled']);
});

test('a failure that was taken back by resuming is not told after the success', async () => {
  const { queue, end } = await start(remote({ poll: [done] }));
  const { opened, open } = gate();
  const heard: string[] = [];
  // Hooks hear of an end in turn, so the failure stops at this one and does not reach the next
  // hook before the gate opens.
  queue.registerTaskCompleteHook(({ status }) => (status === 'failed' ? opened : undefined));
  queue.registerTaskCompleteHook(({ status }) => void heard.push(status));
  const { id } = await end(queue.enqueue('generate-video', { pollConfig: { maxPollMs: 0 } }));
  database.execute(`UPDATE background_tasks SET args = '${JSON.stringify(quick)}'`);
  queue.resumePoll(id);
  await vi.waitFor(() => expect(heard).toEqual(['completed']));
  open();
  await turns();
  // When the gate opens, the task has long been completed. The rest of the old report is dropped,
  // or the last thing heard would be a failure that no longer holds.
  expect(heard).toEqual(['completed']);
});

test('a restart goes on where the tasks were, once every handler and hook is there', async () => {
  // The empty list is never used, as the poll is replaced in the next statement.
  const interrupted = remote({ poll: [] });
  interrupted.poll = async (_, { remember }) => {
    remember({ asked: true });
    return { status: 'running' };
  };
  const before = await start(interrupted, byHand('generate-image'), byHand('zeravuraru-render'));
  const video = before.queue.enqueue('generate-video', quick);
  const image = before.queue.enqueue('generate-image', {});
  const [good, old] = [{ snapshot: 1 }, {}].map((args) => before.queue.enqueue('zeravuraru-render', args));
  await turns();
  // Not awaited: the next line checks that the queue gives no tasks any more from the moment it is
  // told to stop.
  stop();
  expect(before.queue.getTaskById(video)).toBeUndefined();

  const after = remote({ poll: [done] });
  const again: RunTaskHandler = { type: 'generate-image', run: async () => ({ result: {}, paths: [] }) };
  const render: RunTaskHandler = {
    type: 'zeravuraru-render',
    run: async (args) => ({ result: args, paths: [] }),
    // Is asked about the render that ran and about the one that waited. The arguments it returns
    // are the ones the run gets, and a TaskRejected ends the task without a run.
    admitAfterRestart(args) {
      if (!args.snapshot) throw new TaskRejected('missing snapshot', 'legacy');
      return { ...args, checked: true };
    },
  };
  const { queue, ended, end } = await start(after, again, render);
  expect((await end(video)).status).toBe('completed');
  // The second handler polled the job without a submit, so the job id outlived the restart.
  expect([interrupted.submits, after.submits]).toEqual([1, 0]);
  expect((await end(image)).status).toBe('completed');
  expect((await end(good!)).result).toMatchObject({ snapshot: 1, checked: true });
  expect(queue.getTaskById(old!)).toMatchObject({
    status: 'failed',
    error: 'missing snapshot',
    result: { error: 'missing snapshot', code: 'legacy' },
  });
  // The rejected render is failed in the list, but the hooks are not told.
  expect(ended.map(({ id }) => id)).not.toContain(old);
});

test('who waits for a task hears of its end, even when the program died right after it', async () => {
  const image = byHand('generate-image');
  const before = await start(image);
  // The recording hook has heard of the finished task when the program stops, but this one never
  // gets done with it. The end therefore does not count as told.
  before.queue.registerTaskCompleteHook(() => new Promise(() => undefined));
  const [finished, cancelled, deleted] = [1, 2, 3].map((name) =>
    before.queue.enqueue('generate-image', { name }),
  );
  await turns();
  image.runs[0]!.finish();
  await before.end(finished!);
  // Their work does not stop at once, so nobody has heard of these.
  await before.queue.cancel(cancelled!);
  await before.queue.cancel(deleted!);
  expect(before.queue.deleteTask(deleted!)).toBe(true);
  // Has to resolve although a hook and two cancelled runs are still open and will stay so.
  await stop();

  const { queue, ended, end } = await start(image);
  // The finished task is told a second time, so hooks must bear hearing the same end again after a
  // restart. The deleted one is told as well, though it can no longer be looked up.
  await Promise.all([end(finished!), end(cancelled!), end(deleted!)]);
  expect(queue.getTaskById(deleted!)).toBeUndefined();
  await stop();
  const later = await start(image);
  await turns();
  expect(ended.map(({ status }) => status).sort()).toEqual(['cancelled', 'cancelled', 'completed']);
  // What was told to the end in the second start is not repeated in the third.
  expect(later.ended).toEqual([]);
});

test('tasks that the end of the program interrupts are not told to be gone', async () => {
  const { queue } = await start({
    type: 'generate-image',
    // Unlike the runs by hand, this one stops as soon as it is told to, and its rejection arrives
    // while the queue is closing.
    run: (_args, _folder, { signal }) =>
      new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason))),
  });
  queue.enqueue('generate-image', {});
  await turns();
  const updates: TaskQueueUpdate[] = [];
  queue.subscribe((update) => updates.push(update));
  await stop();
  // Real time for an update that is sent late to arrive and spoil the empty list.
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(updates).toEqual([]);
});

test('the program ends after an order that is on its way, which is not placed again', async () => {
  const handler = remote({ poll: [done] });
  let answer: (job: { externalTaskId: string }) => void = () => undefined;
  // Replaces the counting submit, so the spy is what counts the orders here.
  const submit = vi.spyOn(handler, 'submit').mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const before = await start(handler);
  const id = before.queue.enqueue('generate-video', quick);
  await vi.waitFor(() => expect(submit).toHaveBeenCalled());
  // Not awaited yet, since the answer that closing has to wait for comes in the next line. The job
  // id must be stored before the queue is gone, or the next start could not ask for the job.
  const stopped = stop();
  answer({ externalTaskId: 'job-1' });
  await stopped;

  const { end } = await start(handler);
  expect((await end(id)).status).toBe('completed');
  expect(submit).toHaveBeenCalledOnce();
});

test('subscribers hear of a burst of changes together, and always of the last', async () => {
  const { queue } = await start({ type: 'generate-image', run: async () => ({ result: {}, paths: [] }) });
  const updates: TaskQueueUpdate[] = [];
  // Stands before the recording subscriber, so its error would keep the update from the others if
  // it were let through.
  queue.subscribe(() => {
    throw new Error('broken listener');
  });
  queue.subscribe((update) => updates.push(update));
  await queue.enqueueDurable('generate-image', { task: 0 });
  // The subscribers have already been told when the durable order resolves.
  expect(updates).toHaveLength(1);
  for (let task = 1; task < 50; task++) queue.enqueue('generate-image', { task });
  const ids = queue.getQueue().map(({ id }) => id);
  await vi.waitFor(() => expect(queue.getQueue({ status: 'completed' })).toHaveLength(50));
  await vi.waitFor(() => expect(updates.at(-1)?.changedIds).toContain(ids.at(-1)));
  // Fifty tasks change several times each, so one update per change would be far above this bound.
  expect(updates.length).toBeLessThan(20);
  // Gathering changes must lose none: the ids from all updates together are exactly the ids in the
  // queue.
  expect(new Set(updates.flatMap(({ changedIds }) => [...changedIds!]))).toEqual(new Set(ids));
});

test('a queue that is not open yet refuses orders, and tells its subscribers what it holds once it is', async () => {
  const { queue: before } = await start(byHand('generate-image'));
  const id = before.enqueue('generate-image', {});
  await stop();

  const queue = new TaskQueueService();
  const updates: TaskQueueUpdate[] = [];
  queue.registerHandler(byHand('generate-image'));
  queue.subscribe((update) => updates.push(update));
  // The id stands in the database, so the refusals come from the queue not being open and not from
  // an unknown task.
  expect([queue.getQueue(), await queue.cancel(id), queue.deleteTask(id)]).toEqual([[], false, false]);
  await expect(queue.enqueueDurable('generate-image', {})).rejects.toThrow('not open');
  stop = await queue.init(database);
  // The one update names no ids, which tells subscribers to read the whole list.
  expect(updates).toEqual([{ changedIds: undefined }]);
  expect(queue.getQueue()).toMatchObject([{ id, status: 'queued' }]);
});

test('a task of an unknown kind is refused, one unreadable row hides no other', async () => {
  const { queue } = await start(byHand('generate-image'));
  expect(() => queue.enqueue('generate-text', {})).toThrow(
    'No handler registered for task type: generate-text',
  );
  // Recording a finished task needs no handler for its type, unlike enqueueing one. The last
  // argument becomes its id.
  queue.recordCompletedTask('video-vudezi', { projectId: 'p' }, { hasBrief: true }, 'session');
  database.execute(
    "INSERT INTO background_tasks (id, type, status, args) VALUES ('x', 'generate-image', 'failed', '{')",
  );
  // The arguments "{" are not valid JSON. The row is still listed, with empty arguments.
  expect(queue.getQueue().map(({ id, args }) => [id, args])).toEqual([
    ['x', {}],
    ['session', { projectId: 'p' }],
  ]);
  expect(queue.getQueue({ projectId: 'p', status: ['queued', 'running'] })).toEqual([]);
});

describe('a service that takes no more orders just now', () => {
  const tooMany = (named = {}, words = 'Rate limit reached') => new GatewayError(words, 429, named);
  // Rests between tries pass only when a test moves the timers. Date stays real, so an hour of
  // waiting is an hour of timers here.
  beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
  afterEach(() => void vi.useRealTimers());

  /** Refuses as long as the test says so, and tells which orders it has taken and refused. */
  function shop(type: 'generate-image' | 'generate-audio', refusal: () => Error | undefined) {
    const taken: unknown[] = [];
    const refused: unknown[] = [];
    const handler: RunTaskHandler = {
      type,
      async run({ name }, _folder, { order }) {
        await order(async () => {
          const error = refusal();
          // Each order ends up in exactly one list, so the two together tell what reached the
          // service and in which sequence.
          (error ? refused : taken).push(name);
          if (error) throw error;
          return { name };
        });
        return { result: {}, paths: [] };
      },
    };
    return { handler, taken, refused };
  }

  test('has its tasks wait, and try one by one until it takes an order; others go on', async () => {
    let isFull = true;
    const pictures = shop('generate-image', () => (isFull ? tooMany() : undefined));
    const voices = shop('generate-audio', () => undefined);
    const { queue, ended } = await start(pictures.handler, voices.handler);
    const ids = [1, 2, 3, 4, 5].map((name) => queue.enqueue('generate-image', { name }));
    queue.enqueue('generate-audio', { name: 'voice' });
    await turns();
    // The first three were on their way together and are all refused. After that 4 and 5 are not
    // even tried, while the sound gets a place because it is another type.
    expect([pictures.refused, voices.taken]).toEqual([[1, 2, 3], ['voice']]);
    expect(queue.getTaskById(ids[0]!)).toMatchObject({
      status: 'queued',
      error: expect.stringMatching(/自动继续/),
    });

    // The second rest is twice as long.
    for (const [ms, tries] of [
      [9_999, 3],
      [1, 4],
      [19_999, 4],
      [1, 5],
    ] as const) {
      // One millisecond short of ten seconds nothing happens, at ten seconds a single task tries,
      // and its refusal starts a rest of twenty.
      vi.advanceTimersByTime(ms);
      await turns();
      expect(pictures.refused).toHaveLength(tries);
    }
    await queue.cancel(ids[1]!);
    // It does not go on by itself any more.
    expect(queue.getTaskById(ids[1]!)).toMatchObject({ status: 'cancelled', error: undefined });
    await stop();
    // The next start knows of no limit.
    isFull = false;
    // No timer is moved here: the new queue orders at once, as the rest was not stored. Picture 2
    // is missing below because it was cancelled.
    const next = await start(pictures.handler, voices.handler);
    await turns();
    expect(pictures.taken).toEqual([1, 3, 4, 5]);
    expect(ended.map(({ status, error }) => [status, error])).toEqual([
      ['completed', undefined],
      ['cancelled', undefined],
    ]);
    expect(next.ended.map(({ status, error }) => [status, error])).toEqual(
      Array.from({ length: 4 }, () => ['completed', undefined]),
    );
  });

  test('is left alone for as long as it asks, while what is paid for is fetched', async () => {
    let isFull = true;
    const { handler, taken, refused } = shop('generate-image', () =>
      isFull ? tooMany({ retryAfterMs: 300_000 }) : undefined,
    );
    const { queue, end } = await start(handler);
    const waiting = queue.enqueue('generate-image', { name: 1 });
    await turns();
    const paid = { order: { name: 'paid' }, orderedAt: 1 };
    // A task that brings its payment along needs no order, so the rest does not hold it up, and
    // its name appears in neither list.
    expect(await end(queue.enqueue('generate-image', {}, { paid }))).toMatchObject({ status: 'completed' });
    isFull = false;
    // The usual rest of ten seconds is long over, but the service asked for 300. The second left
    // over takes in the few milliseconds by which end has moved the timers.
    vi.advanceTimersByTime(299_000);
    await turns();
    expect([taken, refused]).toEqual([[], [1]]);
    // Another gateway is set up.
    queue.endRests();
    expect(await end(waiting)).toMatchObject({ status: 'completed' });
  });

  test('gets no order later that was stopped while it was on its way', async () => {
    const { handler, refused } = shop('generate-image', () => tooMany());
    const { queue, ended } = await start(handler);
    const nodeBefore = { status: 'idle' };
    let isStopped = false;
    // Does nothing while the order is being placed. The refusal puts the task back into the queue,
    // and only then does the hook take it back, so it is not tried again.
    queue.registerTaskQueuedHook(({ id }) => void (isStopped && queue.takeBack(id)));
    queue.enqueue('generate-image', { name: 1 }, { nodeBefore });
    isStopped = true;
    await turns();
    expect([refused, queue.getQueue()]).toEqual([[1], []]);
    expect(ended).toMatchObject([{ status: 'cancelled', result: { takenBack: nodeBefore } }]);
  });

  test('ends all that waits for it after an hour, in its own words', async () => {
    const { handler, refused } = shop('generate-image', () => tooMany());
    const { queue, ended } = await start(handler);
    for (const name of [1, 2, 3, 4, 5]) queue.enqueue('generate-image', { name });
    // Goes in steps of a minute, because a refused try sets the next timer only after the queue
    // has had its turns. One jump of an hour would fire only the timers set so far.
    for (let minutes = 0; minutes < 59; minutes++) {
      await turns();
      vi.advanceTimersByTime(60_000);
    }
    expect(ended).toEqual([]);
    for (let minutes = 0; minutes < 3; minutes++) {
      await turns();
      vi.advanceTimersByTime(60_000);
    }
    // All five fail with the words of the refusal, including those that waited behind the others.
    expect(ended.map(({ error }) => error)).toEqual(Array.from({ length: 5 }, () => 'Rate limit reached'));
    // About one try a minute for all of them together. If all five tried each time, there would be
    // hundreds.
    expect(refused.length).toBeLessThan(70);
  });

  test.each([
    ['more than an hour', tooMany({ retryAfterMs: 3_600_001 })],
    ['no credit', tooMany({}, 'You exceeded your current quota')],
    ['no credit, by its code', tooMany({ code: 'insufficient_quota' }, 'Refused')],
  ])('is not waited for where that will not help: %s', async (_case, refusal) => {
    const { handler } = shop('generate-image', () => refusal);
    const { queue, end } = await start(handler);
    expect(await end(queue.enqueue('generate-image', {}))).toMatchObject({
      status: 'failed',
      error: refusal.message,
    });
  });
});
