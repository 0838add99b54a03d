import { expect, test } from 'vitest';
import { startGateway } from '../testing/studio';
import { type ModelPart, streamModelStep } from './client';

const gateway = startGateway();

async function step(model: string, url = `${gateway.url}/v1`): Promise<ModelPart[]> {
  const parts: ModelPart[] = [];
  const request = {
    endpoint: { id: model, url, apiKey: gateway.key },
    messages: [{ role: 'user' as const, content: 'Go' }],
    signal: AbortSignal.timeout(10_000),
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

test('passing faults are tried again, but never after the first output', async () => {
  const busy = { status: 429, headers: { 'retry-after': '0' }, json: { error: { message: 'rate limit' } } };
  gateway.answer({ body: { model: 'busy' } }, busy, { ...busy, status: 503 });
  expect(text(await step('busy'))).toBe('好的。');
  gateway.answer({ body: { model: 'busy' } }, { ...busy, times: 3 });
  await expect(step('busy')).rejects.toThrow('HTTP 429: rate limit');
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
  ['an answer without any choice', { json: {}, times: 3 }, /ended early/],
])('%s is told in plain words', async (_, answer, message) => {
  gateway.answer({ body: { model: 'wrong' } }, answer);
  await expect(step('wrong')).rejects.toThrow(message);
});

test('an unreachable gateway is named by its cause', async () => {
  // A port that only the system may give away, and nobody has.
  await expect(step('gone', 'http://127.0.0.1:2')).rejects.toThrow('ECONNREFUSED');
});
