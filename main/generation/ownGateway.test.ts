/*
 * Runs the generation handlers and the task queue against a double of the user's own gateway. A
 * test asks as a window does, `end` waits for the finished task, and the checks read that task or
 * the requests that the gateway saw. The tests share one gateway, one queue and one set of
 * settings. Limits are cleared after each test, but chosen models and the log of requests are not,
 * so a test added or moved can change what a later one finds.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { DEFAULT_TTS_VOICES, type GatewaySettings, LIP_SYNC_MODEL } from '../../common/settings';
import { type BackgroundTask, mayBePaid, refusedModelOf } from '../../common/tasks';
import { ask } from '../../tests/askAsWindow';
import { type Doubles, picture, startDoubles } from '../../tests/doubles';
import { makeProject, putFile } from '../../tests/projects';
import { supabaseAuthService } from '../account';
import { openMemoryDatabase } from '../memory';
import { findMissingKinds, getSettings, updateSettings } from '../settings';
import { taskQueueService } from '../tasks';
import { enqueueSfxTask, registerGenerationHandlers, registerGenerationTasks } from '.';

// With nobody signed in, and a gateway of the user's own.

let doubles: Doubles;
let stop: () => Promise<void>;
/**
 * Filled by the completion hook and never emptied; `end` picks its task by id.
 */
const ended: BackgroundTask[] = [];
beforeAll(async () => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  registerGenerationTasks();
  registerGenerationHandlers();
  taskQueueService.registerTaskCompleteHook((task) => void ended.push(task));
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
  await makeProject({ id: 'p' });
  putFile('p', 'assets/images/ruth.png', await picture('8x8', 'red'));
});
// A limit left behind would make the next test's orders fail or go to another model.
afterEach(() => {
  doubles.gateway.limits = {};
});
afterAll(async () => {
  // The queue stops first, while the servers that its tasks may be talking to are still up.
  await stop();
  await doubles.stop();
});

/**
 * Changes only the named gateway fields; what earlier tests chose stays.
 */
const choose = (fields: Partial<GatewaySettings>) =>
  updateSettings((settings) => ({ ...settings, newApi: { ...settings.newApi, ...fields } }));
/**
 * Waits for the task that an answer names. A request that was refused has no task and throws its
 * error at once. The rejected promise makes `waitFor` look again; a plain undefined would count as
 * found.
 */
async function end(answer: Promise<{ success: boolean; taskId?: string; error?: string }>) {
  const { taskId, error } = await answer;
  if (!taskId) throw new Error(error);
  return vi.waitFor(
    () => ended.find(({ id }) => id === taskId) ?? Promise.reject(new Error('Still running')),
  );
}
let count = 0;
/**
 * A new node at each call, so that an order does not meet the task of an earlier one. A test that
 * needs the same node twice has to keep the result.
 */
const place = () => ({ projectId: 'p', nodeId: `node-${++count}` });

test('each speaker gets a voice of the gateway, and keeps the old name in the task', async () => {
  const [first, second, third] = DEFAULT_TTS_VOICES.map(({ id }) => id);
  const speak = async (voice: string) => {
    const task = await end(ask('audio:generate', { ...place(), prompt: 'Hi', voice, model: 't' }));
    // The task keeps the voice that was asked for, even where another is sent to the gateway.
    expect(task.args.voice).toBe(voice);
    // Takes the latest speech request, so `speak` must not run twice at once; the loop below
    // awaits each voice.
    const ordered = doubles.gateway.seen({ path: '/v1/audio/speech' }).at(-1)?.json as { voice: string };
    return [ordered.voice, task.error];
  };
  doubles.gateway.limits = { voices: ['alloy', 'nova'] };
  // No voices of the user's own are entered yet, so the gateway's refusal turns into advice that
  // quotes the voices it supports.
  const [, reason] = await speak(first!);
  expect(reason).toMatch(
    /^Please enter the voices of your service in Settings: .*Supported values are: 'alloy'/,
  );

  // The list has a full-width comma, stray spaces and a comma at its end, and still has to give
  // just two voices.
  await choose({ ownVoices: ' alloy，nova, ' });
  const voices = [first!, second!, third!, 'nova', 'gone'];
  const heard = [];
  for (const voice of voices) heard.push(await speak(voice));
  // The three default voices go round the two own ones: alloy, nova, alloy. The voice nova is in
  // the list and stays itself, while gone is unknown and becomes alloy.
  expect(heard).toEqual(['alloy', 'nova', 'alloy', 'nova', 'alloy'].map((voice) => [voice, undefined]));
});

test('music is ordered from the model of the settings; a file from before there was one goes on as it did', async () => {
  const song = {
    duration: 5,
    bpm: 90,
    timesignature: '4',
    language: 'en',
    caption: 'piano',
    lyrics: '[Verse]',
  };
  const play = async () => {
    const task = await end(ask('ai-music:generate', { ...place(), ...song, model: 'ace-step-1.5' }));
    // An error takes the place of the model, so that one list can compare both outcomes.
    return task.error ?? doubles.gateway.tasks.jobs.at(-1)?.body.model;
  };
  const missing = async () => findMissingKinds(await getSettings());
  // With no music model chosen so far, the request's own model is ordered, and music is not
  // reported as missing.
  expect([await play(), await missing()]).toEqual(['ace-step-1.5', ['speech', 'sfx']]);
  await choose({ musicModel: 'tts-song-2', ttsModel: 't' });
  // Once the settings name a music model, it goes before ace-step-1.5 from the request.
  expect([await play(), await missing()]).toEqual(['tts-song-2', ['sfx']]);
  await choose({ musicModel: '', sfxModel: 'woosh' });
  // Here the request's model is no longer a way out: the task fails and music counts as missing.
  expect([await play(), await missing()]).toEqual(['Please configure a music model in Settings', ['music']]);
});

test('a film is ordered in whole seconds, of those that the service makes, and the task keeps its length', async () => {
  doubles.gateway.limits = { seconds: [6, 10] };
  const shoot = () =>
    end(
      ask('video:generate', {
        ...place(),
        prompt: 'sea',
        model: 'film-1',
        duration: 4.37,
        width: 64,
        height: 64,
      }),
    );
  // The array awaits the first film before the second starts, so the second can use what the first
  // learned about the lengths.
  for (const task of [await shoot(), await shoot()]) {
    expect(task).toMatchObject({ status: 'completed', args: { duration: 4.37 } });
  }
  const sent = doubles.gateway.seen({ path: '/v1/video/generations', body: { model: 'film-1' } });
  // 4.37 is rounded up to 5, which is refused, and 6 is the next length the service makes. The
  // second film goes out with 6 at once, so there are three requests for two films.
  expect(sent.map(({ json }) => (json as { duration: number }).duration)).toEqual([5, 6, 6]);
});

test('a gateway that makes no pictures from others makes them from words, where there are some', async () => {
  doubles.gateway.limits = { hasNoEdits: true };
  const wish = { prompt: 'Ruth waits', model: 'image-1', size: '64x64' };
  const order = (fields: object) =>
    end(
      ask('image:generate', {
        ...place(),
        ...wish,
        referenceImageDataUrls: ['asset://p/images/ruth.png'],
        ...fields,
      }),
    );
  // Without a prompt for this case the refusal stands: the order is not quietly made from words
  // that count on the picture.
  expect(await order({})).toMatchObject({ status: 'failed', error: expect.stringContaining('HTTP 404') });
  const promptWithoutPictures = 'Ruth: a woman of sixty\nRuth waits';
  const made = await order({ promptWithoutPictures });
  // The result notes why the pictures were left out, so the change is not hidden.
  expect(made).toMatchObject({
    status: 'completed',
    result: { refusedPictures: expect.stringContaining('HTTP 404') },
  });
  const sent = doubles.gateway.seen({ path: '/v1/images/generations' });
  // The list must match in length too, so the failed order never reached this path. The log covers
  // the whole run: an image order to this path in an earlier test would break the check.
  expect(sent.map(({ json }) => json)).toMatchObject([{ prompt: promptWithoutPictures }]);
});

test('no record holds the letters of a medium', async () => {
  const { gateway } = doubles;
  const dataUrl = `data:image/png;base64,${(await picture('8x8', 'blue')).toString('base64')}`;
  // The picture comes as a data URL in the answer itself; the sound below comes as one in the
  // result of a job. Both ways have to be covered.
  gateway.answer({ path: '/v1/images/generations' }, { json: { data: [{ url: dataUrl }] } });
  const wish = { ...place(), prompt: 'blue', model: 'image-1', size: '64x64' };
  const tasks = [await end(ask('image:generate', wish))];
  const url = `data:audio/wav;base64,${Buffer.from(await gateway.makers.speech({ input: '', voice: '', response_format: 'wav' })).toString('base64')}`;
  gateway.tasks.script({ model: 'woosh' }, { status: 'success', url });
  const sound = { ...place(), prompt: 'rain', model: 'woosh', duration: 3 };
  tasks.push(await end(enqueueSfxTask(sound)));
  for (const task of tasks) {
    expect(task.status).toBe('completed');
    // Looks through the whole task, arguments and result alike, for the word that stands in the
    // head of such a URL.
    expect(JSON.stringify(task)).not.toContain('base64');
  }
});

test('what was planned for another gateway is made by the models of the settings, and names those that were refused', async () => {
  const { gateway } = doubles;
  // The order of these models is that of the tasks in `order`: picture, speech, film, sound. The
  // expectation below pairs them by position.
  gateway.limits = { models: ['image-2', 'speech-2', 'film-2', 'woosh-2'] };
  await choose({ imageModel: 'image-2', ttsModel: 'speech-2', videoModel: 'film-2', sfxModel: 'woosh-2' });
  const old = 'pixels-and-voices-1';
  const order = async () => [
    await end(ask('image:generate', { ...place(), prompt: 'sea', model: old, size: '64x64' })),
    await end(ask('audio:generate', { ...place(), prompt: 'Hi', voice: 'alloy', model: old })),
    await end(ask('video:generate', { ...place(), prompt: 'sea', model: old, width: 64, height: 64 })),
    await end(enqueueSfxTask({ ...place(), prompt: 'rain', model: old, duration: 3 })),
  ];
  // Marks the place in the log, so that only the requests of this round are counted.
  const before = gateway.requests.length;
  // The task keeps the planned model in its arguments; the result tells which one took its place.
  expect((await order()).map(({ error, args, result }) => [error, args.model, result?.otherModel])).toEqual(
    gateway.limits.models!.map((taken) => [undefined, old, { ordered: old, taken }]),
  );
  // Once as ordered, once with the other: neither size nor voice are blamed.
  const orders = gateway.requests.slice(before).filter(({ method }) => method === 'POST');
  // Four tasks with two orders each.
  expect(orders).toHaveLength(8);

  gateway.limits = { models: [] };
  // Now the models of the settings are refused as well, and it is they that are named, not the old
  // one: they are what the user can change.
  expect((await order()).map(refusedModelOf)).toEqual(['image-2', 'speech-2', 'film-2', 'woosh-2']);
  // Nothing else does the work of this one.
  const talk = { ...place(), prompt: '{}', model: LIP_SYNC_MODEL, width: 64, height: 64 };
  const refused = await end(ask('video:generate', talk));
  expect([refused.error, refusedModelOf(refused)]).toEqual([
    expect.stringMatching(/does not exist/),
    LIP_SYNC_MODEL,
  ]);
});

test('a model whose channels are down is waited for, unless the gateway has it no longer', async () => {
  const { gateway } = doubles;
  // The refusal is the same in both cases below; only the gateway's list of models tells a busy
  // model from one that is gone.
  const busy = {
    status: 503,
    json: { error: { message: 'No available channel for model film-1', code: 'model_not_found' } },
  };
  await choose({ videoModel: 'film-2' });
  const shoot = async () => {
    // Several in a row, so that a single further try is not enough to get past them.
    const refusals = Array.from({ length: 4 }, () => busy);
    gateway.answer({ path: '/v1/video/generations', body: { model: 'film-1' } }, ...refusals);
    const wish = { ...place(), prompt: 'sea', model: 'film-1', width: 64, height: 64 };
    return (await end(ask('video:generate', wish))).result?.otherModel;
  };
  gateway.models = [{ id: 'film-1', owned_by: 'doubles' }];
  // film-1 is still listed, so the task does not turn to film-2, although the settings name it.
  expect(await shoot()).toBeUndefined();
  gateway.models = [{ id: 'film-2', owned_by: 'doubles' }];
  // film-1 is no longer listed, so the model of the settings takes the order.
  expect(await shoot()).toEqual({ ordered: 'film-1', taken: 'film-2' });
});

test('a talking film tells how long it is; others last as long as their shot', async () => {
  const shoot = async (model: string) => {
    const wish = { ...place(), prompt: '{}', model, duration: 3, width: 64, height: 64 };
    return (await end(ask('video:generate', wish))).result?.duration;
  };
  // Both ask for 3 seconds, but only the talking film has a duration in its result.
  expect([await shoot(LIP_SYNC_MODEL), await shoot('film-1')]).toEqual([3, undefined]);
});

test('who picks the model that has taken an order in place of another pays nothing again', async () => {
  const { gateway, files } = doubles;
  // image-1 is refused, so the first order below is taken by image-2.
  gateway.limits = { models: ['image-2'] };
  await choose({ imageModel: 'image-2' });
  const url = files.put('/late.png', await picture('64x64', 'blue'));
  gateway.answer(
    { path: '/v1/images/generations', body: { model: 'image-2' } },
    { json: { data: [{ url }] } },
  );
  let isGone = true;
  // Read at each request, so clearing `isGone` later makes the same file available.
  files.disturb = ({ path }) => (isGone && path.includes('late') ? { status: 410 } : undefined);
  // The place is taken once, so both orders are for the same node and the second can find what the
  // first has paid for.
  const wish = { ...place(), prompt: 'lake', size: '64x64' };
  // The order itself succeeded; only the fetching of its file failed.
  expect(await end(ask('image:generate', { ...wish, model: 'image-1' }))).toMatchObject({ status: 'failed' });
  const before = gateway.requests.length;
  isGone = false;
  expect(await end(ask('image:generate', { ...wish, model: 'image-2' }))).toMatchObject({
    status: 'completed',
  });
  // Fetching the file again is a GET and may happen; a POST would be a second order.
  expect(gateway.requests.slice(before).filter(({ method }) => method === 'POST')).toEqual([]);
});

test('the own gateway takes what waits for a silent account, says so, and nothing of anybody else', async () => {
  const { user } = doubles.hosted;
  await choose({ imageModel: 'image-1' });
  await supabaseAuthService.login(user.email, user.password);
  const wish = { prompt: 'sea', size: '64x64', model: 'image-1' };
  // Goes straight to the queue, since the test has to set `modelOf` itself, and wraps the id in an
  // answer so that `end` can wait for it.
  const order = (modelOf: string) =>
    end(
      Promise.resolve({
        success: true,
        taskId: taskQueueService.enqueue('generate-image', { ...place(), ...wish, modelOf }),
      }),
    );
  doubles.hosted.fail({ path: '/functions/v1/newapi-credentials' }, { status: 503 });
  // The account's credentials cannot be had, so the own gateway makes the picture, and the result
  // says that it was the one paid.
  expect(await order(user.id)).toMatchObject({ status: 'completed', result: { ownGatewayPaid: true } });
  // A task of another account is not taken over, though the same gateway could make it.
  expect(await order('somebody-else')).toMatchObject({ status: 'failed' });
  // What is ordered meanwhile belongs to the account, and is still taken once that answers again.
  const started = await ask('image:generate', { ...place(), ...wish });
  const taskId = started.success ? started.taskId : '';
  // The task was asked for without `modelOf`; the program adds the id of the signed-in user.
  await vi.waitFor(() => expect(taskQueueService.getTaskById(taskId)?.args.modelOf).toBe(user.id));
  await end(Promise.resolve({ success: true, taskId }));
  // The other tests count on nobody being signed in.
  await supabaseAuthService.logout();
});

test('an order that is cancelled while it is refused for now may be placed again: nothing was paid', async () => {
  const { gateway } = doubles;
  await choose({ imageModel: 'image-1', videoModel: 'film-1' });
  for (const [channel, path] of [
    ['image:generate', '/v1/images/generations'],
    ['video:generate', '/v1/video/generations'],
  ] as const) {
    // The prompt names the channel, so each refusal meets its own order and the wait below finds
    // the right request.
    const prompt = `busy ${channel}`;
    gateway.answer({ path, body: { prompt } }, { status: 429, json: { error: { message: 'Rate limit' } } });
    // One wish serves both channels: the picture reads its size, the film its width and height.
    const started = await ask(channel, { ...place(), prompt, size: '64x64', width: 64, height: 64 } as never);
    const { taskId = '' } = started as { taskId?: string };
    await gateway.waitFor({ path, body: { prompt } });
    // The refusal has come, and the next try has not.
    await new Promise((resolve) => setTimeout(resolve, 200));
    // Cancelled between two tries, when the gateway has refused the order and holds nothing for
    // it.
    await taskQueueService.cancel(taskId);
    const task = await vi.waitFor(() => ended.find(({ id }) => id === taskId) ?? Promise.reject(new Error()));
    expect([task.status, mayBePaid(task)]).toEqual(['cancelled', false]);
  }
});
