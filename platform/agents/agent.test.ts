/*
 * Runs complete agents against a scripted model gateway and compares what the caller reads from
 * the stream with what the model was sent. A test first queues replies for a model name, then
 * streams a turn and reads it to its end, and only then looks at the recorded requests, which
 * stand in the order they were made. An agent built without a model of its own is recorded under
 * its id. Gateway and studio are shared by the tests, so different ids and fresh memory places
 * keep their scripts and threads apart.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { expect, test } from 'vitest';
import { z } from 'zod';
import type { ChatRequest } from '../../tests/doubles/gateway';
import {
  type AgentTool,
  defineTool,
  estimateTokens,
  RESOURCE_ID_KEY,
  RequestContext,
  THREAD_ID_KEY,
} from '.';
import { newPlace, outline, read, startGateway, startStudio, user } from './testing/studio';

const gateway = startGateway();
const studio = startStudio(gateway);

const weather = defineTool({
  id: 'weather',
  description: 'Tells the weather',
  inputSchema: z.object({ city: z.string(), unit: z.string().default('C') }),
  // The result holds picture data in two shapes, a field of its own and the data of a content
  // item, because the model's copy treats them differently. The thrown error serves the test on
  // mistakes.
  execute: async ({ city, unit }) => {
    if (city === 'Atlantis') throw new Error('Unknown city');
    return { city, degrees: `20 ${unit}`, imageB64: 'AAAA', content: [{ type: 'image', data: 'BBBB' }] };
  },
});

test('a run calls its tools: events carry the whole result, the model gets it without pictures', async () => {
  const memory = newPlace();
  // Both steps reuse this call with one id. The run has to give each call an id of its own, or two
  // results would answer to the same call.
  const toolCalls = [{ name: 'weather', arguments: { city: 'Bonn' }, id: 'same' }];
  gateway.chat.reply(
    { model: 'guide' },
    { toolCalls },
    { text: 'Warm.', toolCalls },
    { text: 'Still.' },
    { text: 'Yes.' },
  );
  const guide = studio.agent({ id: 'guide', tools: { weather } });
  const events = await read(await guide.stream(user('Weather?'), { memory }));
  expect(outline(events)).toEqual([
    ...['tool-call weather', 'tool-result weather', 'text Warm.'],
    ...['tool-call weather', 'tool-result weather', 'text Still.', 'finish'],
  ]);
  const results = events.filter(({ type }) => type === 'tool-result').map(({ payload }) => payload);
  const image = { type: 'image', data: 'BBBB' };
  // The schema's default reaches the tool: the model sent only a city, yet the unit C appears in
  // the degrees.
  expect(results[0]?.result).toEqual({ city: 'Bonn', degrees: '20 C', imageB64: 'AAAA', content: [image] });
  expect(results[0]?.toolCallId).not.toBe(results[1]?.toolCallId);

  // The picture field disappears altogether, while the content item keeps its type and loses only
  // its data.
  const seen = '{"city":"Bonn","degrees":"20 C","content":[{"type":"image"}]}';
  const call = {
    id: results[0]?.toolCallId,
    type: 'function',
    function: { name: 'weather', arguments: '{"city":"Bonn"}' },
  };
  const firstStep = [
    { role: 'assistant', content: '', tool_calls: [call] },
    { role: 'tool', tool_call_id: results[0]?.toolCallId, content: seen },
  ];
  // Request 1 is the one after the first tool step. Its first two messages, the instructions and
  // the question, are skipped.
  expect(gateway.asked('guide')[1]?.messages.slice(2)).toEqual(firstStep);
  // The next turn finds the same in its memory.
  await read(await guide.stream(user('Sure?'), { memory }));
  // The first turn took requests 0 to 2, so request 3 opens the second turn and its tool step can
  // only come from memory.
  expect(gateway.asked('guide')[3]?.messages.slice(2, 4)).toEqual(firstStep);
});

test('results that are too long are cut for the model, and embedded pictures left out', async () => {
  const picture = `![x](data:image/png;base64,${'iVBORw0KGgo'.repeat(40_000)})`;
  const leftOut = '![x](data:image/png;base64,[left out])';
  // As JSON, the long text has 6 + 2,000,000 + 4 characters and two quotes, which makes the
  // 2,000,012 named in the note below. The 100,000 letters of the first result stay below the cut.
  const results: Record<string, unknown> = {
    whole: 'a'.repeat(100_000),
    long: `Begin ${'漫长'.repeat(1_000_000)} End`,
    markdown: { text: `Before ${picture} after`, nested: JSON.stringify({ picture }) },
  };
  const open = defineTool({
    id: 'open',
    description: '',
    inputSchema: z.object({ file: z.string() }).loose(),
    // Gives false unless the picture arrives unshortened, so the checks below also prove that
    // tools receive their full arguments, whatever the model is shown later.
    execute: async ({ file, like }) => like === picture && results[file],
  });
  const why = 'I wonder. '.repeat(5_000);
  const toolCalls = Object.keys(results).map((file) => ({
    name: 'open',
    arguments: { file, why, like: picture },
  }));
  gateway.chat.reply(
    { model: 'opener' },
    { text: `I drew ${picture}`, toolCalls, stream: { letters: 50_000 } },
  );
  const memory = newPlace();
  const opener = studio.agent({ id: 'opener', tools: { open } });
  const events = await read(await opener.stream(user(`Look: ${picture}`), { memory }));
  // The caller still gets the picture in full; only the model's and the memory's copies are
  // reduced.
  expect(outline(events)[0]).toBe(`text I drew ${picture}`);
  const messages = gateway.asked('opener')[1]?.messages.map(({ content }) => String(content)) ?? [];
  expect(messages.slice(1, 3)).toEqual([`Look: ${leftOut}`, `I drew ${leftOut}`]);
  const [whole, long, markdown] = messages.slice(-3);
  // Searches the complete request, so it covers the arguments of the earlier calls too, not just
  // texts and results.
  expect(JSON.stringify(gateway.asked('opener')[1]).includes('iVBORw0KGgo')).toBe(false);
  expect(whole).toBe(JSON.stringify(results.whole));
  expect(long).toMatch(/^"Begin 漫长+.*\[19\d{5} of 2000012 characters are left out here.*漫长 End"$/s);
  expect(markdown).toBe(
    JSON.stringify({ text: `Before ${leftOut} after`, nested: JSON.stringify({ picture: leftOut }) }),
  );
  const recalled = studio.memory.recall(memory.thread);
  expect(JSON.stringify(recalled)).not.toContain('iVBORw0KGgo'.repeat(2));
  // The memory keeps less, and says so.
  const note = expect.stringMatching(/^.{1000,40000}\n\[\d+ of \d+ characters are left out here/s);
  // The memory's limit is tighter than the model's: the result of 100,000 letters went to the
  // model uncut, but is shortened here, and so is the argument of 50,000 characters.
  expect(recalled[1]?.calls?.slice(0, 2)).toMatchObject([
    { args: { file: 'whole', why: note }, phase: { output: note } },
    { args: { file: 'long', why: note }, phase: { output: note } },
  ]);
});

test('ten long results of one step fit into a request together', async () => {
  // The copy keeps the id of the original tool, and the model calls it by that id, not by the key
  // under which the agent registers it.
  const book = { ...weather, execute: async () => 'word '.repeat(40_000) };
  const toolCalls = Array(10).fill({ name: 'weather', arguments: { city: 'Bonn' } });
  gateway.chat.reply({ model: 'reader' }, { toolCalls });
  await read(await studio.agent({ id: 'reader', tools: { book } }).stream(user('Read')));
  const results =
    gateway
      .asked('reader')[1]
      ?.messages.slice(-10)
      .map(({ content }) => String(content)) ?? [];
  // The two bounds work together: no result may be starved to make room for the others, and ten of
  // at least 3,900 tokens, some 39,000, must still stay under 65,000 in total.
  expect(Math.min(...results.map(estimateTokens))).toBeGreaterThan(3_900);
  expect(estimateTokens(results.join(''))).toBeLessThan(65_000);
});

test('pictures that an older version has stored stay in the database', async () => {
  const { thread: threadId, resource: resourceId } = newPlace();
  const text = `![](data:image/png;base64,${'iVBORw0KGgo'.repeat(40_000)})`;
  const content = JSON.stringify({
    parts: [{ type: 'text', text }],
    toolInvocations: [{ toolName: 'draw', status: 'complete', input: { text }, output: { text } }],
  });
  // Writes to the storage directly, so the pictures get into the thread without passing through a
  // run.
  for (const role of ['user', 'assistant'])
    studio.memory.storage.addMessage({ threadId, resourceId, role, content });
  const heir = studio.agent({ id: 'heir' });
  await read(await heir.stream(user('And?'), { memory: { thread: threadId, resource: resourceId } }));
  const messages = JSON.stringify(gateway.asked('heir')[0]?.messages);
  // Each of the two messages holds the picture three times, in its text, its tool input and its
  // tool output: 2 × 3 = 6.
  expect(messages.match(/\[left out\]/g)).toHaveLength(6);
  expect(messages?.includes('iVBORw0KGgo')).toBe(false);
});

test('what the model does wrong is told to the model', async () => {
  const mcp: AgentTool = {
    id: 'mcp_浏览器_open page',
    description: '',
    inputSchema: {
      type: 'object',
      properties: { url: { type: 'string' }, tab: { default: 1 } },
      required: ['url'],
    },
    execute: async (input) => input,
  };
  // From the top: an unknown tool, JSON that breaks off, JSON that is no object, an argument of
  // the wrong type, and a tool that throws.
  const wrong = [
    { name: 'nothing', arguments: {} },
    { name: 'weather', arguments: '{"city": "Bo' },
    { name: 'weather', arguments: '["Bonn"]' },
    { name: 'weather', arguments: { city: 7 } },
    { name: 'weather', arguments: { city: 'Atlantis' } },
  ];
  gateway.chat.reply(
    { model: 'clumsy' },
    ({ tools }) => {
      // The id has characters that a function name may not contain, so the model is offered
      // another name. The reply has to look it up in the request.
      const name = tools?.find((tool) => tool.function.name.startsWith('mcp'))?.function.name ?? '';
      expect(name).toMatch(/^[\w-]{1,64}$/);
      return { toolCalls: [...wrong, { name, arguments: {} }, { name, arguments: { url: 'x' } }] };
    },
    { text: 'Sorry.' },
  );
  const clumsy = studio.agent({ id: 'clumsy', tools: { weather } });
  const events = await read(await clumsy.stream(user('Go'), { toolsets: { mcp: { mcp } } }));
  // Results are looked up by call id, so the comparison follows the order of the calls even if the
  // results arrive in another.
  const results = new Map(
    events.filter(({ type }) => type === 'tool-result').map(({ payload }) => [payload.toolCallId, payload]),
  );
  const told = events
    .filter(({ type }) => type === 'tool-call')
    .map(({ payload }) => results.get(payload.toolCallId));
  const failure = (text: string) => ({
    isError: true,
    result: { success: false, error: expect.stringContaining(text) },
  });
  // Events name the tool by its own id, not by the name offered to the model. In the last one the
  // default for the tab has been filled in from the plain JSON schema.
  expect(told).toEqual([
    expect.objectContaining({ toolName: 'nothing', ...failure('no tool named "nothing"') }),
    expect.objectContaining(failure('not valid JSON')),
    expect.objectContaining(failure('must be a JSON object')),
    expect.objectContaining(failure('city')),
    expect.objectContaining(failure('Unknown city')),
    expect.objectContaining({ toolName: mcp.id, ...failure("'url'") }),
    { toolCallId: expect.any(String), toolName: mcp.id, result: { url: 'x', tab: 1 }, status: 'complete' },
  ]);
  // None of the failures ends the run: the model gets a further step and answers.
  expect(outline(events).slice(-2)).toEqual(['text Sorry.', 'finish']);
});

test('two interleaved runs keep their own models, sub-agents included', async () => {
  const chosen = new AsyncLocalStorage<string>();
  // Evaluated inside a run, this finds the name only if the asynchronous context has survived. A
  // lost context would ask for a model called none, which has no script.
  const model = () => studio.endpoint(chosen.getStore() ?? 'none');
  const helper = studio.agent({ id: 'helper', model });
  const boss = studio.agent({ id: 'shared-boss', model, subAgents: { helper } });
  const run = (name: string) => {
    const toolCalls = [{ name: 'agent-helper', arguments: { prompt: `Help ${name}` } }];
    // Boss and helper use the same model name within a run, so the scripts tell them apart by the
    // tool on offer and by the last message.
    gateway.chat.reply(
      { model: name, tool: 'agent-helper' },
      { toolCalls, stream: { pause: 3 } },
      { text: name },
    );
    gateway.chat.reply(
      { model: name, last: 'Help' },
      { text: `Helped ${name}`, stream: { pause: 3, letters: 2 } },
    );
    return chosen.run(name, () => boss.stream(user('Go')));
  };
  const runs = await Promise.all(['model-a', 'model-b'].map(run));
  // Read outside of the context in which the runs were started.
  const told = (await Promise.all(runs.map((stream) => read(stream)))).map(outline);
  expect(told.map((lines) => lines.filter((line) => line.includes('text')))).toEqual([
    ['> text Helped model-a', 'text model-a'],
    ['> text Helped model-b', 'text model-b'],
  ]);
});

test('a caller says whether a single message is the whole history', async () => {
  const memory = newPlace();
  const chat = studio.agent({ id: 'single' });
  for (const ownHistory of [undefined, true, false])
    await read(await chat.stream(user('Hi'), { memory, ownHistory }));
  // The second turn is not shown the first, but is stored all the same. The third therefore gets
  // the instructions, two recalled turns of two messages each, and its own question: 1 + 4 + 1 =
  // 6.
  expect(gateway.asked('single').map(({ messages }) => messages.length)).toEqual([2, 2, 6]);
});

test('a caller that sends the whole history gets no second one from the memory', async () => {
  const memory = newPlace();
  // Names the thread through the context instead of the memory option, which is the other way a
  // run finds its place.
  const requestContext = new RequestContext([
    [THREAD_ID_KEY, memory.thread],
    [RESOURCE_ID_KEY, memory.resource],
  ]);
  const chat = studio.agent({ id: 'chat' });
  gateway.chat.reply({ model: 'chat' }, { text: 'Hello!' });
  await read(await chat.stream(user('Hi'), { requestContext }));
  const history = [
    { role: 'system' as const, content: 'Project' },
    ...user('Hi'),
    { role: 'assistant' as const, content: 'Hello!' },
    ...user('And now?'),
    { role: 'system' as const, content: 'Skills' },
  ];
  // Refuses one request because of its response format, and the run is expected to repeat it
  // without that field.
  gateway.answer(
    { body: { model: 'chat' } },
    { status: 400, json: { error: { message: 'response_format is unknown' } } },
  );
  await read(await chat.stream(history, { requestContext, responseFormat: 'json_object' }));
  const [, refused, repeated] = gateway.asked('chat') as (ChatRequest & { response_format?: unknown })[];
  expect(refused?.response_format).toEqual({ type: 'json_object' });
  expect(repeated?.response_format).toBeUndefined();
  // The leading system message joins the agent's instructions, whereas the one after the question
  // keeps its position.
  const system = { role: 'system', content: 'You are chat.\n\nProject' };
  expect(repeated?.messages).toEqual([system, ...history.slice(1)]);
  // Of the history sent along, only the new question is added to the thread; the first exchange is
  // not stored twice, nor are system messages.
  expect(studio.memory.recall(memory.thread).map(({ text }) => text)).toEqual([
    'Hi',
    'Hello!',
    'And now?',
    '好的。',
  ]);
});

test('a run that cannot start rejects before the model is asked', async () => {
  const broken = studio.agent({
    id: 'broken',
    // Tools are resolved while the turn is prepared, before a stream exists, so the error rejects
    // the call itself.
    tools: async () => {
      throw new Error('Agent "broken" is missing required tools: ffmpeg');
    },
  });
  await expect(broken.stream(user('Go'))).rejects.toThrow('missing required tools');
  const unset = studio.agent({ id: 'unset', model: { id: 'custom/unset', url: '', apiKey: '' } });
  // Here the stream does open, and the failure arrives as its last event.
  const events = await read(await unset.stream(user('Go')));
  expect(events.at(-1)).toMatchObject({
    type: 'error',
    payload: { error: { message: expect.stringContaining('No model gateway') } },
  });
  expect([...gateway.asked('broken'), ...gateway.asked('unset')]).toEqual([]);
});
