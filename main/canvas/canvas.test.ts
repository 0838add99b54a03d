/*
 * Sends tasks through the queue with handlers whose end each test decides, then looks at the
 * canvas file and at the messages that reached a window. The tests share one home, one queue,
 * `heard` and `outcome`, and they build on each other: the nodes keep what earlier tests gave
 * them, and the project "series" is made by the second test and used again by a later one. They
 * must therefore run in their order.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { BackgroundTask, TaskType } from '../../common/tasks';
import { ipc } from '../../platform/desktop';
import { makeWindow } from '../../tests/askAsWindow';
import { makeProject, putFile, readText, useFreshHome } from '../../tests/projects';
import { openMemoryDatabase } from '../memory';
import { changeCanvasNode } from '../projects';
import { taskQueueService } from '../tasks';
import { registerCanvasHandlers } from './registerCanvasHandlers';

/**
 * Channel and payload of each message to the window, oldest first; `run` empties it.
 */
const heard: [string, unknown][] = [];
let stop: () => unknown;
/**
 * Awaited by the handler when a task runs, so it has to be set before the task is queued.
 */
let outcome: Promise<{ paths: string[] } | Error>;

beforeAll(async () => {
  useFreshHome();
  vi.spyOn(console, 'error').mockReturnValue();
  ipc.connect(makeWindow((channel, payload) => void heard.push([channel, payload])));
  for (const type of ['generate-video', 'generate-sfx', 'generate-ai-music'] as TaskType[]) {
    taskQueueService.registerHandler({
      type,
      run: async () => {
        // An error comes as a plain value and is thrown only here, so no promise is rejected
        // before somebody awaits it.
        const ends = await outcome;
        if (ends instanceof Error) throw ends;
        return { result: {}, paths: ends.paths };
      },
    });
  }
  registerCanvasHandlers();
  // The second call is deliberate: were the hooks added twice, the test that expects a single
  // message would see two.
  registerCanvasHandlers();
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));

  // The film starts with an old error, which a success has to clear; the rain starts with a sound,
  // which a failure has to leave.
  const nodes = [
    { id: 'film', type: 'aiVideo', position: { x: 0, y: 0 }, data: { prompt: 'sea', errorMessage: 'old' } },
    {
      id: 'rain',
      type: 'aiSfx',
      position: { x: 0, y: 0 },
      data: { resultAudioPath: 'asset://p/audio/a.wav' },
    },
  ];
  putFile('p', 'canvas.json', JSON.stringify({ nodes, edges: [], viewport: { zoom: 2 } }));
});
afterAll(() => stop());

async function run(
  type: TaskType,
  nodeId: string,
  ends: Awaited<typeof outcome> | typeof outcome,
  place: { projectId: string; episodeId?: string } = { projectId: 'p' },
) {
  outcome = Promise.resolve(ends);
  heard.length = 0;
  // The hook is in place before the task is queued, so that a quick end is not missed. It removes
  // itself, or it would fire again for the tasks of later tests.
  const ended = new Promise<BackgroundTask>((done) => {
    const remove = taskQueueService.registerTaskCompleteHook((task) => {
      remove();
      done(task);
    });
  });
  taskQueueService.enqueue(type, { ...place, nodeId });
  await ended;
  const { projectId, episodeId } = place;
  const canvas = JSON.parse(readText(projectId, `${episodeId ? `episodes/${episodeId}/` : ''}canvas.json`));
  return {
    canvas,
    data: canvas.nodes.find((node: { id: string }) => node.id === nodeId)?.data,
    patches: heard.filter(([channel]) => channel.startsWith('canvas:')),
  };
}

test('a finished film stands in its node, and the windows hear of it once', async () => {
  const url = 'asset://p/videos/film.mp4';
  const { canvas, data, patches } = await run('generate-video', 'film', { paths: [url] });
  const madeBy = expect.any(String);
  // The match is exact: the old `errorMessage` must be gone, while the prompt stays.
  expect(data).toEqual({ prompt: 'sea', status: 'done', resultVideoUrl: url, madeBy });
  expect(canvas.viewport).toEqual({ zoom: 2 });
  const patch = { nodeId: 'film', status: 'done', resultVideoUrl: url, madeBy };
  expect(patches).toEqual([['canvas:onAiVideoPatched', { projectId: 'p', patch }]]);
});

test('a song lands in the canvas of its episode', async () => {
  await makeProject({ id: 'series', seriesMode: 'multi', activeEpisodeId: 'ep-001' }, 2);
  const song = { id: 'song', type: 'aiMusic', position: { x: 0, y: 0 }, data: { status: 'generating' } };
  // Both episodes hold a node with the same id, so only the `episodeId` of the task can tell them
  // apart.
  for (const episode of ['ep-001', 'ep-002']) {
    putFile('series', `episodes/${episode}/canvas.json`, JSON.stringify({ nodes: [song], edges: [] }));
  }
  const place = { projectId: 'series', episodeId: 'ep-002' };
  const url = 'asset://series/episodes/ep-002/audio/song.mp3';
  const { data, patches } = await run('generate-ai-music', 'song', { paths: [url] }, place);
  const result = { status: 'done', resultAudioPath: url, madeBy: expect.any(String) };
  expect(data).toEqual(result);
  expect(patches).toEqual([['canvas:onAiAudioPatched', { ...place, patch: { nodeId: 'song', ...result } }]]);
  expect(readText('series', 'episodes/ep-001/canvas.json')).toContain('generating');
});

test('a failure leaves an earlier result in place, with its reason beside it', async () => {
  const { data, patches } = await run('generate-sfx', 'rain', new Error('No credit'));
  // The status is "done" and not a failure because the node still has a sound to play.
  expect(data).toEqual({
    resultAudioPath: 'asset://p/audio/a.wav',
    status: 'done',
    errorMessage: 'No credit',
  });
  expect(patches).toHaveLength(1);
});

test('results that come together reach their node in order', async () => {
  const place = { projectId: 'series', nodeId: 'song' };
  // Many rounds, because a wrong order among changes that start together may show only now and
  // then.
  for (let round = 0; round < 50; round++) {
    const seen: number[] = [];
    const change = (at: number) =>
      changeCanvasNode(place, (node) => {
        seen.push(at);
        return node;
      });
    await Promise.all([1, 2, 3].map(change));
    expect(seen).toEqual([1, 2, 3]);
  }
});

// The number is how many canvas messages the windows get. "rain" is a sound node, so a film task
// does not touch it: 0. "gone" is not in the file, yet its message is sent: 1.
test.each([
  ['a node of another kind is left alone', 'rain', 0],
  // A window may hold it all the same: its deletion was just undone.
  ['of a node that is gone only the windows hear', 'gone', 1],
])('%s', async (_, nodeId, heard) => {
  const { patches } = await run('generate-video', nodeId, { paths: ['asset://p/videos/b.mp4'] });
  expect(patches).toHaveLength(heard);
});

test('a task that made nothing has failed: the node can be tried again', async () => {
  // The film still has the result of the first test, hence "done" along with the error.
  const { data } = await run('generate-video', 'film', { paths: [] });
  expect(data).toMatchObject({ status: 'done', errorMessage: '生成失败' });
});

test.each([
  ['a sound that was chosen meanwhile stays', 'asset://p/audio/chosen.wav', 'chosen'],
  ['a node that an agent calls done gets its sound', undefined, 'late'],
])('a node waits while its task does: %s', async (_, resultAudioPath, kept) => {
  // Stands in until the promise below hands over its `resolve`, which happens at once.
  let finish = (_: { paths: string[] }) => {};
  const end = new Promise<{ paths: string[] }>((resolve) => {
    finish = resolve;
  });
  const ended = run('generate-sfx', 'rain', end);
  const statusOfNode = () => JSON.parse(readText('p', 'canvas.json')).nodes[1].data.status;
  // The change below must come after the queue has marked the node; otherwise the mark would
  // overwrite it.
  await vi.waitFor(() => expect(statusOfNode()).toBe('generating'));
  // Replaces the whole data. In the second case the path is undefined and JSON drops it, so the
  // node says "done" without a sound and takes the late one.
  const data = { status: 'done', resultAudioPath };
  await changeCanvasNode({ projectId: 'p', nodeId: 'rain' }, (node) => ({ ...node, data }));
  finish({ paths: ['asset://p/audio/late.wav'] });
  expect((await ended).data).toMatchObject({
    status: 'done',
    resultAudioPath: `asset://p/audio/${kept}.wav`,
  });
});

test('a cancelled task frees its node, unless another has taken its place', async () => {
  // A task that never ends by itself can only end by being cancelled.
  const never = new Promise<never>(() => {});
  for (const hasNext of [false, true]) {
    outcome = never;
    const order = () => taskQueueService.enqueue('generate-sfx', { projectId: 'p', nodeId: 'rain' });
    const first = order();
    const next = hasNext ? order() : undefined;
    await taskQueueService.cancel(first);
    const data = () => JSON.parse(readText('p', 'canvas.json')).nodes[1].data;
    // With a second task waiting for the same node, cancelling the first must not free it: the
    // node still counts as generating.
    const expected = hasNext ? { status: 'generating' } : { status: 'done', errorMessage: '已取消' };
    await vi.waitFor(() => expect(data()).toMatchObject(expected));
    // Leaves no task behind for the next round or for the stop of the queue.
    if (next) await taskQueueService.cancel(next);
  }
});
