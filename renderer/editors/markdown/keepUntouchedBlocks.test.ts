/*
 * Joins edited blocks back into Markdown sources and compares the whole result, so that even a
 * lost blank line fails. The helper reads strings as blocks, hands them to `keepUntouchedBlocks`
 * with their source, and answers a function for the later ones. Blocks are in the editor's manner
 * and sources in a freer one, which shows whose wording each piece has.
 */
import { expect, test } from 'vitest';
import { type Block, keepUntouchedBlocks } from './keepUntouchedBlocks';

const blockOf = (text: string): Block => {
  // Each call makes new objects, so a later block is found by this comparison and not by identity.
  const content = { text, eq: (other: unknown) => (other as { text: string }).text === text };
  return { text, content };
};

/** Blocks are their texts here. */
function keepUntouched(file: string, blocks: string[], isSame = true) {
  // A constant answer: true lets the first attempt in the file's words stand, false refuses them
  // all and leaves the editor's text.
  const join = keepUntouchedBlocks(file, blocks.map(blockOf), () => isSame);
  return (later: string[]) => join(later.map(blockOf));
}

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

// `New` takes index 4, but `End`, which stood there, is still among the later blocks, so it counts
// as inserted and not as `End` changed.
test.each<[string, (blocks: string[]) => string[], string]>([
  ['nothing changed', (blocks) => blocks, SOURCE],
  ['a block changed', (blocks) => blocks.with(4, 'End!'), SOURCE.replace('End', 'End!')],
  [
    'neighbours changed',
    ([header, title, , , end]) => [header!, title!, '* one\n* 2', '| a | b |\n| - | - |\n| 1! | 2 |', end!],
    SOURCE.replace('two', '2').replace('|1|2|', '|1!|2|'),
  ],
  ['a block is new', (blocks) => blocks.toSpliced(4, 0, 'New'), SOURCE.replace('End', 'New\n\nEnd')],
  ['a block is gone', (blocks) => blocks.toSpliced(3, 1), SOURCE.replace(/\|[^E]*/, '')],
  [
    'blocks changed places',
    ([header, title, list, ...rest]) => [header!, list!, title!, ...rest],
    SOURCE.replace('Heading\n=======\n- one\n- two', '- one\n- two\n\nHeading\n======='),
  ],
])('%s', (_, change, text) => {
  expect(keepUntouched(SOURCE, BLOCKS)(change(BLOCKS))).toBe(text);
});

const LINKED = '[z]: /z\n\nA [x]\n\n[x]: /x\n[y]: /y\n\nB\n\nC\n';
// Definitions belong to the gap before the next block: `[x]` and `[y]` to that of `B`. They must
// be written once, even if `B` goes.
test.each<[string, string[], string]>([
  ['a paragraph behind them is new', ['A [x]', 'New', 'B', 'C'], LINKED.replace('B', 'New\n\nB')],
  ['the paragraph before them became a title', ['# A [x]', 'B', 'C'], LINKED.replace('A', '# A')],
  ['the paragraph before them is gone', ['B', 'C'], LINKED.replace('A [x]\n\n', '')],
  ['the paragraph behind them is gone', ['A [x]', 'C'], LINKED.replace('B\n\n', '')],
])('definitions keep their place when %s', (_, later, text) => {
  expect(keepUntouched(LINKED, ['A [x]', 'B', 'C'])(later)).toBe(text);
});

test.each([
  ['blank lines', 'A\n\n\n\nB\n\n\nC', 'A\n\n\n\nB!\n\n\nC'],
  ['a mark of order', '\ufeffA\n\nB\n\nC\n', '\ufeffA\n\nB!\n\nC\n'],
  ['line ends', 'A\r\n\r\nB\r\n\nC\n', 'A\r\n\r\nB!\r\n\nC\n'],
])('%s around a changed block stay', (_, source, text) => {
  expect(keepUntouched(source, ['A', 'B', 'C'])(['A', 'B!', 'C'])).toBe(text);
});

// `# A` and `A` are of different kinds, so the second counts as new and gets an empty line behind
// it; `# A!` is still a title and keeps its single line break.
test.each([
  ['a title made plain text', '# A\nB\n', ['# A', 'B'], ['A', 'B'], 'A\n\nB\n'],
  ['an emptied point', 'A\n- b\n', ['A', '* b'], ['A', '*'], 'A\n\n*\n'],
  ['a title written on', '# A\nB\n', ['# A', 'B'], ['# A!', 'B'], '# A!\nB\n'],
  ['code that was cut off', '```\nA', ['```\nA\n```'], ['```\nA\n```', 'B'], '```\nA\n```\n\nB\n'],
])('%s does not run into its neighbour', (_, source, blocks, later, text) => {
  expect(keepUntouched(source, blocks)(later)).toBe(text);
});

test('the head of a table keeps as many columns as the line under it', () => {
  const join = keepUntouched('|a|\n|-|\n|b|c|\n', ['| a | |\n| - | - |\n| b | c |']);
  expect(join(['| A | |\n| - | - |\n| b | c |'])).toBe('| A | |\n| - | - |\n|b|c|\n');
});

test('two lists in a row are one block to the editor', () => {
  // The parser sees two lists here. Unless they are merged, three places would face two blocks,
  // and nothing of the file's wording could be kept.
  const join = keepUntouched('- a\n* b\n\nEnd\n', ['* a\n\n- b', 'End']);
  expect(join(['* a\n\n- b', 'End!'])).toBe('- a\n* b\n\nEnd!\n');
});

test('link definitions, which an editor does not show, are never lost', () => {
  const source = '[a][x] *b*\n\n[x]: https://a.example\n\nEnd\n';
  const blocks = ['[a](https://a.example) *b*', 'End'];
  const join = keepUntouched(source, blocks);
  expect(join([blocks[0]!, 'End!'])).toBe(source.replace('End', 'End!'));
  // The definition stood in the gap before `End` and went with it, so it is put back at the end.
  expect(join(['New'])).toBe('New\n\n[x]: https://a.example\n');
});

test('a text whose blocks are not the editor’s is written in its manner, but only when it changes', () => {
  // Two paragraphs face one block, so no text can be matched to it.
  const join = keepUntouched('One\n\nTwo\n', ['*One Two*']);
  expect(join(['*One Two*'])).toBe('One\n\nTwo\n');
  expect(join(['*One* Two'])).toBe('*One* Two\n');
});

test('a change is written in the editor’s manner where the file’s own would say something else', () => {
  const join = keepUntouched('- a\n- b\n', ['* a\n* b'], false);
  expect(join(['* a\n* b\n* c'])).toBe('* a\n* b\n* c\n');
});
