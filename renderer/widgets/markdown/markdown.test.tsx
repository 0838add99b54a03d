// @vitest-environment happy-dom
import { act } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import ReactMarkdown from 'react-markdown';
import { expect, test, vi } from 'vitest';
import { MARKDOWN_DIALECT } from '../../../platform/markdown';
import { renderForTest } from '../../renderForTest';
import { cutSections } from './cutSections';
import { MarkdownView } from './MarkdownView';
import { closeOpenMarks, splitMarkdown } from './markdownBlocks';

/**
 * Reads what lies inside the `tl-markdown` box, so expected strings hold the drawn blocks without
 * the box itself. The HTML is taken before the page is closed.
 */
async function draw(content: string, props: Partial<Parameters<typeof MarkdownView>[0]> = {}) {
  const page = await renderForTest(<MarkdownView content={content} {...props} />);
  const html = page.container.querySelector('.tl-markdown')!.innerHTML;
  await page.close();
  return html;
}

// The last two cases end as plain words because `toSafeAddress` answers with an empty string: the
// link then becomes a span around its words, the picture a span with its alt text. `http:` would
// do for a link, but not for a picture.
test.each([
  ['bold beside Chinese', '**重点：**内容', '<p><strong>重点：</strong>内容</p>'],
  ['lines stay lines', '景别：特写\n时长：3~5 秒，10~15 秒', '<p>景别：特写<br>\n时长：3~5 秒，10~15 秒</p>'],
  ['HTML is read, not drawn', '<b onclick="x()">a</b>', '<p>&lt;b onclick="x()"&gt;a&lt;/b&gt;</p>'],
  ['a script is no link', '[a](javascript:alert(1))', '<p><span>a</span></p>'],
  ['a picture from a plain web address', '![地图](http://example.com/a.png)', '<p><span>地图</span></p>'],
])('%s', async (_, markdown, html) => {
  expect(await draw(markdown)).toBe(html);
});

test('an address ends where Chinese goes on, and opens outside', async () => {
  const html = await draw('见https://example.com/a，第二节。');
  expect(html).toContain('href="https://example.com/a"');
  expect(html).toContain('target="_blank"');
  expect(html).toContain('</a>，第二节。');
});

// `assets/a.png` becomes a `projectfile:` address, which the picture rule lets through. `b.png`
// becomes a `file:` address, which the rule empties although the caller gave it, so only its alt
// text is left.
test('what a caller makes of an address is held to the rules too', async () => {
  const toProject = (address: string) =>
    address.startsWith('assets/') ? `projectfile://p1/${address}` : 'file:///etc/passwd';
  const html = await draw('![a](assets/a.png) ![b](b.png)', { urlTransform: toProject });
  expect(html).toContain('/~projectfile/p1/assets/a.png');
  expect(html).not.toContain('passwd');
});

test('a growing text reads only its last block again, and looks in the end like one read at once', async () => {
  // Six blocks: heading, paragraph, list, code, table and last paragraph. The blank lines between
  // the points and inside the code must not count as ends of a block.
  const text =
    '# 标题\n\n段落**一**\n\n1. a\n\n2. b\n\n```js\nconst a = 1;\n\n# no heading\n```\n\n| 镜 | 秒 |\n| - | - |\n| 1 | 3 |\n\n完。';
  let blocks = splitMarkdown('');
  // Each result goes into the next call, so every prefix of the text is once the state from which
  // the reading goes on.
  for (let end = 1; end <= text.length; end += 1) blocks = splitMarkdown(text.slice(0, end), blocks);
  expect(blocks.blocks.join('')).toBe(text);
  expect(blocks.blocks).toHaveLength(6);
  expect(splitMarkdown(text).blocks).toEqual(blocks.blocks);

  const page = await renderForTest(<MarkdownView content={text.slice(0, 20)} isAnimating />);
  await page.close();
  const grown = await renderForTest(<MarkdownView content={text} isAnimating />);
  const whole = await draw(text);
  // Line breaks are left out on both sides: blocks drawn one by one lack those that stand between
  // the blocks of a single document.
  expect(grown.container.querySelector('.tl-markdown')!.innerHTML.replaceAll('\n', '')).toBe(
    whole.replaceAll('\n', ''),
  );
  await act(async () => {});
  await grown.close();
});

// The new text does not start with what the earlier result holds as finished, so that result is
// dropped and none of its blocks stay.
test('another text in the same place begins anew', () => {
  expect(splitMarkdown('另一条', splitMarkdown('一\n\n二\n\n三')).blocks).toEqual(['另一条']);
});

// Marks that are open get closed or taken away, and a table stays hidden until it has a row with
// content. Stars inside open code are left as they are.
test.each([
  ['**粗', '**粗**'],
  ['词 **', '词 '],
  ['词 **粗*', '词 **粗**'],
  ['用 `read', '用 `read`'],
  ['见[来源](https://exam', '见来源'],
  ['见 [来', '见 来'],
  ['![图](https://exam', ''],
  ['第一行\n-', '第一行'],
  ['| 镜 | 秒 |\n| --', ''],
  ['| 镜 | 秒 |\n| - | - |\n| 1', '| 镜 | 秒 |\n| - | - |\n| 1'],
  ['```js\nconst a = "**";', '```js\nconst a = "**";'],
  ['完整的 **句子**。', '完整的 **句子**。'],
])('while it is written, %j looks like %j', (block, shown) => {
  expect(closeOpenMarks(block)).toBe(shown);
});

/**
 * Holds the places where a cut would change the meaning: code inside a list, blank lines and a "#"
 * inside a fence, and a list that starts at 3.
 */
const SCENE =
  '## 一场\n\n灯塔，**浪**。\n\n- 一\n\n  ```js\n  a\n\n  b\n  ```\n\n- 二\n\n~~~\na\n\n# b\n~~~\n\n| 镜 |\n| - |\n| 1 |\n\n> 问\n\n3. 三\n\n4. 四\n\n';

test('the parts of a long text say together what it says in one', async () => {
  const text = SCENE.repeat(200);
  const sections = cutSections(text);
  expect(sections.length).toBeGreaterThan(3);
  expect(sections.join('')).toBe(text);
  const parts: string[] = [];
  for (const section of sections) parts.push(await draw(section));
  const whole = renderToStaticMarkup(<ReactMarkdown remarkPlugins={MARKDOWN_DIALECT}>{text}</ReactMarkdown>);
  // The boxes around tables are only in the drawn parts, and static markup writes `<br/>` where
  // the DOM writes `<br>`; both differences are evened out before comparing.
  const plain = (html: string) => html.replace(/<\/?div[^>]*>|\n/g, '').replaceAll('<br/>', '<br>');
  expect(plain(parts.join(''))).toBe(plain(whole));
});

test.each(['[1]: https://example.com', '<!-- for\n\nnobody -->'])(
  'a long text with %j is not cut',
  (part) => {
    // About 30,000 characters: long enough to be cut between blocks, and short enough for a note
    // or an open comment to hold it together.
    expect(cutSections(`${part}\n\n${'字\n\n'.repeat(10_000)}`)).toHaveLength(1);
  },
);

/** How long a text is decides, not of how many parts it is, and those take long to draw. */
const WORDS = 'of some length '.repeat(8);
/**
 * Whole rows only, rounded up, so the text has at least `length` characters. The default lies
 * above `LONG_TEXT`, from where single blocks are cut too.
 */
const rows = (row: string, length = 55_000) => row.repeat(Math.ceil(length / row.length));
test.each([
  ['a paragraph in one line', rows('One piece of a **reply**. ')],
  ['a paragraph of many lines', rows(`景别：特写 ${WORDS}\n`)],
  ['a table', `| a | b |\n| - | - |\n${rows(`| one | **two** ${WORDS}|\n`)}`],
  ['code', `See:\n\n\`\`\`js\n${rows('const a = 1;\n\n')}\`\`\`\n\nDone.`],
  ['code that never ends', `\`\`\`js\n${rows('# no heading\n')}`],
  ['a list', rows(`- a **point** ${WORDS}\n`)],
  ['a list with blank lines', rows(`- a point\n\n  and more ${WORDS}\n\n`)],
])('%s without end is read in parts, also while it grows', async (_, text) => {
  // A table that is cut repeats its head in each part, so heads are left out before the words are
  // compared.
  const words = (html: string) => html.replace(/<thead>.*?<\/thead>|<[^>]*>|\s/gs, '');
  const whole = words(
    renderToStaticMarkup(<ReactMarkdown remarkPlugins={MARKDOWN_DIALECT}>{text}</ReactMarkdown>),
  );
  let grown = splitMarkdown('');
  // The first step stays below `LONG_TEXT` and the second passes it, so a block that was kept
  // whole must be cut while it grows.
  for (const end of [40_000, 51_000, text.length]) grown = splitMarkdown(text.slice(0, end), grown);
  for (const parts of [cutSections(text), grown.blocks]) {
    // A table may reach 12,000 characters before it is cut; the rest is room for its repeated head
    // and one more row.
    expect(Math.max(...parts.map(({ length }) => length))).toBeLessThan(14_000);
    const drawn = parts.map((part) =>
      renderToStaticMarkup(<ReactMarkdown remarkPlugins={MARKDOWN_DIALECT}>{part}</ReactMarkdown>),
    );
    // Comparing first keeps a failure from printing both texts in full.
    expect(words(drawn.join('')) === whole).toBe(true);
  }
});

test.each([
  ['a list', rows(`1. a point ${WORDS}\n`, 40_000)],
  ['one line', rows('灯塔下，**海浪**。', 40_000)],
  ['code', `\`\`\`js\n${rows('const a = 1;\n\n', 40_000)}\`\`\``],
])('%s of an ordinary length stays in one piece', async (_, text) => {
  expect(cutSections(text)).toHaveLength(1);
  expect(splitMarkdown(text.slice(0, -9), splitMarkdown(text.slice(0, 30_000))).blocks).toHaveLength(1);
  expect(await draw(text)).not.toContain('chapter');
});

// A row has 19 characters, so the first cut comes at 2014, after 106 points. The written "1" of
// the next is replaced by the number counted so far, and the second part begins with "107.".
test('the points of a list that is cut go on counting, whatever number stands before them', () => {
  const text = rows('1. a point\ngoes on\n');
  let count = 0;
  for (const part of cutSections(text)) {
    expect(part.startsWith(`${count + 1}. a point`)).toBe(true);
    count += part.match(/a point/g)!.length;
  }
});

test('of a long reply its end is there at once, and soon the rest', async () => {
  // Only `setTimeout` is replaced, as `useTurn` waits with it between two turns; until the clock
  // is moved, the distant chapters stay undrawn.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const text = Array.from({ length: 3000 }, (_, at) => `第 ${at} 段。`).join('\n\n');
  // A finished text gets its blocks from `cutSections`, a growing one from `splitMarkdown`; the
  // order of drawing must hold for both.
  for (const isAnimating of [false, true]) {
    const page = await renderForTest(
      <MarkdownView content={text} readFrom="end" isAnimating={isAnimating} />,
    );
    const shown = () => page.container.textContent ?? '';
    expect(shown()).toContain('第 2999 段');
    expect(shown()).not.toContain('第 0 段');
    // A turn takes 10 ms and draws one waiting section, so a second is ample for the few there
    // are.
    await act(async () => void (await vi.advanceTimersByTimeAsync(1000)));
    expect(shown()).toContain('第 0 段');
    await page.close();
  }
  vi.useRealTimers();
});
