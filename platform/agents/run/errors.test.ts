/*
 * Plays scripted answers of a model that errs, and checks how a run corrects it, stops it or
 * carries on. Each test first queues replies under a model name that is also the agent's id, then
 * streams a user message, and looks at the events, the final answer or the requests that the
 * gateway received. Gateway, studio and files are shared by the tests, so the model names must
 * differ: replies and recorded requests are kept apart by them alone.
 */
import { expect, onTestFinished, test } from 'vitest';
import { z } from 'zod';
import { defineTool, type RunOptions } from '..';
import { newPlace, outline, read, startGateway, startStudio, user } from '../testing/studio';

// Models that mean well, and err.

const gateway = startGateway();
const studio = startStudio(gateway);

/**
 * No test writes to a.md, so opening it gives {"text":"one"} throughout. The others write under
 * other names.
 */
const files = new Map([['a.md', 'one']]);
const open = defineTool({
  id: 'open_file',
  description: '',
  inputSchema: z.object({ file: z.string() }),
  execute: async ({ file }) => ({ text: files.get(file) }),
});
const write = defineTool({
  id: 'write_file',
  description: '',
  inputSchema: z.object({ file: z.string(), text: z.string() }),
  // A map has at least one entry after a set, so success is true here and finishCall does not take
  // the result for a failure.
  execute: async ({ file, text }) => ({ success: files.set(file, text).size > 0 }),
});
const call = (name: string, args: object | string) => ({ toolCalls: [{ name, arguments: args }] });
const openA = call('open_file', { file: 'a.md' });

/** What the model was told last. */
const lastWord = (model: string) => String(gateway.asked(model).at(-1)?.messages.at(-1)?.content);

test('a tool under a wrong name is answered with the right one', async () => {
  const helper = studio.agent({ id: 'helper' });
  const boss = studio.agent({ id: 'boss', tools: { open }, subAgents: { researcher: helper } });
  // All three wrong names go into one answer, so their results are the last three messages of the
  // second request, in the same order.
  const wrong = ['researcher', 'openFile', 'dance'].flatMap((name) => call(name, {}).toolCalls);
  gateway.chat.reply({ model: 'boss' }, { toolCalls: wrong });
  await read(await boss.stream(user('Go')));
  const told = gateway
    .asked('boss')[1]!
    .messages.slice(-3)
    .map(({ content }) => JSON.parse(String(content)).error);
  // By nearestName, "openFile" and "open_file" have the same letter pairs, likeness 1.
  // "researcher" shares its 9 pairs with the 14 of "agent-researcher": 18 / 23, about 0.78.
  // "dance" shares none with either, and stays below 0.45.
  expect(told).toEqual([
    expect.stringContaining('Did you mean "agent-researcher"?'),
    expect.stringContaining('Did you mean "open_file"?'),
    'There is no tool named "dance".',
  ]);
});

const written = '{"name": "open_file", "arguments": {"file": "a.md"}}';

test.each([
  ['a block of code', `I look.\n\n\`\`\`json\n${written}\n\`\`\``, 'I look.'],
  ['marks', `<tool_call>${written}</tool_call>\n<tool_call>\n${written}\n</tool_call>\n`, ''],
  ['nothing else', written.replace('{"file": "a.md"}', JSON.stringify('{"file": "a.md"}')), ''],
])('a call that is only written, in %s, is made when it was meant', async (name, text, kept) => {
  const model = `writer ${name}`;
  const place = newPlace();
  // The first answer only writes the call, the second makes it after a hint, and the third follows
  // the tool's result.
  gateway.chat.reply({ model }, { text }, { text: 'Sorry.', ...openA }, { text: 'It says one.' });
  const events = await read(
    await studio.agent({ id: model, tools: { open } }).stream(user('Read'), { memory: place }),
  );
  expect(outline(events)).toEqual([
    `text ${text}`,
    `text-taken-back ${text.slice(kept.length)}`,
    'tool-call open_file',
    'tool-result open_file',
    'text It says one.',
    'finish',
  ]);
  expect(gateway.asked(model)[1]?.messages.at(-1)?.content).toContain('only written');
  // It looks as if the call had been made at once.
  const messages = gateway.asked(model)[2]!.messages.slice(1);
  // The third request holds neither the hint nor "Sorry.". The outer trim is for an empty kept
  // text, which would leave a space after the role.
  expect(messages.map(({ role, content }) => `${role} ${content}`.trim())).toEqual([
    'user Read',
    `assistant ${kept}`.trim(),
    'tool {"text":"one"}',
  ]);
  expect(studio.memory.recall(place.thread)[1]).toMatchObject({ text: kept, calls: [{ name: 'open_file' }] });
});

// Two requests mean that the model was asked whether it meant the call, one that the text was no
// candidate at all.
test.each([
  { name: 'an example', text: `So it looks:\n${written}`, requests: 2 },
  { name: 'another tool', text: written.replace('open_file', 'fly'), requests: 1 },
  { name: 'arguments that do not fit', text: written.replace('"file"', '"path"'), requests: 1 },
  { name: 'a call in the middle', text: `${written}\nis how it looks.`, requests: 1 },
  { name: 'some record', text: '{"title": "A", "file": "a.md"}', requests: 1 },
])('$name stays as it was written', async ({ name, text, requests }) => {
  const model = `teacher ${name}`;
  // The "no" is used up only where a second request is made, and even there the reader must not
  // see it.
  gateway.chat.reply({ model }, { text }, { text: 'no' });
  const run = await studio.agent({ id: model, tools: { open } }).stream(user('Show me'));
  expect(outline(await read(run))).toEqual([`text ${text}`, 'finish']);
  expect(await run.answer()).toEqual({ text, end: 'whole' });
  expect(gateway.asked(model)).toHaveLength(requests);
});

test('who makes the same call again and again hears that nothing has changed, and is stopped', async () => {
  // Six equal calls, and one text for the closing request.
  gateway.chat.reply({ model: 'looper' }, { ...openA, times: 6 }, { text: 'The rest is missing.' });
  const run = await studio.agent({ id: 'looper', tools: { open }, maxSteps: 60 }).stream(user('Read'));
  await read(run);
  const asked = gateway.asked('looper');
  expect(asked).toHaveLength(7);
  const told = asked
    .at(-1)!
    .messages.filter(({ role }) => role === 'tool')
    .map(({ content }) => content);
  const answer = '{"text":"one"}';
  const same = expect.stringContaining('Nothing has changed');
  // The first three calls get the real result; from the fourth on the notice stands in its place.
  expect(told).toEqual([answer, answer, answer, same, same, same]);
  // A closing step offers no tools, so the model can only answer in words.
  expect(asked.at(-1)).not.toHaveProperty('tools');
  expect(await run.answer()).toEqual({ text: 'The rest is missing.', end: 'unfinished' });
});

test('what changes in between, or is waited for, is no circle', async () => {
  const change = (text: string) => call('write_file', { file: 'b.md', text });
  const openB = call('open_file', { file: 'b.md' });
  // The same read occurs twelve times, but at most two in a row find the same text, as each change
  // writes another one.
  const steps = ['1', '2', '3', '4', '5', '6'].flatMap((text) => [change(text), openB, openB]);
  gateway.chat.reply({ model: 'careful' }, ...steps, { text: 'Done.' });
  const careful = studio.agent({ id: 'careful', tools: { open, write }, maxSteps: 60 });
  await read(await careful.stream(user('Change')));
  expect(JSON.stringify(gateway.asked('careful').at(-1))).not.toContain('Nothing has changed');

  // Twice as many equal calls as stopped the looper, with equal results: only isPolled makes the
  // difference.
  gateway.chat.reply({ model: 'patient' }, { ...openA, times: 12 }, { text: 'There it is.' });
  const patient = studio.agent({ id: 'patient', tools: { open: { ...open, isPolled: true } }, maxSteps: 60 });
  expect(await (await patient.stream(user('Wait'))).answer()).toEqual({ text: 'There it is.', end: 'whole' });
});

test.each<[name: string, delegation: RunOptions['delegation']]>([
  ['changes nothing', { onComplete: async () => ({ isUnchanged: true }) }],
  ['is refused with the same words', { onStart: async () => ({ proceed: false, reason: 'Not yet.' }) }],
])('who delegates to an agent that %s is stopped', async (name, delegation) => {
  const model = `manager ${name}`;
  let tries = 0;
  // The number makes each prompt a new one, so equal arguments cannot be what gives the circle
  // away. The text comes only once the tools are withheld.
  gateway.chat.replyAlways({ model }, ({ tools }) =>
    tools ? call('agent-helper', { prompt: `Try ${++tries}` }) : { text: 'Nothing was done.' },
  );
  gateway.chat.replyAlways({ model: 'idler' }, () => ({ text: `I have looked at it ${tries} times.` }));
  const helper = studio.agent({ id: 'idler' });
  const run = await studio
    .agent({ id: model, subAgents: { helper }, maxSteps: 60 })
    .stream(user('Go'), { delegation });
  expect(await run.answer()).toEqual({ text: 'Nothing was done.', end: 'unfinished' });
  // Far below the 60 steps allowed, so it is not maxSteps that ends the run.
  expect(tries).toBeLessThanOrEqual(6);
});

test('a text in parts goes on while parts of it arrive, though each answer is cut', async () => {
  const part = (text: string) => ({ name: 'write_file', arguments: { file: 'long.md', text } });
  const cut = { name: 'write_file', arguments: '{"file":"long.md","text":"It was a da' };
  // Each answer brings one whole call and one that breaks off inside its JSON. The whole one is
  // progress, which keeps three cut answers in a row from ending the run.
  const both = (text: string) => ({ toolCalls: [part(text), cut], finishReason: 'length' });
  gateway.chat.reply({ model: 'novelist' }, both('1'), both('2'), both('3'), { text: 'The end.' });
  const run = await studio.agent({ id: 'novelist', tools: { write } }).stream(user('Write'));
  expect(await run.answer()).toEqual({ text: 'The end.', end: 'whole' });
  // The room is the length of the text and of all arguments: 29 for the whole call in compact JSON
  // and 37 for the cut one make 66.
  expect(lastWord('novelist')).toMatch(/room for \d\d characters.*one call in each answer/);
});

test('a conversation that is too long for the model goes on with less in it', async () => {
  const place = newPlace();
  const pages = Array.from({ length: 30 }, (_, at) => ({
    ...call('write_file', { file: `${at}.md`, text: `${at} ${'word '.repeat(600)}` }),
    stream: { letters: 4_000 },
  }));
  gateway.chat.reply({ model: 'reader' }, ...pages, { text: 'All written.' });
  // The limits sit on the shared gateway, and must go even when an expectation fails, or later
  // requests would meet them.
  onTestFinished(() => {
    gateway.chat.limits = undefined;
  });
  gateway.chat.limits = { context: 16_000, answer: 4_000 };
  const reader = studio.agent({ id: 'reader', tools: { write }, maxSteps: 60 });
  const run = await reader.stream(user('Write thirty pages'), { memory: place });
  expect(await run.answer()).toEqual({ text: 'All written.', end: 'whole' });
  // One refusal tells the limit, and costs nothing; none comes after it.
  const asked = gateway.asked('reader');
  // Thirty pages, the closing text and the one refused request.
  expect(asked).toHaveLength(32);
  // Whatever is shortened, the user's task keeps its place in every request.
  for (const { messages } of asked) expect(messages[1]?.content).toBe('Write thirty pages');

  // What the user has written cannot get shorter, and is refused once more.
  const long = await reader.stream(user('word '.repeat(20_000)));
  await expect(long.answer()).rejects.toThrow(/^The conversation is too long for the model\./);
  // Two more than the 32 before: the refused request and a single second try.
  expect(gateway.asked('reader')).toHaveLength(34);
});
