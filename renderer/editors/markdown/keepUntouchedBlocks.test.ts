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

test('a text whose blocks are not the editor’s is written in its manner, but only when it changes', () => {
  const source = '[a][x] *b*\n\n[x]: https://a.example\n';
  const join = keepUntouchedBlocks(source, ['[a](https://a.example) *b*']);
  expect(join(['[a](https://a.example) *b*'])).toBe(source);
  expect(join(['[a](https://a.example) *c*'])).toBe('[a](https://a.example) *c*\n');
});
