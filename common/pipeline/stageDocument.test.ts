/*
 * Checks that headers and whole documents survive writing and reading, and how hand-written,
 * imported and barely begun documents are understood. Most cases go through both directions, so a
 * change to the writer or the reader alone tends to fail here.
 */
import { expect, test } from 'vitest';
import {
  changeStageDocument,
  composeStageDocument,
  isBegunDocument,
  parseFrontmatterYaml,
  parseStageDocument,
  serializeFrontmatterYaml,
} from '.';

test.each([
  'plain',
  'at 10:30 #1',
  'She said "yes"',
  `it's`,
  'C:\\temp\\new.png: a "path"',
  'two\nlines',
  ['a, b', 'say "c"'],
  [],
  12.5,
  true,
])('the header value %j is read back as it was saved', (value) => {
  // Text with a colon, quote, "#", "[" or line break is written as a JSON string, which keeps
  // "two\nlines" on one header line.
  expect(parseFrontmatterYaml(serializeFrontmatterYaml({ value }))).toEqual({ value });
});

test('headers written by hand', () => {
  // The later "a" wins. The list is no JSON because of its bare word, so it is split at commas.
  // "C:\my" has an escape that JSON refuses, so only its quotes go.
  const header = `# note\nno colon\n a : 'x' \nb: [one, "two", 'three']\nc: "true"\nd: "C:\\my"\na: last\n`;
  expect(parseFrontmatterYaml(header)).toEqual({
    a: 'last',
    b: ['one', 'two', 'three'],
    c: true,
    d: 'C:\\my',
  });
  // Only undefined and null count as no value; zero is written.
  expect(serializeFrontmatterYaml({ a: undefined, b: null, c: 0 })).toBe('c: 0');
});

test('a document without a header is an imported one', () => {
  expect(parseStageDocument('\n# Hi\n', 'now')).toEqual({
    frontmatter: { stage: 'unknown', status: 'unknown', source: 'imported', updatedAt: 'now' },
    content: '# Hi',
    raw: '\n# Hi\n',
  });
});

test('the first paragraph keeps the two wide blanks it begins with', () => {
  expect(parseStageDocument(composeStageDocument({}, '\n　　从前 ')).content).toBe('　　从前');
});

test('a byte order mark hides no header, and stays', () => {
  const document = parseStageDocument('\uFEFF---\nstage: script\n---\nA');
  expect(document).toMatchObject({ frontmatter: { stage: 'script' }, content: 'A' });
  // The new key goes after the existing header lines, and the body is set off by one blank line.
  expect(changeStageDocument(document, { status: 'stale' })).toBe(
    '\uFEFF---\nstage: script\nstatus: stale\n---\n\nA\n',
  );
});

test.each([
  ['', false],
  ['# EP02\n\n', false],
  ['---\nstage: script\nstatus: stale\n---\n\n# EP02\n', false],
  ['# EP02\n\n林晚推门。', true],
  ['---\n林晚推门。\n---\n', true],
])('whether somebody has begun to write %j: %s', (text, isBegun) => {
  // The last case looks like a header, but its line has no key and colon, so it counts as text.
  expect(isBegunDocument(text)).toBe(isBegun);
});

test('a composed document has one form and reads back', () => {
  const header = { stage: 'script', status: 'ready', affects: ['storyboard'], inputHash: '' };
  const text = composeStageDocument(header, '\n\n# Hi\n\n---\n\nmore \n\n');
  expect(text).toBe(
    '---\nstage: script\nstatus: ready\naffects: ["storyboard"]\ninputHash: \n---\n\n# Hi\n\n---\n\nmore\n',
  );
  // The header ends at the first closing dashes, so those in the body stay there. Windows line
  // breaks are trimmed from header values but kept inside the body.
  const { frontmatter, content } = parseStageDocument(text.replaceAll('\n', '\r\n'), 'now');
  expect(frontmatter).toEqual({
    stage: 'script',
    status: 'ready',
    source: 'generated',
    updatedAt: 'now',
    affects: ['storyboard'],
  });
  expect(content).toBe('# Hi\r\n\r\n---\r\n\r\nmore');
});
