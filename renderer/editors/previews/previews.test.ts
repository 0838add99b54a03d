// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { documentKind, documentMimeType } from './documentKinds';
import { parseCsv } from './parseCsv';
import { parseSrt } from './parseSrt';
import { chooseExport } from './useExports';
import { writeCell } from './writeCell';

test('subtitles: the readable entries, in their order', () => {
  // The second block has no number and the third no text, so only 1 and 4 are left. The first has
  // a comma in its times and Windows line ends inside; both must be evened out.
  const file = [
    '1\r\n00:00:01,000 --> 00:00:02,500\r\n你好\r\n灯塔',
    'abc\n00:00:03,000 --> 00:00:04,000\nno number',
    '3\n00:00:05.000-->00:00:06.000\n',
    '4\n00:00:07.000-->00:00:08.000\nlast',
  ];
  expect(parseSrt(file.join('\r\n\r\n'))).toEqual([
    { index: 1, startTime: '00:00:01.000', endTime: '00:00:02.500', text: '你好\n灯塔' },
    { index: 4, startTime: '00:00:07.000', endTime: '00:00:08.000', text: 'last' },
  ]);
});

// An empty last row is dropped, but only that one: ",\n" keeps its row of two empty cells, while
// an empty text gives no rows at all.
test.each([
  [
    'a,b\r\n1,"x, ""y""\n z"\r\n',
    [
      ['a', 'b'],
      ['1', 'x, "y"\n z'],
    ],
  ],
  [',\n', [['', '']]],
  ['', []],
])('CSV %j', (text, rows) => {
  expect(parseCsv(text)).toEqual(rows);
});

// Midnight drops the time of a date, and 15:29:59.999 is rounded up to the minute. The day from
// which spreadsheets count stands for a time without a date.
test.each([
  [new Date('2024-01-15T00:00:00Z'), '2024-01-15'],
  [new Date('2024-01-15T15:29:59.999Z'), '2024-01-15 15:30'],
  [new Date('1899-12-30T15:30:05Z'), '15:30:05'],
  [new Date('1899-12-30T00:00:00Z'), '00:00'],
  [0.1 + 0.2, '0.3'],
  [null, ''],
])('the cell %s reads %s', (cell, text) => {
  expect(writeCell(cell)).toBe(text);
});

test('the kind of a document: by its type, else by its name', () => {
  expect(documentMimeType('REPORT.PDF')).toBe('application/pdf');
  expect(documentMimeType('a.numbers')).toBe('application/octet-stream');
  // The type found for the name leads back to the same extension. The general type below is not in
  // the table, so there the name decides.
  expect(documentKind(documentMimeType('a.PPTX'), 'a.PPTX')).toBe('pptx');
  expect(documentKind('application/octet-stream', 'a.numbers')).toBe('numbers');
});

test.each([
  [['clip.mov', 'final.mp4'], 'final.mp4'],
  [['final.webm', 'final.mp4'], 'final.webm'],
  [['notes.txt', 'B.MP4', 'a.mov'], 'B.MP4'],
  [['final-sequence', 'notes.txt'], undefined],
])('of %j, the newest first, the preview plays %s', (names, chosen) => {
  // The first name gets day 9, the next day 8, so each list runs from the newest to the oldest.
  const entries = names.map((name, at) => ({
    name,
    path: `/p/exports/${name}`,
    isDirectory: name === 'final-sequence',
    size: 1,
    createdAt: '',
    updatedAt: `2027-01-0${9 - at}T00:00:00Z`,
  }));
  expect(chooseExport(entries)?.name).toBe(chosen);
  // Nothing stands in for one that can't be played, unless it once had its place.
  expect(chooseExport(entries, `/p/exports/${chosen}`)?.name).toBe(chosen);
  // Copied from the first entry, it has the same time and is no newer. It must come back as the
  // very same object, even where it is the only film and its own path is the one passed along.
  const kept = { ...entries[0]!, isDirectory: false, name: 'film 2.mp4', path: '/p/exports/film 2.mp4' };
  expect(chooseExport([...entries, kept], `/p/exports/${chosen ?? kept.name}`)).toBe(kept);
});
