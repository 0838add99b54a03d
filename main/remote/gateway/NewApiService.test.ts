/*
 * Drives the gateway client against local doubles that are started once and shared by all the
 * tests here, so requests really leave the client and arrive somewhere. A test typically tells the
 * double how to answer, calls the service, then compares both the outcome and what the double
 * received. The service gets a pause that only records, so the retry schedule can be read as a
 * list of numbers without waiting for it. What one test leaves with the double stays there for the
 * next, which is why requests are matched by body, model or path.
 */
import { mkdtempSync, readdirSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { type Answer, clip, type Doubles, gate, picture, startDoubles, tone } from '../../../tests/doubles';
import { NewApiService } from '..';

let doubles: Doubles;
/**
 * Milliseconds the service under test asked to wait, in order. The array is replaced before each
 * test, so an exact list can be expected.
 */
let pauses: number[];
let service: NewApiService;

beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'info').mockReturnValue();
});
beforeEach(() => {
  pauses = [];
  // Resolves at once after noting the wait, so four tries with seven seconds of pauses between
  // them take hardly any time.
  const pause = async (ms: number) => void pauses.push(ms);
  // As a user may paste it.
  service = new NewApiService(`${doubles.gateway.url}/v1/audio/speech/`, ` ${doubles.gateway.key} `, {
    pause,
  });
});
// An expectation that fails here fails the test that has just run, so each test is also checked
// for leaks without saying so.
afterEach(() => {
  expect(doubles.leaks()).toEqual([]);
});
afterAll(() => doubles.stop());

const chatPath = '/v1/chat/completions';
/**
 * Turns to another model name where the double's reply is bound to that name.
 */
const chat = (model = 'chat-1') => service.completeChat('Be brief', 'Hello', model);
/**
 * One server-sent event without the blank line that must follow it. Callers add the separator
 * themselves, which lets one test use \n\n and another \r\n\r\n.
 */
const event = (content: string) => `data: ${JSON.stringify({ choices: [{ delta: { content } }] })}`;

describe('failures', () => {
  // The message holds a text shaped like a key, to show that errors carry it only shortened, as
  // sk-a...5678.
  const busy = { status: 429, json: { error: { message: 'slow down, sk-abcdefgh12345678' } } };
  // Each row gives the faults, the pauses expected and the final answer or error message. Status
  // 429 allows three retries with pauses from 1000 doubling to 4000: after three faults the fourth
  // try gets the usual reply, after four the call fails. Status 503 and a lost connection allow
  // two retries, from 500. A 404 is not tried again, and its message therefore names no count.
  test.each<[string, Answer[], number[], string]>([
    ['busy three times, then fine', [{ ...busy, times: 3 }], [1000, 2000, 4000], '好的。'],
    [
      'busy for good',
      [{ ...busy, times: 4 }],
      [1000, 2000, 4000],
      'Chat completion request failed after 3 retries: Chat completion API call failed (HTTP 429): slow down, sk-a...5678',
    ],
    [
      'out of order',
      [{ status: 503, body: '<h1>down</h1>', times: 3 }],
      [500, 1000],
      'Chat completion request failed after 2 retries: Chat completion API call failed (HTTP 503)',
    ],
    [
      'refused',
      [{ status: 404, json: { message: 'no such model' } }],
      [],
      'Chat completion request failed: Chat completion API call failed (HTTP 404): no such model',
    ],
    ['no answer twice, then fine', [{ reset: true, times: 2 }], [500, 1000], '好的。'],
  ])('%s', async (_, faults, expectedPauses, outcome) => {
    for (const fault of faults) doubles.gateway.fail({ path: chatPath }, fault);
    // An error is folded into its message, so rows that succeed and rows that fail share one
    // comparison.
    expect(await chat().catch((error) => error.message)).toBe(outcome);
    expect(pauses).toEqual(expectedPauses);
  });

  test('an abort ends the request at once', async () => {
    const caller = new AbortController();
    doubles.gateway.fail({ path: chatPath, body: 'abort me' }, { hang: true });
    const call = service.completeChat('', 'abort me', 'chat-1', caller.signal);
    // Aborting before the request has arrived would only test a call that was never under way.
    await doubles.gateway.waitFor({ body: 'abort me' });
    caller.abort();
    await expect(call).rejects.toMatchObject({ name: 'AbortError' });
    // An abort must not count as a lost connection, which would be tried again after a pause.
    expect(pauses).toEqual([]);
  });
});

test.each([
  ['max_tokens', 'CutAnswer'],
  ['content_filter', 'FilteredAnswer'],
  ['insufficient_system_resource', 'BrokenAnswer'],
])('a text that ends by %s is no whole one, streamed or not', async (finishReason, name) => {
  // Two replies, one for the plain call and one for the streamed call below.
  doubles.gateway.chat.reply({ model: 'half' }, { text: 'Half a prompt', finishReason, times: 2 });
  await expect(chat('half')).rejects.toMatchObject({ name });
  // The mere presence of a listener, even one that does nothing, switches the call to streaming.
  const streamed = service.completeChat('Be brief', 'Hello', 'half', undefined, () => {});
  await expect(streamed).rejects.toMatchObject({ name });
});

test('what a model thinks aloud before its answer is no part of it', async () => {
  doubles.gateway.chat.reply({ model: 'thinker' }, { text: '<think>A cat?</think>\n\nA cat.', times: 2 });
  expect(await chat('thinker')).toBe('A cat.');
  const pieces: string[] = [];
  await service.completeChat('', 'Hello', 'thinker', undefined, (piece) => void pieces.push(piece));
  // The pieces are joined and compared too: cleaning only the final text would still show the
  // thoughts to a listener.
  expect(pieces.join('')).toBe('A cat.');
});

test('a fourth request waits for the headers of one of the first three, not for its body', async () => {
  const headers = gate();
  const json = { choices: [{ message: { content: 'ok' } }] };
  // All three answers hang on the same gate, so none of their headers come before it opens.
  doubles.gateway.answer({ body: 'held' }, { delay: headers.opened, json, times: 3 });
  const calls = ['held', 'held', 'held', 'fourth'].map((text) => service.completeChat('', text, 'm'));
  // Only when all three have arrived are the places surely taken; checking for the fourth sooner
  // would prove nothing.
  await doubles.gateway.waitFor({ body: 'held' }, 3);
  // Another client does not wait, and gives the fourth the time to arrive.
  await new NewApiService(doubles.gateway.url, doubles.gateway.key).listModels();
  expect(doubles.gateway.seen({ body: 'fourth' })).toEqual([]);
  const caller = new AbortController();
  // The fifth call stands in line behind the fourth. Its abort must end it there, and the check
  // after the gate opens shows that it was not sent later either.
  const fifth = service.completeChat('', 'fifth', 'm', caller.signal);
  caller.abort();
  await expect(fifth).rejects.toMatchObject({ name: 'AbortError' });
  headers.open();
  await Promise.all(calls);
  expect(doubles.gateway.seen({ body: 'fifth' })).toEqual([]);

  const rest = gate();
  // Sends headers and a first piece, then keeps the body open until the gate opens.
  async function* untilEnded() {
    yield `${event('a')}\n\n`;
    await rest.opened;
    yield `${event('b')}\n\ndata: [DONE]\n\n`;
  }
  // Each call needs a generator of its own, because a generator can be read only once.
  const streams = [1, 2, 3].map(() => {
    doubles.gateway.answer({ body: 'slow' }, { body: untilEnded() });
    return service.completeChat('', 'slow', 'm', undefined, () => undefined);
  });
  // Finishes while three bodies are still open. If a body kept its place, this line would wait for
  // a gate that opens only after it.
  expect(await chat()).toBe('好的。');
  rest.open();
  expect(await Promise.all(streams)).toEqual(['ab', 'ab', 'ab']);
});

test('a streamed answer arrives whole however it is cut, or not at all', async () => {
  // These characters take three or four bytes in UTF-8, so a cut by bytes can fall inside one.
  const text = '你好，世界 🌍 and more';
  doubles.gateway.chat.reply({}, { text, stream: { letters: 3, bytes: 7 } });
  const pieces: string[] = [];
  const answer = await service.completeChat('', 'Hi', 'm', undefined, (piece) => pieces.push(piece));
  expect([answer, pieces.join('')]).toEqual([text, text]);

  // The separator stands only between events, so the last one ends without a blank line and must
  // be read all the same.
  const ask = (...events: string[]) => {
    const headers = { 'content-type': 'text/event-stream' };
    doubles.gateway.answer({ path: chatPath }, { headers, body: events.join('\r\n\r\n') });
    return service.completeChat('', 'Hi', 'm', undefined, () => undefined);
  };
  const end = 'data:[DONE]';
  // A comment line is skipped, and the space after "data:" is optional.
  expect(await ask(event('a'), ': noise', event('b').replace('data: ', 'data:'), end)).toBe('ab');
  const before = doubles.gateway.seen({ path: chatPath }).length;
  // Without the closing event the text so far is not passed off as an answer.
  await expect(ask(event('Half a'))).rejects.toThrow('ended early');
  await expect(ask(event('Half a'), 'data: {"error":{"message":"Out of credit"}}', end)).rejects.toThrow(
    'Out of credit',
  );
  // Two failed calls made exactly two requests: once an answer has begun, nothing is tried again.
  expect(doubles.gateway.seen({ path: chatPath })).toHaveLength(before + 2);
});

test.each(['bytes', 'data', 'audio', 'url'] as const)('speech that comes as %s is saved', async (form) => {
  doubles.gateway.speech = form;
  const { audioPath, duration } = await service.tts('你好', 'Cherry', 'tts-1', join(doubles.home, 'audio'));
  expect(await readFile(audioPath)).toEqual(tone(1));
  expect(duration).toBe(1);
});

// Null is valid JSON too, and must give the same message rather than an error from reading a
// property of it.
test.each([{ ok: true }, null])('speech answered as %j is a failure', async (json) => {
  doubles.gateway.answer({ path: '/v1/audio/speech' }, { json });
  await expect(service.tts('你好', 'Cherry', 'tts-1', doubles.home)).rejects.toThrow(
    'unexpected JSON payload',
  );
});

test('a film is transcribed from its sound, and the converted file is gone', async () => {
  const film = join(doubles.home, 'clip.mp4');
  await writeFile(film, clip);
  const scratch = mkdtempSync(join(doubles.home, 'scratch-'));
  // Temporary files now go to an empty folder of their own, so anything left behind shows up in
  // the listing at the end.
  vi.stubEnv('TMPDIR', scratch);
  const { words } = await service.asr(film, 'asr-1', ' zh ');
  expect(words[0]).toEqual({ word: '你好', start: 0, end: 0.5 });

  const { form } = await doubles.gateway.waitFor({ path: '/v1/audio/transcriptions' });
  // Takes the file off the end of the form, so that the remaining fields can be compared exactly.
  const [sound] = form!.splice(-1);
  expect(form).toEqual([
    ['model', 'asr-1'],
    ['response_format', 'verbose_json'],
    ['timestamp_granularities[]', 'word'],
    ['language', 'zh'],
  ]);
  const { bytes } = sound![1] as { bytes: Buffer };
  // Reads the WAV header: the format name at byte 8, the channel count at 22 and the sample rate
  // at 24.
  expect([bytes.toString('latin1', 8, 12), bytes.readUInt16LE(22), bytes.readUInt32LE(24)]).toEqual([
    'WAVE',
    1,
    16_000,
  ]);
  expect(readdirSync(scratch)).toEqual([]);
  vi.unstubAllEnvs();
});

test('pictures arrive as data or from an address, which gets no key', async () => {
  const targetDir = join(doubles.home, 'images');
  const order = ['red', '32x16', 'image-1'] as const;
  const expected = await picture('32x16', 'red');
  for (const form of ['b64_json', 'url'] as const) {
    doubles.gateway.pictures = form;
    const { imagePath } = await service.t2i(...order, undefined, targetDir);
    expect(await readFile(imagePath)).toEqual(expected);
  }
  // Two pictures without a given name must not overwrite each other, and no half-named download
  // may remain.
  expect(readdirSync(targetDir)).toHaveLength(2);

  const reference = `data:image/jpeg;base64,${expected.toString('base64')}`;
  // The empty reference is dropped before numbering, so the real one is number 0. Its type comes
  // from the data URL.
  const redrawn = await service.t2iWithReference(...order, ['', reference], 'high', targetDir, 'cat.png');
  expect(redrawn.imagePath).toBe(join(targetDir, 'cat.png'));
  const { form } = await doubles.gateway.waitFor({ path: '/v1/images/edits' });
  expect(form!.slice(0, 5).map(([name]) => name)).toEqual(['model', 'prompt', 'size', 'n', 'quality']);
  expect(form![5]).toEqual([
    'image[]',
    expect.objectContaining({ name: 'reference-0.png', type: 'image/jpeg' }),
  ]);
});

test('a picture is described, also when the answer is fenced', async () => {
  const url = 'data:image/png;base64,AAAA';
  // The first reply serves the first call, the second, which lacks a prompt, the next one.
  doubles.gateway.chat.reply(
    {},
    { text: '```json\n{"analysis":" a ","prompt":"p"}\n```' },
    { json: { analysis: 'a' } },
  );
  expect(await service.vision(url, 'v')).toEqual({ analysis: 'a', prompt: 'p' });
  await expect(service.vision(url, 'v')).rejects.toThrow('missing required fields (analysis/prompt)');

  const message = 'unknown variant `image_url`, expected `text`';
  // The refusal is known by its message, so even a status 500 ends the call without a pause.
  doubles.gateway.fail({ path: chatPath }, { status: 500, json: { error: { message } } });
  await expect(service.vision(url, 'v')).rejects.toThrow('Model "v" does not support image input');
  expect(pauses).toEqual([]);
});

test('usage sums up the days, and does without a source that fails', async () => {
  // Only the date is faked; the timers that network calls may need keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-03-02T01:00:00Z') });
  const at = (time: string) => Date.parse(time) / 1000;
  doubles.gateway.usage.daily = [
    { created_at: at('2026-03-02T00:30:00Z'), quota: 30, count: 1, model_name: 'a' },
    { created_at: at('2026-03-01T23:30:00Z'), quota: 60, count: 2, model_name: '' },
    { created_at: at('2026-03-01T02:00:00Z'), quota: 10, count: 1, model_name: 'a' },
  ];
  // The rows add up to 100: 30 for today, 60 + 10 = 70 for the day before. Model "a" has 30 + 10 =
  // 40, and the row without a name counts as Unknown.
  expect(await service.getUsage()).toMatchObject({
    quota: { total: 1000, used: 100, remaining: 900 },
    todayTokens: 30,
    yesterdayTokens: 70,
    yesterdayRequests: 3,
    dailyTrend: [{ date: '2026-03-01' }, { date: '2026-03-02', tokens: 30, requests: 1 }],
    byModel: [
      { model: 'Unknown', tokens: 60, percentage: 60 },
      { model: 'a', tokens: 40, percentage: 40 },
    ],
  });

  // With the daily rows refused, the models come from the token's own figures, and a total written
  // as text is still read as a number.
  doubles.gateway.fail({ path: '/api/data/self' }, { status: 400, body: 'off' });
  const token = { unlimited_quota: true, total_granted: '5', model_limits: { b: 2 } };
  doubles.gateway.answer({ path: '/api/usage/token/' }, { json: token });
  expect(await service.getUsage()).toMatchObject({
    quota: { total: 5, remaining: 0 },
    unlimitedQuota: true,
    dataExportEnabled: false,
    byModel: [{ model: 'b', tokens: 2, percentage: 100 }],
  });
  vi.useRealTimers();
});

test('a key is tested by one try', async () => {
  expect(await service.validateKey()).toBe(true);
  expect(await new NewApiService(doubles.gateway.url, 'wrong').validateKey()).toBe(false);
  // A blank key is reported as missing, not as refused.
  await expect(new NewApiService(doubles.gateway.url, ' ').validateKey()).rejects.toThrow('not configured');
  expect(() => new NewApiService(' ', 'key')).toThrow('New API base URL is required');
});
