import { expect, test } from 'vitest';
import { startGateway } from '../testing/studio';
import { type ModelPart, streamModelStep } from './client';

const gateway = startGateway();

async function step(model: string, { url = `${gateway.url}/v1`, patienceMs = 0 } = {}): Promise<ModelPart[]> {
  const parts: ModelPart[] = [];
  const request = {
    endpoint: { id: model, url, apiKey: gateway.key },
    messages: [{ role: 'user' as const, content: 'Go' }],
    signal: AbortSignal.timeout(30_000),
    patienceMs,
  };
  for await (const part of streamModelStep(request)) parts.push(part);
  return parts;
}

const text = (parts: ModelPart[]) => parts.map((part) => (part.type === 'text' ? part.text : '')).join('');
const events = (...deltas: object[]) => ({
  headers: { 'content-type': 'text/event-stream' },
  body: [
    ': keep-alive',
    ...deltas.map((delta) => `data: ${JSON.stringify({ choices: [{ delta }] })}`),
    'data: {"choices":[{"delta":{},"finish_reason":"stop"}]}',
    'data: [DONE]',
    '',
  ].join('\r\n\r\n'),
});

test('an answer arrives whole however its bytes are cut', async () => {
  gateway.chat.reply({ model: 'cut' }, { text: '你好，世界 🌍', stream: { bytes: 5 } });
  expect(text(await step('cut'))).toBe('你好，世界 🌍');
});

const call = (index: number | undefined, id: string | undefined, name: string | undefined, args: string) => ({
  tool_calls: [{ index, id, function: { name, arguments: args } }],
});

test.each([
  [
    'pieces',
    [call(0, 'a', 'one', ''), call(0, undefined, undefined, '{"x"'), call(0, undefined, undefined, ':1}')],
    ['one {"x":1}'],
  ],
  ['one id and index for all', [call(0, 'a', 'one', '{}'), call(0, 'a', 'two', '{}')], ['one {}', 'two {}']],
  [
    'no ids or indexes',
    [call(undefined, undefined, 'one', '{}'), call(undefined, undefined, 'two', '{"y":2}')],
    ['one {}', 'two {"y":2}'],
  ],
  ['ids only', [call(0, 'a', 'one', ''), call(0, 'b', 'two', '{}')], ['one ', 'two {}']],
  ['the name in every piece', [call(0, 'a', 'one', '{"x"'), call(0, 'a', 'one', ':1}')], ['one {"x":1}']],
  [
    'mixed pieces',
    [
      call(0, 'a', 'one', '{"x"'),
      call(1, 'b', 'two', '{"y"'),
      call(0, undefined, undefined, ':1}'),
      call(1, undefined, undefined, ':2}'),
    ],
    ['one {"x":1}', 'two {"y":2}'],
  ],
])('calls are told apart that come with %s', async (_, deltas, expected) => {
  gateway.answer({ body: { model: 'calls' } }, events({ reasoning_content: 'Hm.' }, ...deltas));
  const [reasoning, ...parts] = await step('calls');
  expect(reasoning).toEqual({ type: 'reasoning', text: 'Hm.' });
  expect(parts.flatMap((part) => (part.type === 'call' ? `${part.name} ${part.args}` : []))).toEqual(
    expected,
  );
});

test('passing faults are sat out, but never after the first output', async () => {
  const busy = { status: 429, headers: { 'retry-after': '0' }, json: { error: { message: 'rate limit' } } };
  const thinking = 'data: {"choices":[{"delta":{"reasoning_content":"Hm."}}]}\n\n';
  gateway.answer({ body: { model: 'busy' } }, { ...events(), body: thinking }, busy, {
    ...busy,
    status: 503,
  });
  const parts = await step('busy', { patienceMs: 60_000 });
  expect(parts.map(({ type }) => type)).toEqual([
    'reasoning',
    'wait',
    'wait',
    'wait',
    'back',
    'text',
    'finish',
  ]);
  expect(parts[2]).toMatchObject({ message: 'Model gateway answered HTTP 429: rate limit', pauseMs: 0 });
  expect(text(parts)).toBe('好的。');
  gateway.answer({ body: { model: 'busy' } }, { ...busy, times: 2 });
  await expect(step('busy', { patienceMs: 800 })).rejects.toThrow('HTTP 429: rate limit');
  expect(gateway.seen({ body: { model: 'busy' } })).toHaveLength(6);

  gateway.chat.reply({ model: 'torn' }, { text: 'A long answer', stream: { letters: 2, breakAfter: 3 } });
  await expect(step('torn')).rejects.toThrow(/^Network error/);
  expect(gateway.seen({ body: { model: 'torn' } })).toHaveLength(1);
});

test.each([
  [
    'a refusal',
    { status: 401, json: { error: { message: 'Bad key sk-double-gateway-local-0001' } } },
    /^Model gateway answered HTTP 401: Bad key \*\*\*$/,
  ],
  ['a page', { status: 404, body: '<html>nginx</html>' }, /HTTP 404: Not Found$/],
  [
    'an error in the stream',
    { ...events(), body: 'data: {"error":{"message":"context too long"}}\n\n' },
    /context too long/,
  ],
  ['a refusal under status 200', { json: { code: 401, msg: '余额不足' } }, /\(401\): 余额不足$/],
  ['an answer without any choice', { json: {} }, /no chat completion \(application\/json/],
  [
    'a sign-in page',
    { headers: { 'content-type': 'text/html' }, body: '<html>' },
    /no chat completion \(text\/html/,
  ],
])('%s is told in plain words', async (_, answer, message) => {
  gateway.answer({ body: { model: 'wrong' } }, answer);
  await expect(step('wrong', { patienceMs: 60_000 })).rejects.toThrow(message);
});

test('an unreachable gateway is named by its cause, and one that cannot exist is asked once', async () => {
  // A port that only the system may give away, and nobody has.
  await expect(step('gone', { url: 'http://127.0.0.1:2' })).rejects.toThrow('ECONNREFUSED');
  await expect(step('gone', { url: 'no address', patienceMs: 60_000 })).rejects.toThrow('Network error');
});
