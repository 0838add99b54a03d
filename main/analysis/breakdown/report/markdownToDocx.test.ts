/*
 * Makes a Word file, unzips it and compares the bare text of its paragraphs.
 */
import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { markdownToDocx } from './markdownToDocx';

test('footnotes stand at the end, in the order of the text, each once', async () => {
  // The text names b first, so it is 1 and a is 2; c turns up only inside the note of b and
  // becomes 3.
  const markdown =
    'Sea[^b], sky[^a] and sea[^b].\n\n[^a]: Blue.\n[^b]: Deep[^c].\n\n> [^c]: Nobody knows how deep.\n\nAfter.';
  const document = await markdownToDocx(markdown, { loadImage: async () => undefined });
  const xml = new TextDecoder().decode(unzipSync(document)['word/document.xml']);
  const lines = xml.split('</w:p>').map((line) => line.replace(/<[^>]+>/g, ''));
  expect(lines.filter(Boolean)).toEqual([
    'Sea1, sky2 and sea1.',
    'After.',
    '1. Deep3.',
    '2. Blue.',
    '3. Nobody knows how deep.',
  ]);
});
