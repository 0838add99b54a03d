/*
 * Checks the script parser directly, and the script, PDF and deck handlers by asking them over
 * IPC. Finished files are read back with other tools than those that laid them out: pdfjs gives
 * text and positions, fontkit the outlines of the embedded font, fflate the XML of the deck. The
 * setup runs once, so the tests share one home folder, one set of handlers and the project `p`.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import fontkit from '@pdf-lib/fontkit';
import { strFromU8, unzipSync } from 'fflate';
import { decodePDFRawStream, PDFDocument, PDFRawStream } from 'pdf-lib';
import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs';
import { beforeAll, describe, expect, test, vi } from 'vitest';
import type { DeliverableScript } from '../../../common/generation';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { useFreshHome } from '../../../tests/projects';
import { parseScript } from './parseScript';
import { registerGeneratorHandlers } from './registerGeneratorHandlers';

let home: string;
beforeAll(() => {
  home = useFreshHome();
  vi.spyOn(console, 'error').mockReturnValue();
  registerGeneratorHandlers();
});

const parse = (content: string) => parseScript([{ role: 'assistant', content }]);
/**
 * An expected section. `imagePrompt` equals the narration because the parser falls back to it
 * where none is given, and by default the narration is also the single bullet.
 */
const section = (title: string, narration: string, slideContent = [narration]) => ({
  title,
  narration,
  imagePrompt: narration,
  slideContent,
});

describe('a script is read from a chat', () => {
  // The padded title must come out trimmed. In the first section the text is split at line ends
  // and then after sentences, so "* Stop? Wait" gives two bullets. The second has neither title
  // nor slide content: it is named by its position and takes its bullets from the narration.
  const json = JSON.stringify({
    title: ' Film ',
    sections: [
      { title: 'A', narration: 'One. Two!', slideContent: '- Go.\n* Stop? Wait' },
      { narration: 'One. Two!' },
    ],
  });
  const film: DeliverableScript = {
    title: 'Film',
    sections: [
      section('A', 'One. Two!', ['Go.', 'Stop?', 'Wait']),
      section('Section 2', 'One. Two!', ['One.', 'Two!']),
    ],
  };
  // The narration joins the lines of a block and keeps the dash, "- a door opens", while the
  // bullets lose it. The number in "1. Opening" goes along with the heading marks.
  const text = '# My Film\n\n## 1. Opening\n- a door\nopens\n\n## Ending\nIt closes.';

  // A lone paragraph serves twice, as title and as section. An empty list is valid JSON with
  // neither title nor sections, so it yields an empty script, not an error.
  test.each<[string, string, DeliverableScript]>([
    ['JSON', json, film],
    ['JSON in a fence', `Here it is:\n\`\`\`JSON\n${json}\n\`\`\`\nEnjoy!`, film],
    [
      'paragraphs',
      text,
      {
        title: 'My Film',
        sections: [
          section('Opening', '- a door opens', ['a door', 'opens']),
          section('Ending', 'It closes.'),
        ],
      },
    ],
    [
      'one paragraph',
      'A door.\nIt opens.',
      {
        title: 'A door.',
        sections: [section('Section 1', 'A door. It opens.', ['A door.', 'It opens.'])],
      },
    ],
    ['a list', '[]', { title: 'Untitled Script', sections: [] }],
  ])('as %s', (_, content, script) => {
    expect(parse(content)).toEqual(script);
  });

  test('the last that an assistant wrote', async () => {
    // The blank reply and the user's message are both passed over, which leaves "Newer" as the
    // last script.
    const messages = [
      { role: 'assistant', content: json },
      { role: 'assistant', content: 'Newer' },
      { role: 'assistant', content: ' ' },
      { role: 'user', content: 'Thanks' },
    ];
    const chats = join(home, '.tessaloom', 'chats');
    await mkdir(chats, { recursive: true });
    await writeFile(join(chats, 'p.json'), JSON.stringify({ messages }));
    expect((await dataOf(ask('generator:script', { projectId: 'p' }))).title).toBe('Newer');
    // No chat file was written for `q`, so reading it fails and the failure comes back as an
    // answer.
    expect(await ask('generator:script', { projectId: 'q' })).toMatchObject({ success: false });
    expect(() => parseScript(messages.slice(3))).toThrow('No assistant script found in chat history');
    // `null` is valid JSON, so it is refused as such and not read as a paragraph.
    expect(() => parse('null')).toThrow('Script JSON must be an object');
  });
});

/** What the reader needs and Node.js 20 lacks. */
Object.assign(Promise, {
  withResolvers() {
    let settle = {};
    // The executor runs at once, so `settle` already holds both functions when it is spread into
    // the result.
    const promise = new Promise((resolve, reject) => {
      settle = { resolve, reject };
    });
    return { promise, ...settle };
  },
});

/**
 * The text items of each page, with their positions. Items without a string and those of mere
 * white space are dropped.
 */
async function readPdf(file: string) {
  const pdf = await getDocument({ data: new Uint8Array(await readFile(file)), verbosity: 0 }).promise;
  const pages = [];
  // pdfjs counts pages from 1.
  for (let number = 1; number <= pdf.numPages; number++) {
    const { items } = await (await pdf.getPage(number)).getTextContent();
    pages.push(items.flatMap((item) => ('str' in item && item.str.trim() ? [item] : [])));
  }
  return pages;
}

test.each([
  ['Chinese', '春天来了，我们去公园看樱花。', 30],
  ['English', 'The spring is here and we look at the blossoms. ', 60],
  ['one endless word', 'abcdefgh', 300],
])('a long narration in %s stays on the pages of its PDF, and none of it is lost', async (_, text, times) => {
  const narration = text.repeat(times);
  const script = { title: 'Spring Sale 2025!', sections: [section('Opening', narration), section('', '')] };
  const { path } = await dataOf(ask('generator:pdf', { projectId: 'p', script }));
  // The exclamation mark turns into a hyphen that is then cut off the end; the 13 digits are the
  // time in milliseconds.
  expect(path).toMatch(/\/p\/assets\/spring-sale-2025-\d{13}\.pdf$/);
  const pages = await readPdf(path);
  for (const { transform, width } of pages.flat()) {
    // The last two of the six numbers of a transform are the position of the item, measured from
    // the bottom left.
    const [x, y] = transform.slice(4);
    // The page is 842 points wide with margins of 56, so a bound of 50 leaves 6 points of play for
    // differences in measuring.
    expect(x + width).toBeLessThanOrEqual(842 - 50);
    expect(y).toBeGreaterThan(50);
  }
  const said = pages
    .flat()
    .map(({ str }) => str)
    .join('')
    .replace(/\s/g, '');
  expect(said).toBe(
    `SpringSale2025!Opening${narration}SpringSale2025!Section2Nonarrationprovided.`.replace(/\s/g, ''),
  );
});

test('a PDF brings the shapes of all its characters along', async () => {
  const title = '樱花：ひらがな “龘” 2025';
  const { path } = await dataOf(
    ask('generator:pdf', { projectId: 'p', script: { title, sections: [section('', '春天来了')] } }),
  );
  const pdf = await PDFDocument.load(await readFile(path));
  const streams = pdf.context
    .enumerateIndirectObjects()
    .flatMap(([, object]) => (object instanceof PDFRawStream ? [decodePDFRawStream(object).decode()] : []));
  // Among the decoded streams, the font is the one that begins with the version number of a
  // TrueType file.
  const font = fontkit.create(streams.find((bytes) => Buffer.from(bytes).readUInt32BE() === 0x00_01_00_00)!);
  // An empty path means a glyph without an outline. Only the space may have none, so it is left
  // out.
  const shapeless = [...`${title}Section1春天来了`].filter(
    (sign) => sign !== ' ' && font.glyphForCodePoint(sign.codePointAt(0)!).path.toSVG() === '',
  );
  expect(shapeless).toEqual([]);
});

test('a deck has a slide for each section, and opens whatever its texts hold', async () => {
  // The vertical tab may not occur in XML, the blank bullet must vanish, and the second section
  // has nothing but its position to show.
  const script = {
    title: '垂直 vertical',
    sections: [section('A & B', 'Said\u000b so', ['One', ' ']), section('', '', [])],
  };
  const { path } = await dataOf(ask('generator:ppt', { projectId: 'p', script }));
  expect(path).toMatch(/\/vertical-\d{13}\.pptx$/);
  const parts = unzipSync(await readFile(path));
  const read = (name: string) => strFromU8(parts[`ppt/${name}.xml`]!);
  // The word "vertical" in the file name makes the deck portrait: 5.625 by 10 inches, at 914400
  // units to the inch.
  expect(read('presentation')).toContain('<p:sldSz cx="5143500" cy="9144000"');
  const textsOf = (name: string) => [...read(name).matchAll(/<a:t>(.*?)<\/a:t>/g)].map(([, text]) => text);
  // Texts come in the order in which they were added: script title, section title, bullets,
  // narration. The ampersand is still escaped because the XML is matched raw.
  expect(textsOf('slides/slide1')).toEqual(['垂直 vertical', 'A &amp; B', 'One', 'Said so']);
  expect(textsOf('slides/slide2')).toEqual(['垂直 vertical', 'Section 2', 'Overview pending']);
  expect(Object.keys(parts).filter((name) => /slides\/slide\d+\.xml$/.test(name))).toHaveLength(2);
});

test.each([['..'], ['a/b'], ['a\\b']])('a project called %j is none', async (projectId) => {
  const script = { title: 'T', sections: [] };
  // The script passes the schema, so it is the id that the PDF and PPT handlers refuse.
  for (const answer of [
    ask('generator:script', { projectId }),
    ask('generator:pdf', { projectId, script }),
    ask('generator:ppt', { projectId, script }),
  ]) {
    expect(await answer).toMatchObject({ success: false, error: `Invalid projectId: ${projectId}` });
  }
});
