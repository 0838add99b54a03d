import { expect, test } from 'vitest';
import { agentToolIds } from './agentToolIds';
import { readToolAnswer } from './readToolAnswer';

const text = (...texts: string[]) => texts.map((one) => ({ type: 'text', text: one }));
const show = async () => 'projectfile://p1/.talk/a.png';

test.each([
  ['one text under a name', text('Fog\n'), { content: 'Fog' }, true],
  ['its JSON', text('{\n  "a": [1]\n}'), { a: [1] }, true],
  ['a list of texts', text('{"a":1}', 'b'), { result: [{ a: 1 }, 'b'] }, true],
  ['a number', text('5'), { result: 5 }, true],
  ['more than the text says', text('Two hits'), { hits: ['a', 'b'] }, false],
  ['the only answer', [], { a: 1 }, false],
])('structured content that holds %s', async (_, content, structuredContent, isRepeated) => {
  const answer = await readToolAnswer({ content, structuredContent }, show);
  expect(answer).toEqual({ content, ...(!isRepeated && { structuredContent }) });
});

test('a picture is shown, a sound is told of, and both leave their data behind', async () => {
  const data = Buffer.from('\xff\xd8\xff, a photo', 'latin1').toString('base64');
  // Services refuse a picture of another type than its own, and data with line ends.
  const given = `data:image/jpg;base64,${data.slice(0, 8)}\n${data.slice(8)}`;
  const picture = { type: 'image', mimeType: 'image/png', data: given };
  const content = [picture, { type: 'audio', mimeType: 'audio/wav', data: 'WAVES' }];
  const shown: unknown[] = [];
  const answer = await readToolAnswer({ content, structuredContent: { content } }, async (one) => {
    shown.push(one);
    return 'projectfile://p1/.talk/a.png';
  });
  expect(shown).toEqual([{ mimeType: 'image/jpeg', data }]);
  expect(answer).toEqual({
    content: [
      { type: 'image', mimeType: 'image/png', data: await show(), note: expect.any(String) },
      { type: 'audio', mimeType: 'audio/wav', note: expect.stringContaining('left out') },
    ],
  });
});

test.each([
  [{ isError: true, content: text('No such page') }, 'No such page'],
  [{ isError: true, structuredContent: { code: 7 } }, '{"code":7}'],
  [{ isError: true }, 'gave no reason'],
])('the refusal %j fails the call', async (answer, reason) => {
  await expect(readToolAnswer(answer, show)).rejects.toThrow(reason);
});

test('tools whose ids would be the same have each their own, whoever answers first', () => {
  const tools = [
    { serverName: 'a', name: 'b_c' },
    { serverName: 'a_b', name: 'c' },
    { serverName: 'a_b', name: 'd' },
  ];
  const ids = agentToolIds(tools);
  expect(new Set(ids).size).toBe(3);
  expect(ids[2]).toBe('mcp_a_b_d');
  expect(ids[0]).not.toBe('mcp_a_b_c');
  expect(agentToolIds(tools.toReversed()).toReversed()).toEqual(ids);
});
