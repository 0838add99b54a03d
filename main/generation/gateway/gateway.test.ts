/*
 * Checks how a job is mapped, ordered, followed and fetched through the gateway. ProxyRouter is
 * tested by itself, without any request; submitGatewayJob, pollGatewayJob and downloadGatewayFile
 * then run against doubles that give prepared answers. Two distinctions run through the tests: an
 * order is repeated only when the gateway plainly did not take it, and an answer that says nothing
 * about a job counts as lost and not as the job's failure. The doubles and the settings are shared
 * by all tests here.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { clip, type Doubles, pollAnswer, startDoubles } from '../../../tests/doubles';
import { updateSettings } from '../../settings';
import { isLostAnswer } from '../../tasks';
import { downloadGatewayFile, pollGatewayJob, submitGatewayJob } from './gatewayJobs';
import { ProxyRouter } from './ProxyRouter';

let doubles: Doubles;
beforeAll(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
});
afterAll(() => doubles.stop());

/**
 * The header makes this an asynchronous route, and the base address already ends in /v1/ to show
 * that the part is not doubled.
 */
const route = {
  endpoint: '/video/generations',
  provider: 'newapi',
  baseUrl: 'https://gateway.example/v1/',
  apiKey: 'key',
  model: 'film-1',
  enabled: true,
  extraHeaders: { 'X-DashScope-Async': 'enable' },
};

// Each row gives a name, the body as asked and the body expected at the gateway. In the row with
// strangers the unknown nodeId is dropped, and the body's own model loses to that of the route.
test.each<[string, Record<string, unknown>, Record<string, unknown>]>([
  ['nothing', {}, { model: 'film-1', prompt: '' }],
  ['zeros', { seed: 0, width: 0, duration: 0 }, { model: 'film-1', prompt: '', seed: 0 }],
  ['one picture', { images: [], image: 'a' }, { model: 'film-1', prompt: '', image: 'a' }],
  ['several pictures', { images: ['a'], image: 'b' }, { model: 'film-1', prompt: '', images: ['a'] }],
  [
    'a flag and strangers',
    { usePersonalQueue: false, nodeId: 'n', model: 'x' },
    { model: 'film-1', prompt: '', usePersonalQueue: false },
  ],
  [
    'metadata',
    {
      metadata: { resolution: '720p', ratio: '1:1' },
      resolution: '480p',
      ratio: '16:9',
      negativePrompt: 'rain',
    },
    { model: 'film-1', prompt: '', metadata: { resolution: '720p', ratio: '16:9', negative_prompt: 'rain' } },
  ],
])('the body of a job with %s', (_, body, mappedBody) => {
  const resolved = new ProxyRouter([route]).resolve('/video/generations', body);
  expect(resolved).toMatchObject({
    method: 'async-poll',
    mappedUrl: 'https://gateway.example/v1/video/generations',
  });
  // Compared exactly, since a key too many would be as wrong as one too few. The check above looks
  // only at the named fields.
  expect(resolved!.mappedBody).toEqual(mappedBody);
});

test('routes are found by endpoint, and a plain one passes the request on', () => {
  // Without the header the route is a plain one, so its endpoint stays in the address.
  const speech = {
    ...route,
    endpoint: '/audio/speech',
    extraHeaders: undefined,
    baseUrl: 'https://gateway.example',
  };
  const router = new ProxyRouter([route, speech, { ...speech, endpoint: '/off', enabled: false }]);
  expect(router.resolve('/off', {})).toBeUndefined();
  expect(router.resolve('/audio/speech', { input: 'hi', model: 'mine' })).toMatchObject({
    mappedUrl: 'https://gateway.example/v1/audio/speech',
    mappedBody: { model: 'mine', input: 'hi' },
    method: 'fetch',
  });
  expect(router.getTaskUrl(route, 'a/b')).toBe('https://gateway.example/v1/video/generations/a%2Fb');
  expect(new ProxyRouter([]).resolve('/audio/speech', {})).toBeUndefined();
});

test('a job is ordered and followed; an answer that says nothing of it is a lost one', async () => {
  const { gateway } = doubles;
  // The two states that the job goes through when it is asked about, used in this order.
  gateway.tasks.script(
    { prompt: 'a cat' },
    pollAnswer({ status: 'running' }),
    pollAnswer({ status: 'fail', error: 'no cats' }),
  );
  const job = await submitGatewayJob({ kind: 'Video', model: 'film-1', body: { prompt: 'a cat' } });
  expect(gateway.seen({ method: 'POST' })[0]!.headers['x-dashscope-async']).toBe('enable');

  const poll = { method: 'GET', path: `/v1/video/generations/${job.externalTaskId}` };
  // These answers come before the scripted states: five unusable ones, then "running", then the
  // failure.
  gateway.answer(
    poll,
    { status: 502, body: '<h1>Bad Gateway</h1>' },
    { body: '<html>' },
    { reset: true },
    { status: 503, json: {} },
    { status: 429, json: { code: 'too_many_requests', message: 'Slow down' } },
  );
  // The count must equal the number of answers queued above. One turn fewer would leave a lost
  // answer for the check of the running state.
  for (let lost = 0; lost < 5; lost++) {
    // The rejection is turned into a value, so that the error itself can be examined.
    expect(isLostAnswer(await pollGatewayJob(job).catch((error) => error))).toBe(true);
  }
  expect(await pollGatewayJob(job)).toEqual({ status: 'in_progress' });
  expect(await pollGatewayJob(job)).toEqual({ status: 'failed', error: { message: 'no cats' } });
  // A 400 with a message is a verdict on the job. It comes back as a failed state with the
  // gateway's words and is not thrown as a lost answer.
  const refusal = { status: 400, json: { error: { message: 'No faces of real people' } } };
  doubles.gateway.answer({ path: '/v1/video/generations/refused' }, refusal);
  const refused = { status: 'failed', error: { message: 'No faces of real people' } };
  expect(await pollGatewayJob({ externalTaskId: 'refused' })).toEqual(refused);
  // Perhaps the job of another account: it is kept for a second look.
  await expect(pollGatewayJob({ externalTaskId: 'stranger' })).rejects.toMatchObject({ status: 404 });
});

// The first answer is an outright refusal. The second reports success but names no task, so there
// would be nothing to follow.
test.each([
  [{ status: 400, json: { error: { message: 'no' } } }, 'Video task creation failed (HTTP 400)'],
  [{ json: { id: 1 } }, 'Video task creation returned no task_id'],
])('an order that is answered with %j fails', async (answer, message) => {
  doubles.gateway.answer({ method: 'POST' }, answer);
  await expect(submitGatewayJob({ kind: 'Video', model: 'm', body: {} })).rejects.toThrow(message);
});

// Each row holds a name, the first answer, how many times the order may go out and the expected
// error. A 429 in any form and a 503 with a JSON error are the gateway's own refusals, so a second
// try follows and succeeds. After a page with 502 or 503, a reset or an unreadable success the
// order may have been taken: it goes out once and fails as OrderUnanswered.
test.each<[string, Parameters<typeof doubles.gateway.answer>[1], number, string | undefined]>([
  ['busy', { status: 429, json: {} }, 2, undefined],
  ['busy behind a page', { status: 429, body: '<html>' }, 2, undefined],
  ['closed for now', { status: 503, json: { error: { message: 'No channel' } } }, 2, undefined],
  ['cut off by a proxy that gave up', { status: 503, body: '<html>' }, 1, 'OrderUnanswered'],
  ['cut off on the way', { status: 502, body: '<html>' }, 1, 'OrderUnanswered'],
  ['silent', { reset: true }, 1, 'OrderUnanswered'],
  ['unreadable', { body: '<html>' }, 1, 'OrderUnanswered'],
])(
  'an order to a gateway that is %s goes out again only when it was not taken',
  async (name, answer, sent, error) => {
    // The prompt is the name of the row, so the count at the end covers only this row's orders.
    const order = { method: 'POST', body: { prompt: name } };
    doubles.gateway.answer(order, answer);
    const submitted = submitGatewayJob({ kind: 'Video', model: 'm', body: { prompt: name } });
    // Awaited before counting, so that a second try has already been made by then.
    if (error) await expect(submitted).rejects.toMatchObject({ name: error });
    else await submitted;
    expect(doubles.gateway.seen(order)).toHaveLength(sent);
  },
);

test('a link that is refused by now is a lost answer: the job has a fresh one', async () => {
  const url = doubles.files.put('/signed.mp4', clip);
  // The file exists, but its address answers 403, as a signed link does once it has expired.
  doubles.files.answer({ path: '/signed.mp4' }, { status: 403 });
  const file = join(doubles.home, 'signed.mp4');
  const failure = await downloadGatewayFile({ kind: 'Video', url, file, medium: 'video' }).catch(
    (error) => error,
  );
  expect(isLostAnswer(failure)).toBe(true);
});

test('the key opens files of the gateway and goes nowhere else', async () => {
  const { gateway, files } = doubles;
  const { externalTaskId: id } = await submitGatewayJob({ kind: 'Video', model: 'film-1', body: {} });
  const file = join(doubles.home, 'film.mp4');
  // All downloads here write to the same file, so reading it after a failure shows whether the
  // earlier film survived.
  const download = (url: string) => downloadGatewayFile({ kind: 'Video', url, file, medium: 'video' });

  await download(`${gateway.url}/v1/videos/${id}`);
  expect(await readFile(file)).toEqual(clip);
  // The address ends in .mp4 and answers with success, but the content is a web page. It is
  // refused, and the film already on disk is left untouched.
  await expect(download(files.put('/signin.mp4', '<html>Sign in</html>'))).rejects.toThrow('No film');
  expect(await readFile(file)).toEqual(clip);

  // The gateway under another name: refused without a key, then had at the address we know.
  files.answer({ path: `/v1/videos/${id}/content` }, { status: 401 });
  await download(`${files.url}/v1/videos/${id}/content`);
  expect(await readFile(file)).toEqual(clip);
  // Covers all the downloads above, including the one whose address had the gateway's path on
  // another host.
  expect(doubles.leaks()).toEqual([]);
  // This path is not one of the gateway's films, so the 404 is reported as it is.
  await expect(download(`${files.url}/gone.mp4`)).rejects.toThrow('Video download failed (HTTP 404)');
});

// The first three addresses must not be fetched for a public gateway, or are no address at all.
// The last one fails by its size.
test.each([
  ['a file of this machine', 'file:///etc/passwd'],
  ['a camera at home', 'http://192.168.1.9/snapshot.jpg'],
  ['no address at all', 'soon'],
  ['more than a disk holds', 'http://files.doubles.test/huge.mp4'],
])('a public gateway that names %s has lost its film', async (_, url) => {
  const gateway = { address: 'http://gateway.example' };
  // Only the header claims 5 GiB while the body is the short clip, so the refusal rests on the
  // announced length.
  const huge = { headers: { 'content-length': String(5 * 2 ** 30) }, body: clip };
  doubles.files.answer({ path: '/huge.mp4' }, huge);
  const file = join(doubles.home, 'lost.mp4');
  const download = downloadGatewayFile({ kind: 'Video', url, file, medium: 'video', gateway });
  // All rows end in the same error with status 410, the HTTP code for something gone for good.
  await expect(download).rejects.toMatchObject({ name: 'NotDownloaded', status: 410 });
});

// Here too the host is one of the local machine or network, but the path is that of a film on the
// gateway. The film is therefore fetched from the address under which the gateway is known.
test.each(['http://localhost:2', 'http://192.168.1.9:3000', 'http://nas:3000'])(
  'a gateway that was never told its name calls itself %s, and has the film at its own address',
  async (name) => {
    const { files } = doubles;
    const path = '/v1/videos/film/content';
    files.put(path, clip);
    // For the localhost name the gateway is known by the files double's own URL, for the other two
    // by a public host name.
    const gateway = { address: name.includes('localhost') ? files.url : 'http://files.doubles.test' };
    const file = join(doubles.home, 'named.mp4');
    // The address stays in the settings after the test, so a test that needs the doubles' own
    // gateway belongs above this one.
    await updateSettings((current) => ({
      ...current,
      newApi: { ...current.newApi, baseUrl: gateway.address },
    }));
    await downloadGatewayFile({ kind: 'Video', url: name + path, file, medium: 'video', gateway });
    expect(await readFile(file)).toEqual(clip);
  },
);
