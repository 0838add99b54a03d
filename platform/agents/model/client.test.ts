/*
 * Runs streamModelStep against local gateways that give prepared answers, and checks the parts it
 * yields, the errors it throws and the requests it sends. A test first registers answers, bound to
 * a model name in nearly every case, then reads the step to its end. Answers for the same model
 * are used up in turn, after which the gateway gives its ordinary one, so a success after a fault
 * shows that the step asked again. The helpers condense parts into short strings such as "0.5 back
 * text finish", in which a number is a pause in seconds.
 */
import { expect, test, vi } from 'vitest';
import type { Answer } from '../../../tests/doubles/kit';
import { startGateway } from '../testing/studio';
import { type ModelPart, streamModelStep } from './client';

/**
 * Both servers serve the whole file, so their answers and recorded requests outlive a test. A
 * model name of its own keeps a test from taking the answers of another.
 */
const gateway = startGateway();
const former = startGateway();

/** No time passes while the step waits: the clock is put forward instead. */
async function step(
  model: string,
  { url = `${gateway.url}/v1`, patienceMs = 0, apiKey = gateway.key } = {},
  parts: ModelPart[] = [],
): Promise<ModelPart[]> {
  // Set by the latest wait part and read by the clock's pause, so the step has to yield that part
  // before it pauses. Only performance is faked: the abort timeout still runs on real time.
  let pauseMs = 0;
  // What renewing a key gives: the address along with the key, so a step that began at another url
  // can end up here.
  const present = { url: `${gateway.url}/v1`, apiKey: gateway.key };
  vi.useFakeTimers({ toFake: ['performance'] });
  const request = {
    endpoint: { id: model, url, apiKey, renewKey: async () => present },
    messages: [{ role: 'user' as const, content: 'Go' }],
    signal: AbortSignal.timeout(30_000),
    patienceMs,
    clock: { touch() {}, pause: async () => void vi.advanceTimersByTime(pauseMs) },
  };
  try {
    for await (const part of streamModelStep(request)) {
      if (part.type === 'wait') ({ pauseMs } = part);
      // Goes into the caller's array, so that the parts before a failure can still be read when
      // the step throws.
      parts.push(part);
    }
  } finally {
    // Also after a rejection, or the next test would start with a clock that stands still.
    vi.useRealTimers();
  }
  return parts;
}

const text = (parts: ModelPart[]) => parts.map((part) => (part.type === 'text' ? part.text : '')).join('');
/**
 * A stream as a well-behaved gateway sends it: a comment line first, a plain stop and [DONE] at
 * the end. The empty last item gives the final record its closing blank line.
 */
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
  // In UTF-8 each of these Chinese characters takes three bytes and the globe four, so pieces of
  // five bytes also end within characters. Decoding each piece by itself would spoil them.
  gateway.chat.reply({ model: 'cut' }, { text: '你好，世界 🌍', stream: { bytes: 5 } });
  expect(text(await step('cut'))).toBe('你好，世界 🌍');
});

/**
 * JSON.stringify leaves out undefined members, so an undefined index, id or name is really absent
 * from the fragment.
 */
const call = (index: number | undefined, id: string | undefined, name: string | undefined, args: string) => ({
  tool_calls: [{ index, id, function: { name, arguments: args } }],
});

// By the rules of ToolCallAssembler, a second name with "{}" begins a new call even under the same
// id, because the first call's "{}" is already whole JSON. Without id or index, "three" after
// "two" does so because "two" has no arguments yet and the names differ. A call whose arguments
// are no JSON, such as the empty ones of "two", keeps back those after it until the step finishes.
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
  [
    'the names in pieces of their own',
    [
      call(undefined, undefined, 'one', ''),
      call(undefined, undefined, undefined, '{}'),
      call(undefined, undefined, 'two', ''),
      call(undefined, undefined, 'three', ''),
      call(undefined, undefined, undefined, '{"y":2}'),
    ],
    ['one {}', 'two ', 'three {"y":2}'],
  ],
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
  expect(reasoning).toEqual({ type: 'reasoning', text: 'Hm.', field: 'reasoning_content' });
  // Arguments are compared as text, so a call without any shows as "two " with its space.
  expect(parts.flatMap((part) => (part.type === 'call' ? `${part.name} ${part.args}` : []))).toEqual(
    expected,
  );
});

/**
 * The finish reason stands beside the delta, so one record can bring the last text and the end
 * together.
 */
const piece = (delta: object, finish_reason: string | null = null) =>
  `data: ${JSON.stringify({ choices: [{ delta, finish_reason }] })}\n\n`;
/**
 * Adds no end of its own, unlike events: a case that should end properly has to bring a finish
 * reason or [DONE].
 */
const stream = (...pieces: string[]) => ({
  headers: { 'content-type': 'text/event-stream' },
  body: pieces.join(''),
});
const whole = { choices: [{ message: { role: 'assistant', content: 'Tea.' }, finish_reason: 'stop' }] };

// Each row gives the answer, the parts told in order, and the end. In "thoughts that only end",
// "Is 1 < 2? Yes.</thi" has gone out as text before "nk>" completes the mark. So the text is taken
// back, told again as reasoning without the mark, and "Tea." follows with its line breaks trimmed.
test.each<[string, Answer, string, string]>([
  ...['stop', 'tool_calls', 'function_call', 'end_turn', 'STOP'].map(
    (word): [string, Answer, string, string] => [
      word,
      stream(piece({ content: 'Tea.' }), piece({}, word)),
      'text Tea.',
      'whole',
    ],
  ),
  ...['length', 'max_tokens', 'MAX_TOKENS'].map((word): [string, Answer, string, string] => [
    word,
    stream(piece({ content: 'Te' }, word)),
    'text Te',
    'cut',
  ]),
  ...['content_filter', 'sensitive', 'SAFETY', 'refusal'].map((word): [string, Answer, string, string] => [
    word,
    stream(piece({ content: 'Te' }, word)),
    'text Te',
    'filtered',
  ]),
  [
    'a refusal beside a plain end',
    stream(piece({ refusal: 'No.' }), piece({}, 'stop')),
    'text No.',
    'filtered',
  ],
  [
    'an empty word in every piece',
    stream(piece({ content: 'Tea' }, ''), piece({ content: '.' }, ''), 'data: [DONE]\n\n'),
    'text Tea.',
    'whole',
  ],
  ['a record under the name of a stream', stream(JSON.stringify(whole, null, 2)), 'text Tea.', 'whole'],
  [
    'thoughts in the answer itself',
    stream(
      ...['<th', 'ink>\nIs 1 <', ' 2? Yes.</thi', 'nk>\n\n', 'T', 'ea <think>.'].map((content) =>
        piece({ content }),
      ),
      piece({}, 'stop'),
    ),
    'reasoning \nIs 1 < 2? Yes. text Tea <think>.',
    'whole',
  ],
  [
    'thoughts that only end',
    stream(
      ...['Is 1 < 2? Ye', 's.</thi', 'nk>\n', '\nTea.'].map((content) => piece({ content })),
      piece({}, 'stop'),
    ),
    'text Is 1 < 2? Yes.</thi text-taken-back reasoning Is 1 < 2? Yes. text Tea.',
    'whole',
  ],
  [
    'an answer about such marks',
    stream(piece({ content: 'Between <think> and </think>.' }, 'stop')),
    'text Between <think> and </think>.',
    'whole',
  ],
])('the end of an answer is known: %s', async (_, answer, expected, end) => {
  gateway.answer({ body: { model: 'ends' } }, answer);
  const parts = await step('ends');
  const told: string[] = [];
  let last = '';
  for (const part of parts) {
    if (part.type === 'finish') continue;
    const text = 'text' in part ? part.text : '';
    // Neighbouring parts of one type run together under a single name: "Tea" and "." become "text
    // Tea.". How finely the step cuts its output therefore does not matter, only where the type
    // changes.
    told.push(part.type === last ? text : `${last && ' '}${part.type}${text && ` ${text}`}`);
    last = part.type;
  }
  expect(told.join('')).toBe(expected);
  expect(parts.at(-1)).toEqual({ type: 'finish', end });
});

test('half an answer is no whole one, whatever its pieces say of their end', async () => {
  // The empty finish reason says nothing, and no [DONE] follows. The same empty word passes in the
  // table above because [DONE] comes after it.
  gateway.answer({ body: { model: 'half' } }, stream(piece({ content: 'Half an' }, '')));
  await expect(step('half')).rejects.toThrow('ended early');
});

const PATIENCE = { patienceMs: 300_000 };
const outline = (parts: ModelPart[]) =>
  parts.map((part) => (part.type === 'wait' ? part.pauseMs / 1000 : part.type)).join(' ');
const said = (error: object) => ({ json: { error } });
/**
 * The stream stops after the given records, without finish reason or [DONE], which is itself the
 * fault in several cases.
 */
const streamed = (...data: string[]) => ({
  headers: { 'content-type': 'text/event-stream' },
  body: data.map((one) => `data: ${one}\n\n`).join(''),
});
const delta = (delta: object) => JSON.stringify({ choices: [{ delta }] });
const thought = delta({ reasoning_content: 'Hm.' });
/**
 * Its arguments stop at an open brace, so the call can't be complete when the stream ends.
 */
const begunCall = delta(call(0, 'a', 'one', '{"x":'));

// Faults that may pass, whether told by status, by words under a good status, or by a stream that
// stops too soon. Reasoning and an unfinished call don't count as output here, so the step may
// still ask again after them.
test.each<[string, Answer]>([
  ['a status that passes', { status: 529, json: {} }],
  ['a line that is cut before the answer', { reset: true }],
  ['an answer that is cut in the middle of a record', { ...streamed(thought), cutAfter: 30 }],
  [
    'an answer that ends in the middle of a record',
    { ...streamed(thought), body: `data: ${thought.slice(0, 30)}` },
  ],
  ['an end after mere reasoning', streamed(thought)],
  ['an end within a call', streamed(thought, begunCall)],
  ['an empty stream', streamed()],
  ['an empty answer', { body: '' }],
  ['an end before the beginning', streamed('[DONE]')],
  ['a model that breaks off', streamed('{"choices":[{"delta":{},"finish_reason":"error"}]}')],
  ['words for a passing fault', said({ type: 'overloaded_error', message: 'Overloaded' })],
  ['the code of one', said({ code: 'rate_limit_exceeded', message: 'Slow down' })],
  ['one in the stream', streamed(thought, '{"error":{"type":"server_error","message":"Sorry"}}')],
  ['one in plain text', streamed('upstream error: do request failed')],
  ['one that speaks of payment', said({ message: 'Limit: 3 per minute. Add a payment method to get more.' })],
  ['one in Chinese', { json: { code: 1305, msg: '当前访问量过大，请稍后再试' } }],
])('%s is sat out', async (_, answer) => {
  gateway.answer({ body: { model: 'passing' } }, answer);
  // One pause of half a second, then the ordinary answer. Reasoning may come first, since some
  // cases send a thought before their fault and it has already been yielded.
  expect(outline(await step('passing', PATIENCE))).toMatch(/^(reasoning )?0.5 back text finish$/);
});

// What the error says outweighs its status: 500, 503 and 429 would otherwise be waited out. The
// wish for 301 seconds is one more than the 300 of PATIENCE.
test.each<[string, Answer]>([
  ['a wrong key', { status: 500, ...said({ message: 'Incorrect API key provided' }) }],
  ['an unknown model', { status: 503, ...said({ code: 'model_not_found', message: 'No channel' }) }],
  ['used up quota', { status: 429, ...said({ type: 'insufficient_quota', message: 'Too many requests' }) }],
  ['an empty account', { json: { code: 1113, msg: '您的账户已欠费，请充值后重试' } }],
  ['refused content', streamed('{"error":{"code":"content_policy_violation","message":"Try again"}}')],
  ['a wish beyond all patience', { status: 429, headers: { 'retry-after': '301' }, json: {} }],
  ['anything else', said({ message: 'context too long' })],
])('%s ends the step at once', async (_, answer) => {
  gateway.answer({ body: { model: 'lasting' } }, answer);
  // The bad answer is given once, so a second request would get the ordinary one and the step
  // would succeed. The rejection thus also shows that nothing was asked again.
  await expect(step('lasting', PATIENCE)).rejects.toThrow('Model gateway');
});

test('a model that nobody serves is waited for, and then told as a refusal', async () => {
  const error = { message: 'No available channel for model x under group default' };
  // No code model_not_found here, only words, which is why this is waited for while "an unknown
  // model" above ends at once. The 99 answers outlast the patience.
  gateway.answer({ body: { model: 'unserved' } }, { status: 503, json: { error }, times: 99 });
  await expect(step('unserved', PATIENCE)).rejects.toThrow(/HTTP 503, a refusal: No available channel/);
  expect(gateway.seen({ body: { model: 'unserved' } }).length).toBeGreaterThan(9);
});

test('a stream that ends with the whole answer once more says nothing twice', async () => {
  const read = call(0, 'a', 'read', '{}');
  const end = (message: object) =>
    `data: ${JSON.stringify({ choices: [{ message, finish_reason: 'stop' }] })}\n\ndata: [DONE]\n\n`;
  // Holds text, reasoning and call together, so each run below can leave out some of them from its
  // pieces and see whether they are still told once.
  const whole = { content: '好的。', reasoning_content: 'Hm', ...read };
  const repeated = async (...deltas: object[]) => {
    const pieces = deltas.map((delta) => `data: ${JSON.stringify({ choices: [{ delta }] })}\n\n`);
    const headers = { 'content-type': 'text/event-stream' };
    gateway.answer({ body: { model: 'repeating' } }, { headers, body: pieces.join('') + end(whole) });
    const parts = await step('repeating');
    return [text(parts), parts.filter(({ type }) => type === 'call').length];
  };
  expect(await repeated({ reasoning: 'Hm' }, { content: '好' }, { content: '的。' }, read)).toEqual([
    '好的。',
    1,
  ]);
  // What no piece has brought is new.
  expect(await repeated({ content: '好的。' })).toEqual(['好的。', 1]);
  expect(await repeated(read)).toEqual(['好的。', 1]);

  // Others send nothing but such records, each with a piece.
  const pieces = ['好', '的。'].map(
    (content) => `data: ${JSON.stringify({ choices: [{ message: { content } }] })}\n\n`,
  );
  const headers = { 'content-type': 'text/event-stream' };
  // These messages bring one part each and no delta. The second has to be added to the first, not
  // taken for a repetition of it.
  gateway.answer({ body: { model: 'repeating' } }, { headers, body: pieces.join('') });
  expect(text(await step('repeating'))).toBe('好的。');
});

test('a key that was replaced elsewhere is renewed once, and goes to its own address', async () => {
  gateway.chat.reply({ model: 'renewed' }, { text: 'Yes' });
  // Only gateway has an answer "Yes" for this model, while the step begins at former. Getting it
  // shows that the renewed address was used with the renewed key.
  expect(text(await step('renewed', { apiKey: 'sk-replaced', url: `${former.url}/v1` }))).toBe('Yes');
  gateway.answer({ body: { model: 'refused' } }, { status: 401, times: 9 });
  await expect(step('refused', { apiKey: 'sk-replaced' })).rejects.toThrow('401');
  // The first request and one with the renewed key. The second 401 is final, though seven more
  // answers stand ready.
  expect(gateway.seen({ body: { model: 'refused' } })).toHaveLength(2);
});

test('a gateway that misses the name of a model leads the user to the settings', async () => {
  gateway.answer(
    { path: '/v1/chat/completions' },
    { status: 503, json: { error: 'no channel for model ""' } },
  );
  await expect(step('custom/', { patienceMs: 60_000 })).rejects.toThrow('configure a chat model in Settings');
  // The same id works in the next step: the failure is not remembered, and the prepared answer was
  // spent on the first request.
  expect(text(await step('custom/'))).toBe('好的。');
});

test('pauses grow, and the gateway may only lengthen them', async () => {
  const busy = (wish: string) => ({ status: 429, headers: { 'retry-after': wish }, json: {} });
  gateway.answer({ body: { model: 'busy' } }, busy('0'));
  gateway.answer({ body: { model: 'busy' } }, busy('0'));
  gateway.answer({ body: { model: 'busy' } }, busy('90'));
  gateway.answer({ body: { model: 'busy' } }, busy('no number'));
  // The pauses alone would be 0.5, 1, 2 and 4. A wish of 0 doesn't shorten one, 90 takes the place
  // of 2, and words that are no number are ignored. The doubling goes on from 2, not from 90.
  expect(outline(await step('busy', PATIENCE))).toBe('0.5 1 90 4 back text finish');
});

test('a gateway that stays away is given up after five minutes', async () => {
  gateway.answer({ body: { model: 'away' } }, { status: 502, body: '<html>Bad gateway</html>', times: 99 });
  // The capital G matters: the message takes the status text, not the "Bad gateway" of the page.
  await expect(step('away', PATIENCE)).rejects.toThrow(/HTTP 502: Bad Gateway$/);
  // After pauses of 0.5, 1, 2, 4, 8 and 16 seconds, eight of 30, and one for what is left.
  expect(gateway.seen({ body: { model: 'away' } })).toHaveLength(16);
});

test('a wait has an end also when the gateway is given up', async () => {
  gateway.answer({ body: { model: 'barred' } }, { reset: true });
  gateway.answer({ body: { model: 'barred' } }, { status: 403, json: {} });
  // Handed in from outside because step returns nothing when it throws.
  const parts: ModelPart[] = [];
  await expect(step('barred', PATIENCE, parts)).rejects.toThrow('HTTP 403');
  // The wait is closed by "back" before the 403 is thrown, so whoever shows the waiting can stop.
  expect(outline(parts)).toBe('0.5 back');
});

test('nothing is asked again once there is output', async () => {
  gateway.chat.reply({ model: 'torn' }, { text: 'A long answer', stream: { letters: 2, breakAfter: 3 } });
  // The patience would allow another request, but text that has been yielded would then be told
  // twice.
  await expect(step('torn', PATIENCE)).rejects.toThrow(/^Network error/);
  expect(gateway.seen({ body: { model: 'torn' } })).toHaveLength(1);
});

// Patterns that end in $ also check that nothing follows the message. The key in the first answer
// has to come out as ***, the picture data as a short note, and a page of HTML gives way to the
// status text.
test.each([
  [
    'a refusal',
    { status: 401, json: { error: { message: 'Bad key sk-double-gateway-local-0001' } } },
    /^Model gateway answered HTTP 401: Bad key \*\*\*$/,
  ],
  [
    'a refusal that gives back the picture',
    { status: 401, json: { error: { message: 'No "data:image/png;base64,iVBORw0KGgo="' } } },
    /No "data:image\/png;base64,\[left out\]"$/,
  ],
  ['a page', { status: 404, body: '<html>nginx</html>' }, /HTTP 404: Not Found$/],
  [
    'an error in the stream',
    { ...events(), body: 'data: {"error":{"message":"context too long"}}\n\n' },
    /context too long/,
  ],
  [
    'a refusal behind a status that passes',
    { status: 500, json: { error: 'model requires more system memory (8.4 GiB) than is available (4 GiB)' } },
    /HTTP 500, a refusal: model requires/,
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

test('a talk follows its gateway on its own host, and elsewhere only from a gateway at home', async () => {
  const { port } = new URL(former.url);
  const away = { status: 307, headers: { location: `http://localhost:${port}/v1/chat/completions` } };
  // Two answers in turn: the first leads to a path on the same host, the second to former. With
  // its other port that is another origin, so the request there must carry no authorization.
  gateway.answer(
    { body: { model: 'moved' } },
    { status: 301, headers: { location: '/v1/chat/completions' } },
    away,
  );
  former.answer({ body: { model: 'moved' } }, events({ content: 'Here' }));
  expect(text(await step('moved'))).toBe('Here');
  // No key went there.
  expect(former.seen({ body: { model: 'moved' } })[0]!.headers.authorization).toBeUndefined();

  const fetch = vi.spyOn(globalThis, 'fetch');
  const redirect = (location: string) => new Response(null, { status: 308, headers: { location } });
  // From http to https under the same host name the step follows and keeps the key. The next
  // redirect names another host, and the gateway is not a local one, so it is refused: the list
  // below has two requests and no third.
  fetch.mockResolvedValueOnce(redirect('https://gateway.invalid/v1/chat/completions'));
  fetch.mockResolvedValueOnce(redirect('http://192.168.1.1/v1/chat/completions?token=1'));
  const led = step('led', { url: 'http://gateway.invalid/v1', patienceMs: 60_000 });
  // The address is told without the path of the request and without its query, so the token in it
  // doesn't reach the message.
  await expect(led).rejects.toThrow(/leads to another address: http:\/\/192\.168\.1\.1\/v1$/);
  expect(
    fetch.mock.calls.map(([url, init]) => [url, new Headers(init?.headers).has('authorization')]),
  ).toEqual([
    ['http://gateway.invalid/v1/chat/completions', true],
    ['https://gateway.invalid/v1/chat/completions', true],
  ]);
  fetch.mockRestore();
});

test('a picture in one line keeps nobody waiting, and a line without end is no answer', async () => {
  const picture = 'A'.repeat(16 * 2 ** 20);
  gateway.answer({ body: { model: 'paints' } }, events({ content: picture }));
  // Measured on the real clock, since step puts it back before it returns. Searching the whole
  // line anew with each chunk would make the time grow with the square of its length.
  const start = performance.now();
  expect(text(await step('paints'))).toHaveLength(picture.length);
  expect(performance.now() - start).toBeLessThan(5000);

  const piece = new Uint8Array(2 ** 20).fill(65);
  // Gives another mebibyte whenever the reader asks and never closes, so only a limit in the
  // reader can end it. Both content types are tried because neither a record nor a plain body
  // would ever be complete.
  const endless = (type: string) =>
    new Response(new ReadableStream({ pull: (stream) => stream.enqueue(piece) }), {
      headers: { 'content-type': type },
    });
  const fetch = vi.spyOn(globalThis, 'fetch');
  for (const type of ['text/event-stream', 'application/json']) {
    fetch.mockResolvedValueOnce(endless(type));
    await expect(step('endless', { patienceMs: 60_000 })).rejects.toThrow('more than 64 MB');
  }
  fetch.mockRestore();
});

test('before each request, also a repeated one, a step asks where it goes now', async () => {
  former.answer({ body: { model: 'busy' } }, { status: 429, json: { error: { message: 'Rate limit' } } });
  gateway.chat.reply({ model: 'own' }, { text: 'Here' });
  // One entry for each expected request: the first goes to former and is refused with 429, the
  // second finds the endpoint changed.
  const changes = [false, true];
  const endpoint = {
    ...{ id: 'busy', url: `${former.url}/v1`, apiKey: former.key },
    follow: async () => {
      const hasChanged = changes.shift()!;
      // Changes the object that the step already holds, so id, url and key must be read from it
      // again for each request. Values copied at the start would lead back to former.
      if (hasChanged) Object.assign(endpoint, { id: 'own', url: `${gateway.url}/v1`, apiKey: gateway.key });
      return hasChanged;
    },
  };
  const messages = [{ role: 'user' as const, content: 'Go' }];
  const clock = { touch() {}, pause: async () => {} };
  const parts: ModelPart[] = [];
  for await (const part of streamModelStep({
    endpoint,
    messages,
    clock,
    signal: AbortSignal.timeout(30_000),
  })) {
    parts.push(part);
  }
  expect(text(parts)).toBe('Here');
  expect(former.seen({ body: { model: 'busy' } })).toHaveLength(1);
});

test.each([
  ['another one answers', true, ['unknown', 'known']],
  ['there is no other, and nothing is waited for', false, ['unknown']],
])('where a gateway does not know the model %s', async (_case, hasOther, asked) => {
  // The gateway has recorded the requests of earlier tests too, so only those after this count are
  // compared.
  const before = gateway.requests.length;
  const words: string[] = [];
  const error = { message: 'No available channel', code: 'model_not_found' };
  gateway.answer({ body: { model: 'unknown' } }, { status: 503, json: { error } });
  gateway.chat.reply({ model: 'known' }, { text: 'Here' });
  const endpoint = {
    ...{ id: 'unknown', url: `${gateway.url}/v1`, apiKey: gateway.key },
    // Answers whether another model was put in place. On true the step asks again under the new
    // id, on false it throws the gateway's error.
    replaceModel: async (said: string) => {
      words.push(said);
      if (hasOther) endpoint.id = 'known';
      return hasOther;
    },
  };
  const messages = [{ role: 'user' as const, content: 'Go' }];
  const parts: ModelPart[] = [];
  const read = async () => {
    for await (const part of streamModelStep({ endpoint, messages, signal: AbortSignal.timeout(30_000) })) {
      parts.push(part);
    }
    return text(parts);
  };
  await (hasOther
    ? expect(read()).resolves.toBe('Here')
    : expect(read()).rejects.toThrow('No available channel'));
  // The models in the order of the requests: a lone "unknown" shows that the step didn't try again
  // without a replacement.
  expect(gateway.requests.slice(before).map(({ json }) => (json as { model: string }).model)).toEqual(asked);
  // The words handed over include the error's code, not just its message.
  expect(words.join()).toContain('model_not_found');
});
