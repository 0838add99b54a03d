/*
 * Checks the range parser with a table of headers, and the answers with a real file of ten bytes
 * in a fresh temporary folder. Streams are read to their end, so that the bytes sent are compared
 * as well as the headers.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { createLocalFileResponse, parseByteRange } from './createLocalFileResponse';

test.each([
  ['bytes=0-', 1000, '0-999'],
  ['bytes=-200', 1000, '800-999'],
  ['bytes=-2000', 1000, '0-999'],
  ['bytes=500-9999', 1000, '500-999'],
  ['bytes=1000-', 1000, undefined],
  ['bytes=5-2', 1000, undefined],
  ['bytes=-0', 1000, undefined],
  ['bytes=-', 1000, undefined],
  ['bytes=0-1,5-6', 1000, undefined],
  ['items=0-5', 1000, undefined],
  ['bytes=0-', 0, undefined],
])('range %s of %i bytes', (header, size, expected) => {
  const range = parseByteRange(header, size);
  // A refused header gives undefined, which && passes on unformatted to match the table.
  expect(range && `${range.start}-${range.end}`).toBe(expected);
});

test('a file is answered whole, in part, and not beyond its end', async () => {
  // The extension in capitals shows that the type is looked up regardless of case.
  const file = join(mkdtempSync(join(tmpdir(), 'answer-')), 'clip.MP4');
  writeFileSync(file, '0123456789');
  const whole = await createLocalFileResponse({ headers: {} }, file);
  expect([whole.status, whole.headers['Content-Type'], await text(whole.body as never)]).toEqual([
    200,
    'video/mp4',
    '0123456789',
  ]);
  const part = await createLocalFileResponse({ headers: { range: 'bytes=2-4' } }, file);
  expect([part.status, part.headers['Content-Range'], await text(part.body as never)]).toEqual([
    206,
    'bytes 2-4/10',
    '234',
  ]);
  // Ten bytes end at position 9, so 10 is the first start that is refused.
  const beyond = await createLocalFileResponse({ headers: { range: 'bytes=10-' } }, file);
  expect([beyond.status, beyond.headers['Content-Range']]).toEqual([416, 'bytes */10']);
  await expect(createLocalFileResponse({ headers: {} }, `${file}.gone`)).rejects.toThrow(/ENOENT/);
});
