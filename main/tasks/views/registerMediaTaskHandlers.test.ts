/*
 * Tests the media task channels from a window's side: requests go through `ipc` as a page would
 * send them, and what the page is sent is collected in `events`. The queue is the shared
 * `taskQueueService`, so each test begins with a fresh home, a project "p" and an empty database
 * in memory. Handlers never finish, which leaves it to the tests to end a task by cancelling or
 * updating it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ipc } from '../../../platform/desktop';
import { makeWindow } from '../../../tests/askAsWindow';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { openMemoryDatabase } from '../../memory';
import { type RunTaskHandler, taskQueueService } from '../queue';
import { registerMediaTaskHandlers } from './registerMediaTaskHandlers';

/**
 * One entry for each message: the ids of the tasks in it, in the order sent.
 */
const events: unknown[][] = [];
const page = makeWindow(
  (_channel, payload) => void events.push((payload as { tasks: { id: string }[] }).tasks.map(({ id }) => id)),
);
const ask = (name: string, payload?: object) => ipc.invoke(page, `mediaTask:${name}`, payload);
/**
 * A task of such a handler stays unfinished until a test ends it.
 */
const waiting = (type: RunTaskHandler['type']): RunTaskHandler => ({
  type,
  run: () => new Promise(() => undefined),
});
/** Resolves when the windows have been told of the change right before. */
const told = () =>
  new Promise<void>((resolve) => {
    // Stops at the first call, so that each `told()` waits for one change only. Call it right
    // after the change, before anything else is awaited, or that change may have been told
    // already.
    const stop = taskQueueService.subscribe(() => {
      stop();
      resolve();
    });
  });

ipc.connect(page);
for (const type of ['generate-image', 'generate-video', 'run-scheduled-task'] as const) {
  taskQueueService.registerHandler({
    ...waiting(type),
    // Refuses by the arguments alone, so that a test chooses the refusal with `reference: 'gone'`.
    refuseRetry: ({ reference }) => (reference === 'gone' ? '参考图已失效' : undefined),
  });
}
beforeEach(async () => {
  useFreshHome();
  await makeProject({ id: 'p' });
  await taskQueueService.init(openMemoryDatabase(':memory:'));
  // Registered anew for each test; the list's follower of the test before is replaced, not
  // doubled.
  registerMediaTaskHandlers();
  // Emptied in place, since the page goes on writing into this same array.
  events.length = 0;
});

test('windows hear of every media task, of nothing else, and of the end of the last one', async () => {
  taskQueueService.enqueue('run-scheduled-task', {});
  await told();
  expect(events).toEqual([]);

  const task = taskQueueService.enqueue('generate-image', {});
  await told();
  expect(events).toEqual([[task]]);
  await ask('cancel', { taskId: task });
  expect(await ask('deleteTask', { taskId: task })).toEqual({ success: true });
  // Looks at the last message only: the cancelling may have sent a list of its own before.
  await vi.waitFor(() => expect(events.at(-1)).toEqual([]));
  events.length = 0;
  // The empty list was sent once, for the task that went. A change of another kind must not send
  // it again.
  taskQueueService.enqueue('run-scheduled-task', {});
  await told();
  expect(events).toEqual([]);
});

test('the list is newest first, by state and page', async () => {
  // Only the date is faked, so that timers still run. The tasks get the times 1 to 4.
  vi.useFakeTimers({ toFake: ['Date'] });
  const ids = [1, 2, 3, 4].map((time) => {
    vi.setSystemTime(time);
    return taskQueueService.enqueue('generate-image', { projectId: time === 1 ? 'other' : 'p' });
  });
  vi.useRealTimers();
  await ask('cancel', { taskId: ids[2] });
  // Answers each task by its number from 1 to 4 instead of its id.
  const list = async (payload?: object) =>
    ((await ask('getQueue', payload)) as { tasks: { id: string }[] }).tasks.map(
      ({ id }) => ids.indexOf(id) + 1,
    );
  expect(await list()).toEqual([4, 3, 2, 1]);
  // Project "p" has 4, 3 and 2; 3 was cancelled, which leaves 4 and 2; the offset skips 4.
  expect(await list({ projectId: 'p', status: ['queued', 'generating'], limit: 1, offset: 1 })).toEqual([2]);
  expect(await list({ offset: 3 })).toEqual([1]);
});

test('a deleted task is in no list, but whoever is about to order hears that it may be paid for', async () => {
  const lost = taskQueueService.enqueue('generate-image', { projectId: 'p', nodeId: 'n' });
  await told();
  // Failed, but with a time of ordering in its result: this is what `mayBePaid` is told from.
  taskQueueService.updateTask(lost, { status: 'failed', result: { orderedAt: 1 } });
  await ask('deleteTask', { taskId: lost });
  await vi.waitFor(() => expect(events.at(-1)).toEqual([]));
  expect(await ask('getQueue', { projectId: 'p' })).toEqual({ success: true, tasks: [] });
  expect(await ask('getQueue', { projectId: 'p', withDeleted: true })).toMatchObject({
    tasks: [{ id: lost, mayBePaid: true }],
  });
});

test('a task is tried again unless its node is busy or its handler refuses', async () => {
  const args = { projectId: 'p', nodeId: 'n', prompt: 'a cat', source: 'agent' };
  const first = taskQueueService.enqueue('generate-video', args);
  const busy = { success: false, error: '该节点已有进行中的视频任务' };
  expect(await ask('retry', { taskId: first })).toEqual(busy);
  await ask('cancel', { taskId: first });

  // Both are sent before either is answered. The lock lets them in one after the other, and the
  // second finds the successor of the first.
  const answers = await Promise.all([ask('retry', { taskId: first }), ask('retry', { taskId: first })]);
  expect(answers).toMatchObject([{ success: true }, { success: false }]);
  const { taskId } = answers[0] as { taskId: string };
  // The given source stays, the missing label comes from the type, and `retryOf` names the old
  // task.
  expect(taskQueueService.getTaskById(taskId)?.args).toEqual({ ...args, label: 'Video', retryOf: first });

  // Two pieces of one batch share a node. The second, still unfinished, must not keep the first
  // from being tried again.
  const pieces = [0, 1].map((segmentIndex) =>
    taskQueueService.enqueue('generate-video', {
      projectId: 'p',
      nodeId: 'long',
      batchId: 'b',
      segmentIndex,
    }),
  );
  await ask('cancel', { taskId: pieces[0] });
  expect(await ask('retry', { taskId: pieces[0] })).toMatchObject({ success: true });

  // Without a node, too, a second press means the first one.
  const portrait = taskQueueService.enqueue('generate-image', { projectId: 'p', prompt: 'Anna' });
  await ask('cancel', { taskId: portrait });
  const twice = await Promise.all([1, 2].map(() => ask('retry', { taskId: portrait })));
  expect(twice).toMatchObject([{ success: true }, { success: false }]);
  // With its successor cancelled, the old task may have another one.
  await ask('cancel', { taskId: (twice[0] as { taskId: string }).taskId });
  expect(await ask('retry', { taskId: portrait })).toMatchObject({ success: true });

  // Has no project, so that nothing can be lacking and the handler's own refusal is answered.
  const image = taskQueueService.enqueue('generate-image', { reference: 'gone' });
  expect(await ask('retry', { taskId: image })).toEqual({ success: false, error: '参考图已失效' });
  expect(await ask('retry', { taskId: 'none' })).toMatchObject({ success: false, error: 'Task not found' });
});

test('nothing is ordered again for an episode or a project that was deleted', async () => {
  // The project exists, but has no such episode.
  const dropped = taskQueueService.enqueue('generate-image', { projectId: 'p', episodeId: 'ep-003' });
  await ask('cancel', { taskId: dropped });
  expect(await ask('retry', { taskId: dropped })).toEqual({ success: false, error: '分集不存在' });
  const taskId = taskQueueService.enqueue('generate-image', { projectId: 'p', nodeId: 'n', prompt: 'a cat' });
  await ask('cancel', { taskId });
  // This file marks the project as deleted while its folder is still there.
  putFile('p', '.deleted');
  expect(await ask('retry', { taskId })).toMatchObject({ success: false });
  // A refusal must also leave nothing behind in the queue.
  expect(taskQueueService.getQueue({ status: ['queued', 'running'] })).toEqual([]);
});
