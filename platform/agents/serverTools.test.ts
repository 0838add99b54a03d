/*
 * Runs agents against a scripted gateway and reads back the requests it got, to pin down what
 * tools from a server add to them: pictures, a list that changes between steps, schemas of odd
 * forms. Gateway and studio are shared, and requests are looked up by model, so every agent here
 * has an id of its own. The last two tests need no run and call the schema conversion and the
 * input check directly.
 */
import { expect, test } from 'vitest';
import type { ServerTools, ToolMap } from '.';
import { toWireTool } from './model/wire';
import { newPlace, startGateway, startStudio, user } from './testing/studio';
import { checkToolInput } from './tool';

const gateway = startGateway();
const studio = startStudio(gateway);

/**
 * The id is both the key in the map and the name that scripted replies call; `server` marks the
 * tool as one from outside.
 */
const serverTool = (server: string, name: string, execute: AgentExecute = async () => ({})) => {
  const id = `mcp_${server}_${name}`;
  return { [id]: { id, description: name, inputSchema: { type: 'object' }, server, execute } } as ToolMap;
};
type AgentExecute = ToolMap[string]['execute'];

test('pictures go to the model behind the answers of their step, and nowhere else', async () => {
  const look: AgentExecute = async (_, { showPicture }) => {
    showPicture({ mimeType: 'image/png', data: 'PIXELS' });
    return { content: [{ type: 'image', mimeType: 'image/png' }] };
  };
  const tools = { ...serverTool('web', 'look', look), ...serverTool('web', 'wait') };
  const seer = studio.agent({ id: 'seer', tools });
  studio.start({ agents: [seer], spans: { serviceName: 'test', exporters: [] } });
  const calls = (...names: string[]) => ({
    toolCalls: names.map((name) => ({ name: `mcp_web_${name}`, arguments: {} })),
  });
  gateway.chat.reply({ model: 'seer' }, calls('wait', 'look'), calls('wait'), { text: 'Seen.' });
  const { thread, resource } = newPlace();
  await (await seer.stream(user('Look'), { memory: { thread, resource } })).answer();
  const [, second, third] = gateway.asked('seer');
  expect(second!.messages.slice(-3).map(({ role }) => role)).toEqual(['tool', 'tool', 'user']);
  expect(second!.messages.at(-1)!.content).toEqual([
    { type: 'text', text: expect.stringContaining('mcp_web_look') },
    { type: 'image_url', image_url: { url: 'data:image/png;base64,PIXELS' } },
  ]);
  // The picture keeps its place when the next step adds messages behind it: the earlier request is
  // a prefix of the later one.
  expect(third!.messages.slice(0, second!.messages.length)).toEqual(second!.messages);
  // Shutdown flushes the recorded spans, so the search below covers them too. The tool's name has
  // to turn up, or empty tables would pass as well.
  await studio.runtime.shutdown();
  const tables = studio.rows<{ name: string }>(`SELECT name FROM sqlite_master WHERE type = 'table'`);
  const stored = tables.map(({ name }) => JSON.stringify(studio.rows(`SELECT * FROM "${name}"`))).join();
  expect(stored).toContain('mcp_web_look');
  expect(stored).not.toContain('PIXELS');
});

test.each([
  ['no pictures at all', 'unknown variant `image_url`, expected `text`', false],
  ['not this one', 'The image is too large: 9 MB', true],
])('a model that takes %s reads that there was one', async (_, message, showsNext) => {
  const id = `blind-${showsNext}`;
  const look: AgentExecute = async (__, { showPicture }) => {
    showPicture({ mimeType: 'image/png', data: 'PIXELS' });
    return {};
  };
  const agent = studio.agent({ id, tools: serverTool('web', 'look', look) });
  studio.start({ agents: [agent] });
  let isRefused = false;
  gateway.disturb = ({ json }) => {
    // Refuses the first request with the picture, once. The retry gets the reply scripted for that
    // step, so three replies serve four requests in the first run.
    if (isRefused || !JSON.stringify(json).includes('PIXELS')) return undefined;
    isRefused = true;
    return { status: 400, json: { error: { message } } };
  };
  const call = { toolCalls: [{ name: 'mcp_web_look', arguments: {} }] };
  for (const _turn of [1, 2]) {
    gateway.chat.reply({ model: id }, call, call, { text: 'Done.' });
    expect(await (await agent.stream(user('Look'))).answer()).toMatchObject({ text: 'Done.' });
  }
  const sights = gateway.asked(id).map(({ messages }) => JSON.stringify(messages.at(-1)));
  const seen = sights.map((last) =>
    last.includes('PIXELS') ? 'shown' : last.includes('cannot be shown') ? 'told' : '',
  );
  const later = showsNext ? 'shown' : 'told';
  // First run: no picture yet, shown and refused, told on the retry, told again after the second
  // call. In the second run a complaint about size lets pictures be shown again, while one about
  // the message form does not.
  expect(seen).toEqual(['', 'shown', 'told', 'told', '', later, later]);
});

test('a run has the tools that a server announces at its next step, and 128 at most', async () => {
  let servers: ToolMap = { ...serverTool('notes', 'a') };
  const left: string[][] = [];
  const source: ServerTools = {
    list: async () => servers,
    leftOut: (tools) => void left.push(tools.map(({ id }) => id)),
  };
  const many = (server: string, count: number) =>
    Object.assign({}, ...Array.from({ length: count }, (_, at) => serverTool(server, `t${at}`)));
  // The instructions name `files` with no spaces around it. That server is listed last below, yet
  // keeps all its 100 tools, while `notes` is cut.
  const agent = studio.agent({
    id: 'eager',
    instructions: '用files保存。',
    tools: {
      own: { id: 'own', description: '', inputSchema: { type: 'object' }, execute: async () => ({}) },
    },
    serverTools: async () => source,
  });
  studio.start({ agents: [agent] });
  const call = { toolCalls: [{ name: 'own', arguments: {} }] };
  gateway.chat.reply(
    { model: 'eager' },
    call,
    () => {
      // Changes while the second request is being answered, so the third is the first that can
      // offer the new list.
      servers = { ...many('notes', 100), ...many('files', 100) };
      return call;
    },
    { text: 'Done.' },
  );
  await (await agent.stream(user('Go'))).answer();
  const offered = gateway.asked('eager').map(({ tools }) => tools!.map((tool) => tool.function.name));
  expect(offered[0]).toEqual(['own', 'mcp_notes_a']);
  expect(JSON.stringify(gateway.asked('eager')[1]!.tools)).toBe(
    JSON.stringify(gateway.asked('eager')[0]!.tools),
  );
  // There are 201 tools by now: `own` and 100 of each server. 128 - 1 - 100 leaves 27 places for
  // `notes`, and 201 - 128 = 73 are reported to `leftOut`.
  const ofServer = (name: string) => offered[2]!.filter((id) => id.startsWith(`mcp_${name}_`)).length;
  expect([offered[2]!.length, offered[2]![0], ofServer('files'), ofServer('notes')]).toEqual([
    128,
    'own',
    100,
    27,
  ]);
  expect(left.at(-1)).toHaveLength(73);
});

const field = (a: object) => ({ type: 'object', properties: { a } });
/**
 * In a JSON pointer `~1` stands for a slash, so the reference leads to the single key `a/b/c`, not
 * three levels down.
 */
const named = { ...field({ $ref: '#/$defs/a~1b~1c' }), $defs: { 'a/b/c': { type: 'string' } } };
// `undefined` marks a schema that cannot be sent: an empty object schema takes its place, and the
// original goes into the description as text.
test.each([
  ['no fields', { type: 'object' }, { type: 'object', properties: {} }],
  ['a list of anything', field({ type: 'array' }), field({ type: 'array', items: {} })],
  ['another type', { type: 'string' }, undefined],
  ['a type that does not exist', field({ type: 'any' }), undefined],
  ['a part that is not there', field({ $ref: '#/$defs/b' }), undefined],
  ['a part whose name cannot be decoded', field({ $ref: '#/$defs/100%' }), undefined],
  ['a part whose name has slashes', named, named],
])('a schema with %s spoils no request', (_, inputSchema, mended) => {
  const tool = { id: 'odd', description: 'Odd', inputSchema, execute: async () => ({}) };
  const { description, parameters } = toWireTool(tool).function;
  expect(parameters).toEqual(mended ?? { type: 'object', properties: {} });
  expect(description).toBe(
    mended ? 'Odd' : `Odd\n\nThe server describes its input so: ${JSON.stringify(inputSchema)}`,
  );
});

// Both spellings mean a string, then a number, and nothing after; hence the swapped pair and the
// third item must fail.
test.each([
  ['newer', { prefixItems: [{ type: 'string' }, { type: 'number' }], items: false }],
  ['older', { items: [{ type: 'string' }, { type: 'number' }], additionalItems: false }],
])('a list whose items differ by their places is checked in a schema of a %s draft', async (_, list) => {
  const inputSchema = { type: 'object', properties: { point: { type: 'array', ...list } } };
  const tool = { id: 'place', description: '', inputSchema, execute: async () => ({}) };
  await expect(checkToolInput(tool, { point: ['x', 1] })).resolves.toEqual({ point: ['x', 1] });
  await expect(checkToolInput(tool, { point: [1, 'x'] })).rejects.toThrow('point');
  await expect(checkToolInput(tool, { point: ['x', 1, 2] })).rejects.toThrow('point');
});
