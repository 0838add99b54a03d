/*
 * Runs `enqueueForNode` and `resumeForNode` against the real queue service, with a database in
 * memory and handlers that stand in for the remote service. Each test gets a fresh home, project
 * and queue, but `found`, `hasRoom` and the calls counted by `submit` live at module level and
 * carry over from one test to the next. A test that depends on them therefore sets them first, or
 * relies on the tests before it having ordered no film.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { TaskType } from '../../../common/tasks';
import { makeProject, putFile, useFreshHome } from '../../../tests/projects';
import { openMemoryDatabase } from '../../memory';
import { enqueueForNode, resumeForNode } from './enqueueForNode';
import { listNodesBeingOrdered } from './nodesBeingOrdered';
import type { TaskPollResult } from './TaskHandler';
import { taskQueueService } from './TaskQueueService';

/** Films that a service has made and that find no room here. */
let hasRoom = false;
/**
 * Read anew at each poll, so assigning it also changes what a job already under way hears next.
 */
let found: TaskPollResult = { status: 'completed', result: {} };
/**
 * Each call is an order that would cost money; the tests count calls to tell a new order from one
 * fetched again.
 */
const submit = vi.fn(async () => ({ externalTaskId: 'job' }));
taskQueueService.registerHandler({
  type: 'generate-video',
  submit,
  poll: async () => found,
  async download() {
    // Not a lost answer, since it has neither a numeric `status` nor the name of a time-out: the
    // task fails after its job was ordered, which leaves something paid for and not brought home.
    if (!hasRoom) throw Object.assign(new Error('no space'), { code: 'ENOSPC' });
    return ['film.mp4'];
  },
});

// Never settles, so a picture stays unfinished for as long as its test runs.
taskQueueService.registerHandler({ type: 'generate-image', run: () => new Promise(() => undefined) });

let stop: () => Promise<void>;
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  useFreshHome();
  await makeProject({ id: 'series', activeEpisodeId: 'ep-002' }, 2);
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
});
afterEach(() => stop());

/** Episodes copied from one another share their node ids. */
const order = async (episodeId?: string, type: TaskType = 'generate-video') => {
  const node = { projectId: 'series', nodeId: 'a', episodeId };
  const answer = await enqueueForNode(type, node, () => ({ ...node, prompt: 'Rain' }));
  return answer.success ? answer.taskId : answer.error;
};
/**
 * Tasks run in the background, so the status is asked for repeatedly until it fits; without an
 * await the test would run ahead of the queue.
 */
const ended = (id: string, status: string) =>
  expect.poll(() => taskQueueService.getTaskById(id)).toMatchObject({ status });

test('a picture under way holds up the next one for its node, and none of another episode', async () => {
  const answers: string[] = [];
  // The third order repeats the node and episode of the first, so it alone meets an unfinished
  // task, and `order` then returns the refusal instead of an id.
  for (const id of ['ep-001', 'ep-002', 'ep-001']) answers.push(await order(id, 'generate-image'));
  expect(taskQueueService.getQueue().map(({ id }) => id)).toEqual(answers.slice(0, 2));
  expect(answers[2]).toMatch('已有进行中');
});

test('a node is known as being ordered while its order is made ready', async () => {
  const node = { projectId: 'series', nodeId: 'slow', episodeId: 'ep-001' };
  let seen: unknown;
  const makeArgs = async () => {
    seen = listNodesBeingOrdered('series');
    throw new Error('No upload');
  };
  await expect(enqueueForNode('generate-video', node, makeArgs)).rejects.toThrow('No upload');
  expect([seen, listNodesBeingOrdered('series')]).toEqual([[node], []]);
});

test('a tool window that asks for what is being made gets that task', async () => {
  let uploads = 0;
  // Each request gets another address (`upload-0`, `upload-1`, `upload-2`), so without
  // `newEachTime` no two of them would count as the same wish.
  const ask = (prompt: string) =>
    enqueueForNode('generate-image', { projectId: 'tool', newEachTime: ['imageUrl'] }, () => {
      return { projectId: 'tool', source: 'tool', prompt, imageUrl: `upload-${uploads++}` };
    });
  const [first, second, other] = await Promise.all(['Rain', 'Rain', 'Sun'].map(ask));
  expect(second).toEqual(first);
  expect(other).not.toEqual(first);
});

test('what is paid for is found after another episode has ordered', async () => {
  // Both downloads fail for want of room. Afterwards the newest film task belongs to ep-002, so
  // ep-001 finds its own only because tasks are looked up by episode too.
  for (const episodeId of ['ep-001', 'ep-002']) await ended(await order(episodeId), 'failed');
  expect(submit).toHaveBeenCalledTimes(2);

  hasRoom = true;
  await ended(await order('ep-002'), 'completed');
  await ended(await order('ep-001'), 'completed');
  expect(submit).toHaveBeenCalledTimes(2);
});

test('a job keeps the episode for which it was ordered, and there is none for an episode that is gone', async () => {
  const id = await order();
  await makeProject({ id: 'series', activeEpisodeId: 'ep-001' }, 2);
  expect(taskQueueService.getTaskById(id)?.args.episodeId).toBe('ep-002');
  // The place is looked up before the arguments are made or anything is enqueued, so the queue
  // still holds just the first task.
  await expect(order('ep-009')).rejects.toThrow('invalidEpisodeRoute');
  expect(taskQueueService.getQueue()).toHaveLength(1);
});

test('a film given up for time is asked for again only while its node waits for no newer one', async () => {
  const wish = { projectId: 'series', nodeId: 'late', episodeId: 'ep-001' };
  // With 0 the polling loop is never entered and the task times out right after ordering; with
  // 60000 it goes on as long as `found` says running.
  const send = async (maxPollMs: number) => {
    const args = { ...wish, pollConfig: { maxPollMs, pollIntervalMs: 10 } };
    const answer = await enqueueForNode('generate-video', wish, () => args);
    return answer.success ? answer.taskId : answer.error;
  };
  found = { status: 'running' };
  const old = await send(0);
  await ended(old, 'failed');
  const newer = await send(60_000);
  expect(await resumeForNode(old)).toEqual({ success: false, error: '该节点已有进行中的视频任务' });
  await taskQueueService.cancel(newer);
  // The newer task was cancelled, not completed, so the old one may go on and keeps its node.
  expect(await resumeForNode(old)).toEqual({ success: true });
  await ended(old, 'failed');
  expect(taskQueueService.getTaskById(old)?.args.nodeId).toBe('late');

  // Once the node has a newer film, that one stays.
  [found, hasRoom] = [{ status: 'completed', result: {} }, true];
  await ended(await send(60_000), 'completed');
  // A later task of the node is completed by now, so the old one is detached from the node before
  // it resumes.
  expect(await resumeForNode(old)).toEqual({ success: true });
  expect(taskQueueService.getTaskById(old)?.args.nodeId).toBeUndefined();
});

const FACE = 'asset://series/images/face.png';
// The picture's address lies once in a plain list and once deep inside a timeline; both must be
// found for its fingerprint to enter the order.
test.each<[string, object]>([
  ['film', { imageUrls: [FACE] }],
  ['timeline', { ltxDirectorTimeline: { segments: [{ imageFile: FACE }] } }],
])('a %s is ordered anew when a picture of it was made again under its name', async (nodeId, media) => {
  const node = { projectId: 'series', nodeId, episodeId: 'ep-001' };
  const send = async () => {
    const answer = await enqueueForNode('generate-video', node, () => ({
      ...node,
      prompt: 'Sun',
      ...media,
    }));
    // A refused order yields an empty id, for which no task turns up, so the wait fails instead of
    // passing unnoticed.
    await ended(answer.success ? answer.taskId : '', 'failed');
  };
  hasRoom = false;
  found = { status: 'completed', result: {} };
  putFile('series', 'assets/images/face.png', 'young');
  submit.mockClear();
  await send();
  await send();
  expect(submit).toHaveBeenCalledTimes(1);
  // As many bytes as before under the same name, so only the content tells the two pictures apart.
  putFile('series', 'assets/images/face.png', 'older');
  await send();
  expect(submit).toHaveBeenCalledTimes(2);
});

test('a job that has ended since its node was looked at is not ordered once more', async () => {
  const node = { projectId: 'series', nodeId: 'late look', episodeId: 'ep-001' };
  [found, hasRoom] = [{ status: 'completed', result: {} }, true];
  const orderAfterLook = (lookedAt: number) =>
    enqueueForNode('generate-video', node, () => ({ ...node, prompt: 'Sun' }), { lookedAt });
  const first = await orderAfterLook(Date.now());
  const id = first.success ? first.taskId : '';
  await ended(id, 'completed');
  const { updatedAt } = taskQueueService.getTaskById(id)!;
  // The task changed at `updatedAt`, which is later than `updatedAt - 1`, so the node counts as
  // busy. A look at exactly `updatedAt` has seen that end, and the order goes through.
  expect(await orderAfterLook(updatedAt - 1)).toMatchObject({ success: false });
  expect(await orderAfterLook(updatedAt)).toMatchObject({ success: true });
});

test('the words that a run brings along for a refusal make it no other order', async () => {
  const node = { projectId: 'series', nodeId: 'words', episodeId: 'ep-001' };
  [found, hasRoom] = [{ status: 'completed', result: {} }, false];
  submit.mockClear();
  // The first order fails at its download; the second differs only in this argument and must fetch
  // the same job, so `submit` is called once.
  for (const promptWithoutPictures of ['Ruth', undefined]) {
    const makeArgs = () => ({ ...node, prompt: 'Sun', promptWithoutPictures });
    const answer = await enqueueForNode('generate-video', node, makeArgs);
    await ended(answer.success ? answer.taskId : '', 'failed');
  }
  expect(submit).toHaveBeenCalledTimes(1);
});
