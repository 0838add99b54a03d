/*
 * Drives picture tasks from the window's request to the file on disk, with doubles for the gateway
 * and the file server. Most tests script an answer, start a task through `ask` or straight in the
 * queue, wait with `end`, and then compare the files and the number of orders, since an order is
 * what costs money. The queue, the doubles and the list of ended tasks are shared, so tests keep
 * apart by prompt, node or project. Some restart the queue and leave the new `stop` for those that
 * follow.
 */
import { existsSync, readdirSync } from 'node:fs';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { buildSeriesCharacter, buildSeriesLocation } from '../../../common/series';
import type { BackgroundTask } from '../../../common/tasks';
import { ipc, type Requester } from '../../../platform/desktop';
import { type Doubles, gate, picture, startDoubles } from '../../../tests/doubles';
import { openMemoryDatabase } from '../../memory';
import {
  getProjectDir,
  readSeriesCharacter,
  readSeriesLocation,
  writeSeriesCharacter,
  writeSeriesLocation,
} from '../../projects';
import { taskQueueService } from '../../tasks';
import { compressImage } from './compressImage';
import { generateImageHandler, registerImageTasks } from './imageTasks';
import { registerImageHandlers } from './registerImageHandlers';

let doubles: Doubles;
let stop: () => Promise<void>;
const ended: BackgroundTask[] = [];
beforeAll(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  registerImageTasks();
  registerImageHandlers();
  // The hook belongs to the service and not to one database, so `end` still works after a test has
  // restarted the queue.
  taskQueueService.registerTaskCompleteHook((task) => void ended.push(task));
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
});
afterAll(async () => {
  stop();
  await doubles.stop();
});

/**
 * Goes through the handlers that a window calls, so their checks run before a task is queued. A
 * refusal comes back as `success: false` with an error, not as a rejection.
 */
const ask = (name: string, payload: object) =>
  ipc.invoke({} as Requester, `image:${name}`, payload) as Promise<{
    success: boolean;
    taskId: string;
    error?: string;
  }>;
/**
 * The rejection makes `waitFor` look again until its time is up. The list is never emptied, so a
 * task that ended before this call is found too.
 */
const end = (id: string) =>
  vi.waitFor(() => ended.find((task) => task.id === id) ?? Promise.reject(new Error('Still running')));
const dataUrl = async (colour: string) =>
  `data:image/png;base64,${(await picture('40x20', colour)).toString('base64')}`;
const wish = { prompt: 'a red door', projectId: 'p', size: '64x32', model: 'image-1' };

test('a picture whose sent references are gone cannot be ordered once more', () => {
  // These arguments have no list of stored pictures, so the file name alone has to tell a sent
  // reference from one of the user's own.
  const refusal = (name: string) =>
    generateImageHandler.refuseRetry!({ referenceImageDataUrls: [`asset://p/images/${name}`] });
  expect(refusal('__tl-ai-img-ref-tmp-1.jpg')).toMatch(/参考图/);
  expect(refusal('own.png')).toBeUndefined();
});

test('a picture with references lands in the project, and the stored references go', async () => {
  const projectId = 'with-references';
  const images = join(getProjectDir(projectId), 'assets', 'images');
  await mkdir(images, { recursive: true });
  await writeFile(join(images, 'own.png'), await picture('40x20', 'green'));
  // Five are sent and the last is cut off. That leaves own.png and three data URLs: three stored
  // files, and four pictures in the form. The second red one is stored by itself, as equal
  // pictures are not merged.
  const references = [
    `asset://${projectId}/images/own.png`,
    ...(await Promise.all(['red', 'blue', 'red', 'blue'].map(dataUrl))),
  ];

  const request = { ...wish, projectId, nodeId: 'node-1', referenceImageDataUrls: references };
  // Both are asked for at once, so the second meets the node while the first is still under way.
  const [first, second] = await Promise.all([ask('generate', request), ask('generate', request)]);
  expect(second).toEqual({ success: false, error: '该节点已有进行中的图片任务' });
  const task = await end(first.taskId);
  expect(task).toMatchObject({
    status: 'completed',
    result: {
      imagePath: 'images/node-1.png',
      assetUrl: `asset://${projectId}/images/node-1.png`,
      paths: [`asset://${projectId}/images/node-1.png`],
    },
  });
  expect(task.args.ephemeralReferenceImageUrls).toHaveLength(3);
  expect(await readFile(join(images, 'node-1.png'))).toEqual(await picture('64x32', 'a red door'));
  // The three stored references lay in this folder during the task; only the result and the user's
  // own picture may remain.
  expect(readdirSync(images).sort()).toEqual(['node-1.png', 'own.png']);

  const { form } = await doubles.gateway.waitFor({ path: '/v1/images/edits' });
  expect(form!.filter(([name]) => name === 'image[]')).toHaveLength(4);
  expect(doubles.gateway.seen({ path: '/v1/images/edits' })).toHaveLength(1);
});

test('a picture whose node is called like a picture of the user takes the place of its own last one alone', async () => {
  const projectId = 'with-cat';
  const folder = getProjectDir(projectId);
  const images = join(folder, 'assets', 'images');
  await mkdir(images, { recursive: true });
  await writeFile(join(images, 'cat.png'), 'of the user');
  // The canvas is written before each order because it tells which picture the node made last. At
  // first it names none, so cat.png counts as the user's and the result becomes cat-2.png. The
  // second time it names cat-2.png, which is therefore replaced and kept as older-cat-2.png.
  const makeCat = async (resultImageUrl?: string) => {
    const cat = { id: 'cat', type: 'aiImage', position: { x: 0, y: 0 }, data: { resultImageUrl } };
    await writeFile(join(folder, 'canvas.json'), JSON.stringify({ nodes: [cat], edges: [] }));
    const task = await end((await ask('generate', { ...wish, projectId, nodeId: 'cat' })).taskId);
    return (task.result as { assetUrl: string }).assetUrl;
  };
  const made = `asset://${projectId}/images/cat-2.png`;
  // The awaits run one after the other, so the second picture is ordered only when the first is in
  // place.
  expect([await makeCat(), await makeCat(made)]).toEqual([made, made]);
  expect(readdirSync(images).sort()).toEqual(['cat-2.png', 'cat.png', 'older-cat-2.png']);
  expect(await readFile(join(images, 'cat.png'), 'utf8')).toBe('of the user');
});

test('a picture that was made before the program ended is only fetched at the next start', async () => {
  const bytes = await picture('64x32', 'a blue door');
  const url = doubles.files.put('/blue.png', bytes);
  const order = { path: '/v1/images/generations', body: { prompt: 'a blue door' } };
  doubles.gateway.answer(order, { json: { data: [{ url }] } });
  // The first fetch stalls halfway, which leaves the task between paid and fetched; the fetch
  // after the restart gets the whole file.
  doubles.files.answer({ path: '/blue.png' }, { body: neverEnding(bytes) });
  // Both starts get this one database. A new one in memory would be empty and know nothing of the
  // task.
  const database = openMemoryDatabase(':memory:');
  stop();
  stop = await taskQueueService.init(database);
  const { taskId } = await ask('generate', { ...wish, prompt: 'a blue door', nodeId: 'node-blue' });
  // A fetch can only begin once the gateway has answered, so from here on the order is paid.
  await doubles.files.waitFor({ path: '/blue.png' });

  stop();
  stop = await taskQueueService.init(database);
  expect(await end(taskId)).toMatchObject({ status: 'completed' });
  expect(doubles.gateway.seen(order)).toHaveLength(1);
});

test.each([
  ['a sign-in page', { body: '<html>Sign in</html>' }],
  ['nothing', { body: '' }],
  ['half a picture', { body: 'half' }],
])(
  '%s in place of a picture leaves the earlier one, and who asks again pays nothing',
  async (name, answer) => {
    const nodeId = `node ${name}`;
    const prompt = `a door after ${name}`;
    const file = join(getProjectDir('p'), 'assets', 'images', `${nodeId}.png`);
    await mkdir(join(file, '..'), { recursive: true });
    await writeFile(file, 'earlier');
    const bytes = await picture('64x32', prompt);
    const path = `/${nodeId.replaceAll(' ', '-')}.png`;
    const url = doubles.files.put(path, bytes);
    // "half" is only a mark: the real bytes depend on the prompt and are cut here, so the file
    // begins like a picture and breaks off.
    const body = answer.body === 'half' ? bytes.subarray(0, bytes.length / 2) : answer.body;
    doubles.files.answer({ path }, { body });
    const order = { path: '/v1/images/generations', body: { prompt } };
    doubles.gateway.answer(order, { json: { data: [{ url }] } });

    const failed = await end((await ask('generate', { ...wish, prompt, nodeId })).taskId);
    expect(failed).toMatchObject({ status: 'failed', error: expect.stringMatching(/不是可用的媒体/) });
    expect(await readFile(file, 'utf8')).toBe('earlier');
    // Every call makes a new task, so the paid picture has to be found by what was asked for and
    // not by the task's id.
    const again = async () => end((await ask('generate', { ...wish, prompt, nodeId })).taskId);
    expect((await again()).status).toBe('completed');
    expect(await readFile(file)).toEqual(bytes);
    // Still one order after two tasks: the second only fetched the picture again.
    expect(doubles.gateway.seen(order)).toHaveLength(1);
    // Now it is there, so another one is wanted.
    await again();
    expect(doubles.gateway.seen(order)).toHaveLength(2);
  },
);

/**
 * Sends half the bytes and then waits forever, so the reader sees a body that neither ends nor
 * fails.
 */
async function* neverEnding(bytes: Buffer) {
  yield bytes.subarray(0, bytes.length / 2);
  await new Promise(() => undefined);
}

test('a picture that is gone from its address can be ordered anew after a second look', async () => {
  const order = { path: '/v1/images/generations', body: { prompt: 'a lost door' } };
  doubles.gateway.answer(order, { json: { data: [{ url: `${doubles.files.url}/lost.png` }] } });
  // Twice gone: the first press orders and fails to fetch, the second only fetches and fails
  // again, the third orders anew and succeeds. Three tasks thus make two orders.
  doubles.files.answer({ path: '/lost.png' }, { status: 410, times: 2 });
  const states: string[] = [];
  for (let press = 0; press < 3; press++) {
    const { taskId } = await ask('generate', { ...wish, prompt: 'a lost door', nodeId: 'lost' });
    states.push((await end(taskId)).status);
  }
  expect(states).toEqual(['failed', 'failed', 'completed']);
  expect(doubles.gateway.seen(order)).toHaveLength(2);
});

test('a picture that comes with its answer while the program ends is ordered once', async () => {
  const order = { path: '/v1/images/generations', body: { prompt: 'a late door' } };
  const { opened, open } = gate();
  const b64_json = (await picture('64x32', 'late')).toString('base64');
  // The picture is inside the answer, with no address to fetch it from later. If the answer were
  // dropped at the stop, only a second order could bring it back.
  doubles.gateway.answer(order, { delay: opened, json: { data: [{ b64_json }] } });
  const database = openMemoryDatabase(':memory:');
  await stop();
  stop = await taskQueueService.init(database);
  const { taskId } = await ask('generate', { ...wish, prompt: 'a late door', nodeId: 'late' });
  await doubles.gateway.waitFor(order);
  // Awaited only after `open`, because the answer that the queue is to let finish cannot come
  // before the gate is opened.
  const stopped = stop();
  open();
  await stopped;

  stop = await taskQueueService.init(database);
  expect((await end(taskId)).status).toBe('completed');
  expect(doubles.gateway.seen(order)).toHaveLength(1);
});

test.each([
  [
    { referenceImageDataUrls: ['https://host.example/a.png'] },
    'Unsupported reference image URL: https://host.example/a.png',
  ],
  [
    { referenceImageDataUrl: 'data:image/png;base64,' },
    'Invalid reference image data URL (empty base64 payload)',
  ],
  [{ projectId: '..', referenceImageDataUrl: 'data:image/png;base64,AAAA' }, 'Invalid projectId: ..'],
])('a request with %j is refused', async (changes, error) => {
  // Nothing is queued for these. The last payload is three zero bytes and no picture, yet the
  // error names the project: its id is checked before anything is decoded.
  expect(await ask('generate', { ...wish, ...changes })).toMatchObject({ success: false, error });
});

test.each([
  [{ targetFileName: '../../../../evil.png' }, 'Invalid asset path'],
  [{ targetRelativeDir: '../..' }, 'Invalid asset path'],
  [{ referenceImageDataUrl: 'data:image/png;base64,AAAA' }, /data URLs must be persisted before enqueue/],
  [{ size: '' }, 'Image generation size is required'],
])('a task with %j fails before anything is written', async (changes, error) => {
  // Queued directly, past the window's handler, so the task itself has to refuse such arguments
  // when it runs.
  const task = await end(taskQueueService.enqueue('generate-image', { ...wish, ...changes }));
  expect(task.status).toBe('failed');
  expect(task.error).toMatch(error);
  expect(existsSync(join(doubles.home, 'evil.png'))).toBe(false);
});

test('a picture for the gateway keeps its shape, its way up and its size when that is small', async () => {
  // Orientation 6 means that the stored picture has to be turned by a quarter to stand upright, so
  // width and height change places.
  const photo = (width: number, height: number) =>
    sharp({ create: { width, height, channels: 3, background: 'red' } })
      .jpeg()
      .withMetadata({ orientation: 6 })
      .toBuffer();
  const sizeOf = async (bytes: Buffer) => {
    const { width, height, format } = await sharp(bytes).metadata();
    return [width, height, format];
  };
  // Upright it is 3000x4000; the longer edge shrinks to 1536 and the other to 3000 * 1536 / 4000 =
  // 1152. The smaller photo below becomes 600x800 and is not enlarged.
  expect(await sizeOf(await compressImage(await photo(4000, 3000)))).toEqual([1152, 1536, 'jpeg']);
  expect(await sizeOf(await compressImage(await photo(800, 600)))).toEqual([600, 800, 'jpeg']);
});

test('a cancelled picture that the gateway still paints does not replace the next one', async () => {
  const order = { path: '/v1/images/generations', body: { prompt: 'a slow door' } };
  const { opened, open } = gate();
  const b64_json = (await picture('64x32', 'green')).toString('base64');
  doubles.gateway.answer(order, { delay: opened, json: { data: [{ b64_json }] } });
  const first = taskQueueService.enqueue('generate-image', {
    ...wish,
    nodeId: 'door',
    prompt: 'a slow door',
  });
  // Cancelled only once the gateway has the order; earlier, there would be no late answer to guard
  // against.
  await doubles.gateway.waitFor(order);
  await taskQueueService.cancel(first);

  // Its prompt does not match the delayed order, so this one is answered at once and writes
  // door.png while the first still hangs.
  await end(taskQueueService.enqueue('generate-image', { ...wish, nodeId: 'door' }));
  const file = join(getProjectDir('p'), 'assets', 'images', 'door.png');
  const next = await readFile(file);
  open();
  // Gives the late one the time to arrive.
  await end(taskQueueService.enqueue('generate-image', wish));
  // The late picture is a green one, so writing it would change these bytes.
  expect((await readFile(file)).equals(next)).toBe(true);
});

test('an anchor is settled however its task ends', async () => {
  const now = new Date().toISOString();
  await writeSeriesCharacter('p', {
    ...buildSeriesCharacter('hero', 'Hero', undefined, now),
    anchorStatus: 'generating',
  });
  const place = buildSeriesLocation('yard', 'Yard', undefined, now);
  // A location keeps the state of its anchor in each time variant, not in the place itself.
  await writeSeriesLocation('p', {
    ...place,
    timeVariants: place.timeVariants.map((day) => ({ ...day, anchorStatus: 'generating' })),
  });
  const hero = {
    ...wish,
    anchorKind: 'character',
    characterId: 'hero',
    targetRelativeDir: 'anchors/characters',
    targetFileName: 'hero.jpg',
  };
  const yard = {
    ...wish,
    anchorKind: 'location',
    locationId: 'yard',
    timeVariantId: place.timeVariants[0]!.id,
  };
  // Reads both from disk at each call, the character first, then the location's first time
  // variant.
  const states = async () => [
    (await readSeriesCharacter('p', 'hero')).anchorStatus,
    (await readSeriesLocation('p', 'yard')).timeVariants[0]!.anchorStatus,
  ];

  // Cancelled before it ran, while another task for the same anchor is on its way: that one settles it.
  const [dropped, made] = [hero, hero].map((args) => taskQueueService.enqueue('generate-image', args));
  const place1 = taskQueueService.enqueue('generate-image', yard);
  await Promise.all([taskQueueService.cancel(dropped!), taskQueueService.cancel(place1)]);
  // The cancelled hero task leaves the state alone, as the other one is still under way. The yard
  // has no second task, so its cancelling settles it as failed.
  expect(await states()).toEqual(['generating', 'failed']);
  expect((await end(made!)).result?.assetUrl).toBe('asset://p/anchors/characters/hero.jpg');
  expect(await readSeriesCharacter('p', 'hero')).toMatchObject({
    anchorStatus: 'ready',
    anchorImageUrl: 'asset://p/anchors/characters/hero.jpg',
  });

  // Cancelled while the gateway paints.
  const order = { path: '/v1/images/generations', body: { prompt: 'a slow hero' } };
  // This order never gets an answer, so only the cancelling can end the task.
  doubles.gateway.answer(order, { hang: true });
  const slow = taskQueueService.enqueue('generate-image', { ...hero, prompt: 'a slow hero' });
  await doubles.gateway.waitFor(order);
  await taskQueueService.cancel(slow);
  await end(slow);
  expect(await states()).toEqual(['failed', 'failed']);
  await end(taskQueueService.enqueue('generate-image', hero));
  // A later success makes the failed hero ready again, while the yard, which had no new task,
  // stays as it was.
  expect(await states()).toEqual(['ready', 'failed']);

  // The last way to end: the gateway refuses the order, and the anchor that was ready turns to
  // failed.
  doubles.gateway.fail({ path: '/v1/images/generations' }, { status: 400, body: 'no' });
  await end(taskQueueService.enqueue('generate-image', hero));
  expect(await states()).toEqual(['failed', 'failed']);
});

test('a node reads one picture at a time, until that is called off', async () => {
  // A run that never ends keeps the node busy for as long as the test needs, and the picture named
  // below is never opened.
  taskQueueService.registerHandler({
    type: 'generate-reverse-prompt',
    run: () => new Promise(() => undefined),
  });
  const request = { projectId: 'p', imageUrl: 'asset://p/images/own.png', nodeId: 'reader' };
  expect(await ask('reversePrompt', request)).toMatchObject({ success: true });
  expect(await ask('reversePrompt', request)).toEqual({
    success: false,
    error: '该节点已有进行中的反推任务',
  });
  // The same node id in another project is another node, so this calls nothing off.
  expect(await ask('abortReversePrompt', { ...request, projectId: 'copy' })).toMatchObject({
    success: false,
  });
  expect(await ask('abortReversePrompt', request)).toEqual({ success: true, data: { nodeId: 'reader' } });
  // The first call has freed the node although the run itself never ended, so nothing is left to
  // call off.
  expect(await ask('abortReversePrompt', request)).toMatchObject({
    error: 'No active reverse prompt for this node',
  });
});
