import { expect, test } from 'vitest';
import { keepUntouchedBlocks } from './keepUntouchedBlocks';

const SOURCE = `---
title: Lamp
---

Heading
=======
- one
- two

|a|b|
|-|-|
|1|2|

End
`;
/** The same as an editor writes it. */
const BLOCKS = [
  '---\ntitle: Lamp\n---',
  '# Heading',
  '* one\n* two',
  '| a | b |\n| - | - |\n| 1 | 2 |',
  'End',
];

test.each<[string, (blocks: string[]) => string[], string]>([
  ['nothing changed', (blocks) => blocks, SOURCE],
  ['a block changed', (blocks) => blocks.with(4, 'End!'), SOURCE.replace('End', 'End!')],
  ['a block is new', (blocks) => blocks.toSpliced(4, 0, 'New'), SOURCE.replace('End', 'New\n\nEnd')],
  ['a block is gone', (blocks) => blocks.toSpliced(3, 1), SOURCE.replace(/\|[^E]*/, '')],
  [
    'blocks changed places',
    ([header, title, list, ...rest]) => [header!, list!, title!, ...rest],
    SOURCE.replace('Heading\n=======\n- one\n- two', '- one\n- two\n\nHeading\n======='),
  ],
])('%s', (_, change, text) => {
  expect(keepUntouchedBlocks(SOURCE, BLOCKS)(change(BLOCKS))).toBe(text);
});

test.each([
  ['blank lines', 'A\n\n\n\nB\n\n\nC', 'A\n\n\n\nB!\n\n\nC'],
  ['a mark of order', '\ufeffA\n\nB\n\nC\n', '\ufeffA\n\nB!\n\nC\n'],
  ['line ends', 'A\r\n\r\nB\r\n\r\nC\r\n', 'A\r\n\r\nB!\r\n\r\nC\r\n'],
])('%s around a changed block stay', (_, source, text) => {
  expect(keepUntouchedBlocks(source, ['A', 'B', 'C'])(['A', 'B!', 'C'])).toBe(text);
});

test.each([
  ['a title made plain text', '# A\nB\n', ['# A', 'B'], ['A', 'B'], 'A\n\nB\n'],
  ['an emptied point', 'A\n- b\n', ['A', '* b'], ['A', '*'], 'A\n\n*\n'],
  ['a title written on', '# A\nB\n', ['# A', 'B'], ['# A!', 'B'], '# A!\nB\n'],
])('%s does not run into its neighbour', (_, source, blocks, later, text) => {
  expect(keepUntouchedBlocks(source, blocks)(later)).toBe(text);
});

test('two lists in a row are one block to the editor', () => {
  const join = keepUntouchedBlocks('- a\n* b\n\nEnd\n', ['* a\n\n- b', 'End']);
  expect(join(['* a\n\n- b', 'End!'])).toBe('- a\n* b\n\nEnd!\n');
});

test('link definitions, which an editor does not show, are never lost', () => {
  const source = '[a][x] *b*\n\n[x]: https://a.example\n\nEnd\n';
  const blocks = ['[a](https://a.example) *b*', 'End'];
  const join = keepUntouchedBlocks(source, blocks);
  expect(join([blocks[0]!, 'End!'])).toBe(source.replace('End', 'End!'));
  expect(join(['New'])).toBe('New\n\n[x]: https://a.example\n');
});

test('a text whose blocks are not the editor’s is written in its manner, but only when it changes', () => {
  const join = keepUntouchedBlocks('One\n\nTwo\n', ['*One Two*']);
  expect(join(['*One Two*'])).toBe('One\n\nTwo\n');
  expect(join(['*One* Two'])).toBe('*One* Two\n');
});
