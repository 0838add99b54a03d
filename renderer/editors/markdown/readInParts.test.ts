/*
 * Reads long texts once in parts and once whole, and expects the same tree from both. Positions
 * are compared too, so a part whose lines or offsets are not moved by what stands before it fails.
 */
import remarkFrontmatter from 'remark-frontmatter';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import { unified } from 'unified';
import { expect, test } from 'vitest';
import { readInParts } from './readInParts';

const reader = unified().use(remarkParse).use(remarkGfm).use(remarkFrontmatter);
/**
 * 19 letters a hundred times and two line breaks make 1902, so three pages exceed the 4000 that a
 * part needs before a cut.
 */
const PAGE = `${'夜里起了雾，**灯塔**的光扫过海面。'.repeat(100)}\n\n`;

test.each([
  ['titles and lists', '## Fog\n\n- one\n\n- two\n  - three\n\nWords\n\n1. one\n2. two\n\n# End\n\n', true],
  ['a table and a quote', '| a | b |\n| - | - |\n| 1 | 2 |\n\n> one\n>\n> two\n\n    code\n\n', true],
  ['closed code', '~~~~\n~~~\n\n# no title\n~~~~\n\n', true],
  ['code that never ends', '````\n```\n\n', true],
  ['code in an item', '- ```\n  one\n\n', true],
  ['a link explained at the end', '[fog][1]\n\n', false, '[1]: https://example.com\n'],
  ['a note', 'Fog[^1]\n\n', false, '[^1]: Or mist\n'],
  ['a comment over several blocks', '<!-- one\n\ntwo\n\n', false, '-->\n\nEnd\n'],
])('%s in a long text say the same in parts', (_, markdown, isCut, end = '') => {
  // The header holds an empty line and a title of its own, where no cut may fall. Three rounds
  // leave room for several cuts.
  const text = `\ufeff---\ntitle: Fog\n\n# ${PAGE.repeat(3)}stage: script\n---\n\n${`${PAGE}${PAGE}${PAGE}${markdown}`.repeat(3)}${end}`;
  const read: string[] = [];
  const inParts = readInParts(text, (part) => {
    read.push(part);
    return reader.parse(part);
  });
  expect(inParts.children).toEqual(reader.parse(text).children);
  expect(read.includes(text)).toBe(!isCut);
});

test('a line on top that no other one follows begins no header', () => {
  const read = (text: string) =>
    readInParts(text, (part) => reader.parse(part)).children.map(({ type }) => type);
  // Too short to be cut, so the header is settled before that.
  expect(read('\ufeff---\n\n- fog\n')).toEqual(['thematicBreak', 'list']);
  expect(read('---\ntitle: fog\n---\n')).toEqual(['yaml']);
});
