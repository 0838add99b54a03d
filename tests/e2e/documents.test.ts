/*
 * Works on a project's documents and assets as a user would, and checks that text survives
 * reloads, restarts and a crash, that saving leaves the rest of a file alone, and that files of
 * many kinds can be looked at. Everything runs on one home folder with two projects, Harbour for
 * writing and Lighthouse for viewing. The tests build on each other: the first renames Harbour to
 * Old, later ones open it by that name, and documents stay open from one test to the next.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { PDFDocument } from 'pdf-lib';
import pptxgen from 'pptxgenjs';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { clip, picture, tone } from '../doubles/media';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

/**
 * Made once and kept over restarts, so that a new studio finds the documents and drafts of the one
 * before.
 */
const home = mkdtempSync(join(tmpdir(), 'studio-'));
let harbour: string;
let lighthouse: string;
let studio: TestProgram;
let main: TestWindow;

beforeAll(async () => {
  await start();
  const ids = await addProjects(main, 'Harbour', 'Lighthouse');
  [harbour, lighthouse] = ids.map((id) => join(home, '.tessaloom/projects', id)) as [string, string];
});
afterAll(() => studio.quit());

/**
 * Replaces both the studio and the window. After a restart the old window is of no use, so helpers
 * read these variables anew at every call.
 */
async function start() {
  studio = await startStudio({ home });
  main = await studio.window();
}

/**
 * Starts from the home page and needs a script that has a heading, because that heading is the
 * sign that the text has been loaded.
 */
async function openScript(topic: string) {
  await main.click(`.project-card ::-p-text(${topic})`);
  await main.click('.project-documents ::-p-text(创意脚本)');
  await main.waitFor('.ProseMirror h1');
}

test('unsaved text outlives everything that happens around it', async () => {
  const script = join(harbour, 'script.md');
  writeFileSync(script, '# Fog\n\n- one\n- two\n');
  await openScript('Harbour');
  await main.click('.ProseMirror h1');
  await main.page.keyboard.press('End');
  await main.page.keyboard.type(' over the harbour');
  const typed = '.ProseMirror h1 ::-p-text(Fog over the harbour)';

  // Another document appears: the open ones are read again.
  writeFileSync(join(harbour, 'research.md'), '# Tides\n');
  // The new entry in the list proves that the change on the disk was noticed; only then does it
  // mean something that the typed words are still there.
  await main.waitFor('.project-documents ::-p-text(调研报告)');
  await main.waitFor(typed);

  // The project's record changes.
  await main.click('[aria-label="重命名项目"]');
  await main.page.keyboard.type('Old ');
  await main.page.keyboard.press('Enter');
  await main.waitFor('.top-bar__project ::-p-text(Old)');
  await main.waitFor(typed);

  // The user works on another project and comes back.
  await main.click('.top-bar__home');
  await main.click('.project-card ::-p-text(Lighthouse)');
  await main.waitFor('.top-bar__project ::-p-text(Lighthouse)');
  await main.click('.top-bar__home');
  await openScript('Old');
  await main.waitFor(typed);

  // The window closes over the last letter.
  await main.click('.ProseMirror h1');
  await main.page.keyboard.press('End');
  await main.page.keyboard.type('!');
  // Closed right after the keystroke, with no wait for a draft: closing itself has to keep the
  // last letter.
  await main.close();
  await studio.quit();
  await start();
  await openScript('Old');
  await main.waitFor('.ProseMirror h1 ::-p-text(Fog over the harbour!)');

  // The browser ends by force.
  await main.click('.ProseMirror h1');
  await main.page.keyboard.press('End');
  await main.page.keyboard.type('?');
  const draft = join(harbour, '.drafts/script.md/draft.json');
  // Here the draft is awaited first, because a crash leaves no moment for saving. Only what is on
  // the disk by then can come back.
  await vi.waitFor(() => expect(readFileSync(draft, 'utf8')).toContain('harbour!?'));
  const browser = await main.page.browser().target().createCDPSession();
  // The command ends the very browser that would answer it, so its promise may fail. It is neither
  // awaited nor allowed to raise an error.
  browser.send('Browser.crash').catch(() => {});
  // The studio itself was not restarted. The test connects to it again and takes a new window,
  // since the old one went with the browser.
  await studio.connect();
  main = await studio.window();
  await openScript('Old');
  await main.waitFor('.ProseMirror h1 ::-p-text(Fog over the harbour!?)');

  // Others have changed the file itself: the user chooses, and only then is it written.
  writeFileSync(script, '# Sun\n');
  await main.click('.editor-page__messages ::-p-text(比较并选择)');
  await main.click('[role="dialog"] ::-p-text(保留我的文字)');
  // Choosing one's own text settles the conflict in the editor only. The file keeps the foreign
  // text until the save button is pressed.
  expect(readFileSync(script, 'utf8')).toBe('# Sun\n');
  await main.click('.editor-page__head ::-p-text(保存)');
  await vi.waitFor(() => {
    expect(readFileSync(script, 'utf8')).toBe('# Fog over the harbour!?\n\n- one\n- two\n');
  });
});

/**
 * Hands the editor a paste event with data of its own, so the system's clipboard is not touched
 * and any type can be given. It has to bubble and be cancelable like a real one, so that the
 * editor can handle it in place of the browser.
 */
function paste(type: string, text: string) {
  return main.page.$eval(
    '.ProseMirror',
    (editor, type, text) => {
      const clipboardData = new DataTransfer();
      clipboardData.setData(type, text);
      editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
    },
    type,
    text,
  );
}

test('a document that was closed leaves the memory', async () => {
  await main.page.reload();
  await main.click('.project-card ::-p-text(Old)');
  const session = await main.page.createCDPSession();
  const isOpen = (wanted: boolean) =>
    main.page.waitForFunction((open) => open === Boolean(document.querySelector('.ProseMirror')), {}, wanted);
  // Garbage is collected first; otherwise nodes that are already free but not yet cleared away
  // would be counted as held.
  const countNodes = async () => {
    await session.send('HeapProfiler.collectGarbage');
    return (await main.page.metrics()).Nodes!;
  };
  const look = async () => {
    await main.click('.project-documents ::-p-text(创意脚本)');
    await isOpen(true);
    await main.click('.project-sidebar ::-p-text(概览)');
    await isOpen(false);
  };
  // The first visit comes before the count, so that what is set up once and kept does not look
  // like a leak.
  await look();
  const before = await countNodes();
  for (let visit = 0; visit < 5; visit++) await look();
  // Five more visits may add fewer than 300 nodes together, under 60 each. It is counted
  // repeatedly because the last of them may be let go a little later.
  await vi.waitFor(async () => expect((await countNodes()) - before).toBeLessThan(300));
  await session.detach();
});

test('what is typed and pasted stands in the file, and all around it stays as it was', async () => {
  // Front matter, a nested list and a table without padding: forms that a careless rewrite of the
  // whole file would change.
  const file = '---\nstage: research\n---\n\n- 灯\n- 海\n  - 雾\n\n|镜头|时长|\n|---|---|\n|1|2|\n';
  writeFileSync(join(harbour, 'research.md'), file);
  await main.click('.project-documents ::-p-text(调研报告)');
  await main.click('.ProseMirror li ::-p-text(海)');
  await main.page.keyboard.press('End');
  // Tildes and asterisks can be marks in Markdown. Here they are plain text and must reach the
  // file as typed, with no backslashes added.
  const typed = '，第三~五场，七~九场，5 * 3 * 2';
  await main.page.keyboard.type(typed);
  await main.click('.ProseMirror td:last-child');
  await main.page.keyboard.press('End');
  // Tab in the last cell adds a row and moves into its first cell, which gets the 3.
  await main.page.keyboard.press('Tab');
  await main.page.keyboard.type('3');
  // Leaves the table downwards, so that the pasted one becomes a table of its own and does not
  // land in the cell.
  await main.page.keyboard.press('ArrowDown');
  // As word processors have tables: with several paragraphs in a cell, and cells across others.
  await paste(
    'text/html',
    '<table><tr><td rowspan="2">景</td><td><p>海</p><p>雾</p></td></tr><tr><td>灯</td></tr></table>',
  );
  await main.click('.editor-page__head ::-p-text(保存)');
  // The old lines stay letter for letter, |1|2| included, and only new rows get spaces. Markdown
  // has no cells across rows, so the second row of the pasted table begins with an empty cell, and
  // the two paragraphs in one cell are joined by <br>.
  const saved = `${file.replace('海', `海${typed}`)}| 3 | |\n\n| 景 | 海<br>雾 |\n| :- | :- |\n| | 灯 |\n`;
  await vi.waitFor(() => expect(readFileSync(join(harbour, 'research.md'), 'utf8')).toBe(saved));
});

test('what is typed behind a link or code is neither', async () => {
  const script = join(harbour, 'script.md');
  writeFileSync(script, '用 `npm run\nbuild`\n\n见 https://example.com\n\n问[灯塔](https://example.com)\n');
  await main.click('.project-documents ::-p-text(创意脚本)');
  // The caret goes to the end of each paragraph. What follows the code must stand outside its
  // backticks, and what follows the named link outside its brackets. The bare address simply grows
  // by /path, as it has no separate words.
  for (const [words, typed] of [
    ['npm run', ' 吧'],
    ['见', '/path'],
    ['问', '的人'],
  ]) {
    await main.click(`.ProseMirror p ::-p-text(${words})`);
    await main.page.keyboard.press('End');
    await main.page.keyboard.type(typed!);
  }
  await main.click('.editor-page__head ::-p-text(保存)');
  const saved =
    '用 `npm run\nbuild` 吧\n\n见 https://example.com/path\n\n问[灯塔](https://example.com)的人\n';
  await vi.waitFor(() => expect(readFileSync(script, 'utf8')).toBe(saved));
  // Leaves a document with a list open, which the next test clicks into; the script has none any
  // more.
  await main.click('.project-documents ::-p-text(调研报告)');
});

test('the caret stays in sight behind a long text that is pasted', async () => {
  await main.click('.ProseMirror li');
  // 200 short paragraphs are far higher than the window, so the page can pass 1000 only by
  // following the caret.
  await paste('text/plain', '雾\n\n'.repeat(200));
  await main.page.waitForFunction(() => document.querySelector('.md-editor__page')!.scrollTop > 1000);
});

test('in a long text the caret goes on from where it stands, however far the page has moved', async () => {
  const lines = Array.from({ length: 130 }, (_, index) => `Line ${index}`);
  writeFileSync(join(harbour, 'publish.md'), `${lines.join('\n\n')}\n`);
  await main.click('.project-documents ::-p-text(发布稿)');
  await main.waitFor('.ProseMirror ::-p-text(Line 0)');
  for (const [line, key, next] of [
    [63, 'ArrowDown', 'Line 64'],
    [64, 'ArrowUp', 'Line 63'],
    [70, 'End', 'Line 129'],
  ] as const) {
    await main.click(`.ProseMirror p ::-p-text(Line ${line})`);
    // Scrolling to the top takes the caret out of sight without moving it. The pause after it lets
    // the page react to the scrolling before the key is pressed.
    await main.page.$eval('.md-editor__page', (page) => page.scrollTo(0, 0));
    await main.evaluate('new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 100)))');
    if (key === 'End') await main.page.keyboard.down('Control');
    await main.page.keyboard.press(key);
    await main.page.keyboard.up('Control');
    await main.page.waitForFunction(
      (next) => getSelection()?.focusNode?.parentElement?.closest('p')?.textContent === next,
      {},
      next,
    );
  }
});

/** Its owner wants to know who opens it: by a picture that lies in the web, and by a colour that names one. */
async function makeCuriousDeck(): Promise<Uint8Array> {
  const deck = new pptxgen();
  const place = { x: 1, y: 1, w: 5, h: 1 };
  const first = deck.addSlide().addText('灯塔亮了', place);
  first.background = { color: 'FF0000' };
  deck
    .addSlide()
    .addText('雾散了', place)
    .addImage({ data: `image/png;base64,${(await picture('8x8')).toString('base64')}`, ...place });
  // A deck is a zip archive of XML parts, which can be changed by their path and packed again.
  const parts = unzipSync(new Uint8Array((await deck.write({ outputType: 'arraybuffer' })) as ArrayBuffer));
  // Insists that the replacement did something. If a pattern no longer fitted, the deck would stay
  // harmless and the test that uses it would pass without proving anything.
  const change = (path: string, pattern: RegExp, text: string) => {
    const before = strFromU8(parts[path]!);
    parts[path] = strToU8(before.replace(pattern, text));
    expect(strFromU8(parts[path]!)).not.toBe(before);
  };
  // Put into a CSS gradient as it stands, this value would close the colour early and add an
  // address for the browser to fetch.
  const hidden = 'f00), url(https://stranger.invalid/colour), linear-gradient(#000';
  const stop = (at: number, colour: string) => `<a:gs pos="${at}"><a:srgbClr val="${colour}"/></a:gs>`;
  const gradient = `<a:gradFill><a:gsLst>${stop(0, hidden)}${stop(100000, '0000FF')}</a:gsLst><a:lin ang="0"/></a:gradFill>`;
  change(
    'ppt/slides/slide1.xml',
    /<a:solidFill><a:srgbClr val="FF0000"\/?>(<\/a:srgbClr>)?<\/a:solidFill>/,
    gradient,
  );
  // The picture is referred to by r:link and no longer embedded. The relationship changed below
  // must then be external, with an address as its target, or the two would not fit together.
  change('ppt/slides/slide2.xml', /r:embed=/, 'r:link=');
  const web = 'Target="https://stranger.invalid/picture.png" TargetMode="External"';
  change('ppt/slides/_rels/slide2.xml.rels', /Target="[^"]*media[^"]*"/, web);
  return zipSync(parts);
}

test('every kind of file shows what is in it', async () => {
  const paper = await PDFDocument.create();
  paper.addPage([300, 200]).drawRectangle({ width: 300, height: 200 });
  const subtitles = '1\n00:00:01,000 --> 00:00:02,000\n雾散了\n';
  // The # in the first name would begin a fragment if it went into an address unescaped. One of
  // the PDF files holds mere text, to see how a failure is shown.
  const files: Record<string, Uint8Array | string> = {
    'images/a #1.png': await picture('64x48'),
    'videos/clip.mp4': clip,
    'audio/tone.wav': tone(2),
    'documents/lines.srt': subtitles,
    'documents/paper.pdf': await paper.save(),
    'documents/broken.pdf': 'no paper',
    'documents/deck.pptx': await makeCuriousDeck(),
  };
  for (const [name, content] of Object.entries(files)) {
    const path = join(lighthouse, 'assets', name);
    mkdirSync(join(path, '..'), { recursive: true });
    writeFileSync(path, content);
  }
  await main.click('.top-bar__home');
  await main.click('.project-card ::-p-text(Lighthouse)');
  await main.click('.project-sidebar__nav ::-p-text(素材)');

  // The look runs while the dialog is open. Its closing is awaited, so that the next card is not
  // covered and the next look does not find the old content.
  const view = async (name: string, look: () => Promise<unknown>) => {
    await main.click(`.asset-card [title="${name}"]`);
    await main.waitFor(`[role="dialog"] ::-p-text(${name})`);
    await look();
    await main.page.keyboard.press('Escape');
    await main.page.waitForSelector('[role="dialog"]', { hidden: true });
  };
  // The function is carried over and run in the page, so it can use the document but no variables
  // of the test.
  const until = (shown: () => unknown) => main.page.waitForFunction(shown);
  await view('a #1.png', () =>
    until(() => document.querySelector<HTMLImageElement>('[role="dialog"] img')?.naturalWidth === 64),
  );
  // Nothing presses a play button: the film has to start by itself once it is opened.
  await view('clip.mp4', () =>
    until(() => (document.querySelector<HTMLVideoElement>('[role="dialog"] video')?.currentTime ?? 0) > 0),
  );
  await view('tone.wav', () => main.waitFor('[role="dialog"] ::-p-text(/ 00:02)'));
  await view('lines.srt', () => main.waitFor('[role="dialog"] ::-p-text(雾散了)'));
  await view('broken.pdf', () => main.waitFor('[role="dialog"] ::-p-text(无法打开 PDF 文件)'));
  const asked: string[] = [];
  // Listening starts before the deck is opened, so that its earliest requests are caught too.
  main.page.on('request', (request) => asked.push(request.url()));
  await view('deck.pptx', async () => {
    await main.waitFor('[role="dialog"] ::-p-text(灯塔亮了)');
    await main.waitFor('[role="dialog"] ::-p-text(雾散了)');
    // Both slides are in sight by now; one more frame and 300 milliseconds give a late request
    // time to show up before the list is checked.
    await main.evaluate('new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn, 300)))');
  });
  expect(asked.filter((url) => url.includes('stranger.invalid'))).toEqual([]);
  await view('paper.pdf', () =>
    until(() => {
      const page = document.querySelector<HTMLCanvasElement>('[role="dialog"] canvas');
      // The page is covered by a black rectangle. An untouched canvas would give 0,0,0,0, so the
      // 255 at the end tells a drawn page from an empty one.
      const middle = page?.getContext('2d')?.getImageData(page.width / 2, page.height / 2, 1, 1).data;
      return middle?.join() === '0,0,0,255';
    }),
  );
});
