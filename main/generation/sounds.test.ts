/*
 * Runs sounds through the real requests and the real queue, with doubles in place of the gateway
 * and the file server. The setup registers handlers and hooks, opens the queue on a database in
 * memory and makes one project that the tests share. A test orders something, waits until the
 * complete hook has put the ended task into `ended`, and then compares the task, the file on disk
 * and what the gateway was sent. The gateway's list of requests grows over the whole run, so tests
 * note its length first and look at what came after.
 */
import { existsSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AnswerOf, AskOf } from '../../bridge';
import { LIP_SYNC_PROJECT_ID } from '../../common/generation';
import type { BackgroundTask } from '../../common/tasks';
import { ask } from '../../tests/askAsWindow';
import { type Doubles, gate, silence, startDoubles, tone } from '../../tests/doubles';
import { makeProject, putFile } from '../../tests/projects';
import { supabaseAuthService } from '../account';
import { openMemoryDatabase } from '../memory';
import { getProjectDir } from '../projects';
import { registerMediaTaskHandlers, taskQueueService } from '../tasks';
import { enqueueSfxTask, registerGenerationHandlers, registerGenerationTasks } from '.';

let doubles: Doubles;
let stop: () => void;
/**
 * Tasks in the order in which they ended. It is never emptied, so tasks are looked up by id.
 */
const ended: BackgroundTask[] = [];
beforeAll(async () => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  await supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
  registerGenerationTasks();
  registerGenerationHandlers();
  registerMediaTaskHandlers();
  // The hook is in place before the queue is opened, so no end of a task can be missed.
  taskQueueService.registerTaskCompleteHook((task) => void ended.push(task));
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
  // Two episodes, since the orders below go to ep-002 and not to the first one.
  await makeProject({ id: 'series', seriesMode: 'multi' }, 2);
  putFile('series', 'assets/audio/anna.wav', tone(6));
});
afterAll(async () => {
  // The queue stops before the doubles do, so that it starts nothing against servers that are
  // gone.
  stop();
  await doubles.stop();
});

/**
 * A rejection makes vi.waitFor try again until the task is found or its time limit is reached. It
 * waits for any ending, so a failed or cancelled task is returned too.
 */
const end = (id: string) =>
  vi.waitFor(() => ended.find((task) => task.id === id) ?? Promise.reject(new Error('Still running')));
/**
 * A refused order has no task to wait for; throwing its error shows the reason instead of a
 * timeout.
 */
const idOf = (answer: AnswerOf<'audio:generate'>) => {
  if (!answer.success) throw new Error(answer.error);
  return answer.taskId;
};
const place = { projectId: 'series', episodeId: 'ep-002' };
const audioFolder = () => join(getProjectDir('series'), 'episodes', 'ep-002', 'assets', 'audio');
const anna = 'asset://series/audio/anna.wav';
/**
 * A project's sound has to become a web address before the gateway can fetch it. The question mark
 * after .wav demands an address with a query.
 */
const uploaded = expect.stringMatching(/^https:.+\.wav\?/);
/**
 * The spaces around the caption are deliberate: the gateway must get 'quiet piano' without them.
 */
const song = {
  duration: 5,
  bpm: 90,
  timesignature: '4',
  language: 'en',
  caption: ' quiet piano ',
  lyrics: '[Verse]',
};

/**
 * Each key is also the nodeId of its order, and so the name of the file: `clone` has to end as
 * clone.mp3. They are functions so that nothing is ordered before its test runs.
 */
const order = {
  speech: () =>
    ask('audio:generate', { ...place, nodeId: 'speech', prompt: 'Hi', voice: 'Cherry', model: 't' }),
  mp3: () =>
    ask('audio:generate', {
      ...place,
      nodeId: 'mp3',
      prompt: 'Hi',
      voice: 'Cherry',
      model: 't',
      responseFormat: 'mp3',
    }),
  song: () => ask('ai-music:generate', { ...place, nodeId: 'song', ...song }),
  clone: () =>
    ask('voice-clone:generate', {
      ...place,
      nodeId: 'clone',
      prompt: 'Hi',
      audioPath: anna,
      model: 'voice-1',
    }),
  dialogue: () =>
    ask('multi-dialogue:generate', {
      ...place,
      nodeId: 'dialogue',
      prompt: '[s1] Hi\n[s2] Ho',
      audioPaths: [anna, 'https://voices.example/ben.mp3'],
    }),
  effect: () => enqueueSfxTask({ ...place, nodeId: 'effect', prompt: 'rain', model: 'woosh', duration: 3 }),
};

// Columns are the order, the file's extension, its length in seconds and the part of the request
// body that must match. In the dialogue the project's own voice is uploaded, while the voice that
// already has a web address is passed on unchanged.
test.each<[keyof typeof order, string, number, object]>([
  ['speech', 'wav', 1, { input: 'Hi', voice: 'Cherry', model: 't', response_format: 'wav' }],
  ['mp3', 'mp3', 1, { response_format: 'mp3' }],
  [
    'song',
    'wav',
    5,
    {
      model: 'ace-step-1.5',
      duration: 5,
      prompt: JSON.stringify({ model: 'ace-step-1.5', ...song, caption: 'quiet piano', tags: [] }),
    },
  ],
  ['clone', 'mp3', 1, { model: 'voice-1', prompt: 'Hi', audioUrl: uploaded }],
  [
    'dialogue',
    'wav',
    1,
    {
      model: 'indextts2-mc',
      nodeInfoList: [
        { nodeId: '60', fieldName: 'text', fieldValue: '[s1] Hi\n[s2] Ho' },
        { nodeId: '63', fieldName: 'audio', fieldValue: uploaded },
        { nodeId: '62', fieldName: 'audio', fieldValue: 'https://voices.example/ben.mp3' },
      ],
      instanceType: 'default',
      usePersonalQueue: false,
    },
  ],
  ['effect', 'wav', 3, { model: 'woosh', prompt: 'rain', duration: 3 }],
])('%s lands in its episode', async (kind, extension, seconds, body) => {
  const before = doubles.gateway.requests.length;
  const task = await end(idOf(await order[kind]()));
  const paths = [`asset://series/episodes/ep-002/audio/${kind}.${extension}`];
  expect(task).toMatchObject({ status: 'completed', result: { paths } });
  // One digit of precision allows a difference of less than 0.05 seconds, since a measured length
  // need not be a round number.
  expect(task.result?.duration).toBeCloseTo(seconds, 1);
  expect(existsSync(join(audioFolder(), `${kind}.${extension}`))).toBe(true);
  // The first request after the noted length is the order itself.
  const [sent] = doubles.gateway.requests.slice(before);
  expect(sent?.json).toMatchObject(body);
  expect(doubles.leaks()).toEqual([]);
});

// The second column is the wording inside the error. The effect's model is a single space, which
// must count as no model.
test.each([
  [
    'speech',
    'speech',
    () => ask('audio:generate', { ...place, nodeId: 'mute', prompt: 'Hi', voice: 'Cherry' }),
  ],
  [
    'an effect',
    'sound effects',
    () => enqueueSfxTask({ ...place, nodeId: 'mute', prompt: 'rain', model: ' ', duration: 3 }),
  ],
  [
    'a cloned voice',
    'voice clone',
    () => ask('voice-clone:generate', { ...place, nodeId: 'mute', prompt: 'Hi', audioPath: anna }),
  ],
])('%s is not ordered without a model', async (_, kind, send) => {
  const before = doubles.gateway.requests.length;
  const error = `Please configure a ${kind} model in Settings`;
  // The request is accepted and the task fails later, so the error is read from the task and not
  // from the answer.
  expect(await end(idOf(await send()))).toMatchObject({ status: 'failed', error });
  expect(doubles.gateway.requests).toHaveLength(before);
});

test.each(['generate-audio', 'generate-sfx', 'generate-video'] as const)(
  '%s for an episode that is gone is not paid for',
  async (type) => {
    const before = doubles.gateway.requests.length;
    const args = { projectId: 'series', episodeId: 'ep-009', prompt: 'rain', model: 'm', voice: 'Cherry' };
    // Goes straight to the queue, past the request handlers, so the task itself has to notice that
    // ep-009 does not exist. The arguments serve all three types, so neither a prompt, a model nor
    // a voice is lacking.
    const task = await end(taskQueueService.enqueue(type, args));
    expect(task).toMatchObject({ status: 'failed', error: expect.any(String) });
    expect(doubles.gateway.requests).toHaveLength(before);
  },
);

test('speech that was cancelled while it arrived leaves the earlier file', async () => {
  const file = join(audioFolder(), 'cancelled.mp3');
  // Two seconds of silence here and one in the new file make the two distinguishable by their
  // bytes.
  await writeFile(file, silence(2));
  const arriving = gate();
  const url = doubles.files.put('/late.mp3', silence(1));
  doubles.gateway.answer({ path: '/v1/audio/speech' }, { json: { url } });
  // The download is held until the gate opens, which gives the test time to cancel in the middle
  // of it.
  doubles.files.answer({ path: '/late.mp3' }, { delay: arriving.opened, body: silence(1) });
  const speech = { prompt: 'Hi', voice: 'Cherry', model: 't', responseFormat: 'mp3' };
  const wish = { ...place, nodeId: 'cancelled', ...speech };
  const taskId = idOf(await ask('audio:generate', wish));
  // A retry is handled like a new order, and a node with a task still under way gets no second
  // one.
  expect(await ask('audio:retry', wish)).toMatchObject({ error: '该节点已有进行中的音频任务' });
  // Without this wait the cancellation could strike before the download began, and the test would
  // prove less.
  await doubles.files.waitFor({ path: '/late.mp3' });
  expect(await ask('audio:cancel', { taskId })).toEqual({ success: true });
  arriving.open();
  expect((await end(taskId)).status).toBe('cancelled');
  expect(await readFile(file)).toEqual(silence(2));
  // The task itself is 'cancelled', but the queue items that windows read show it as 'failed' with
  // the error 'Aborted'.
  expect(await ask('audio:getQueue', { projectId: 'series' })).toMatchObject({
    tasks: expect.arrayContaining([
      expect.objectContaining({ id: taskId, status: 'failed', error: 'Aborted' }),
    ]),
  });
  expect(await ask('audio:getQueue', { projectId: 'another' })).toEqual({ success: true, tasks: [] });
});

const spoken = { projectId: LIP_SYNC_PROJECT_ID, voice: 'Cherry', model: 't' };
// Both ways must pick up the speech that was already ordered. The row's title serves as the
// prompt, so the two rows speak different texts and cannot share an order.
test.each<[string, (taskId: string, prompt: string) => Promise<AnswerOf<'audio:generate'>>]>([
  ['ordered again in the lip-sync window', (_, prompt) => ask('audio:generate', { ...spoken, prompt })],
  ['tried again in the task list', (taskId) => ask('mediaTask:retry', { taskId })],
])('speech whose file was not there is fetched when it is %s', async (prompt, again) => {
  const url = doubles.files.put('/spoken.wav', tone(1));
  doubles.gateway.answer({ path: '/v1/audio/speech' }, { json: { url } });
  // The gateway has made the speech, but its file is refused at first; the later attempt gets the
  // file put there above.
  doubles.files.answer({ path: '/spoken.wav' }, { status: 403 });
  const orders = () => doubles.gateway.requests.filter(({ path }) => path === '/v1/audio/speech').length;
  const before = orders();
  const taskId = idOf(await ask('audio:generate', { ...spoken, prompt }));
  expect(await end(taskId)).toMatchObject({ status: 'failed' });
  expect(await end(idOf(await again(taskId, prompt)))).toMatchObject({ status: 'completed' });
  // Two tasks ran, yet the gateway was asked for speech once: the second task fetched the file of
  // the first order.
  expect(orders()).toBe(before + 1);
});

// The 180.5 seconds fail for not being whole, as 180 lies within the 5 to 240 that a song may
// last.
test.each<[string, Partial<AskOf<'ai-music:generate'>>, RegExp]>([
  ['too long', { duration: 300 }, /duration/],
  ['of broken seconds', { duration: 180.5 }, /duration/],
  ['without words', { lyrics: ' ' }, /lyrics/],
  ['with too many tags', { tags: Array(13).fill('soft') }, /tags/],
])('a song %s is not ordered', async (name, changes, reason) => {
  // Songs are made as gateway jobs, so the count of jobs shows that none was started.
  const before = doubles.gateway.tasks.jobs.length;
  const task = await end(
    idOf(await ask('ai-music:generate', { ...place, nodeId: name, ...song, ...changes })),
  );
  expect(task).toMatchObject({ status: 'failed', error: expect.stringMatching(reason) });
  expect(doubles.gateway.tasks.jobs).toHaveLength(before);
});

test.each<[Partial<AskOf<'multi-dialogue:generate'>>, string]>([
  [{ nodeId: ' ' }, 'nodeId is required'],
  [{ projectId: '' }, 'projectId is required'],
  [{ audioPaths: [] }, 'audioPaths must have 1..8 entries'],
  [{ audioPaths: Array(9).fill(anna) }, 'audioPaths must have 1..8 entries'],
])('a dialogue with %j is refused', async (changes, error) => {
  // The changes are spread last, so each row spoils one field of an otherwise complete wish. These
  // are refused in the answer itself, and no task comes of them.
  const wish = { ...place, nodeId: 'n', prompt: '[s1] Hi', audioPaths: [anna], ...changes };
  expect(await ask('multi-dialogue:generate', wish)).toEqual({ success: false, error });
});
