/*
 * Measures how the window copes with a long text, a long table and a project of 5000 small
 * documents. The projects are made first, because their ids name the folders that the files are
 * written to, and the clock starts once the files are there. `openDocument` and `pressKeys` read
 * `busy` before and after a step and take the difference. Pauses lie between the measurements, so
 * that work left over from one step is not charged to the next. The home is temporary and is
 * removed after the studio has quit.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { KeyInput } from 'puppeteer-core';
import type { TestWindow } from '../platform/desktop/testing';
import { addProjects } from './e2e/addProjects';
import { startStudio } from './e2e/startStudio';
import { type Figure, median } from './figures';
import { type Clock, startClock } from './startClock';

const KEYS = 15;
const DOCUMENTS = 5000;

const PARAGRAPH =
  '夜里起了雾，**灯塔**的光扫过海面，远处传来汽笛声。The keeper counts the seconds between two flashes. ';
/**
 * Each scene has a heading, bold and italic words, a list and code, so the editor has more to
 * build than plain paragraphs.
 */
const SCRIPT = Array.from(
  { length: 1010 },
  (_, index) => `## Scene ${index}\n\n${PARAGRAPH.repeat(2)}\n\n- *Sound*: waves\n- Light: \`${index}\`\n`,
).join('\n');
const TABLE = [
  '| Shot | Picture | Sound | Words |\n| --- | --- | --- | --- |',
  ...Array.from(
    { length: 610 },
    (_, index) => `| ${index} | ${PARAGRAPH} | waves_${index} | 雾来了 #${index} |`,
  ),
].join('\n');

/** Long documents in their editor, and a project with thousands of them. */
export async function bench(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'bench-'));
  const studio = await startStudio({ home });
  const window = await studio.window();
  const [script, many] = await addProjects(window, 'Texts', 'Many');
  const folderOf = (id: string | undefined) => join(home, '.tessaloom/projects', id!);
  writeFileSync(join(folderOf(script), 'script.md'), SCRIPT);
  writeFileSync(join(folderOf(script), 'storyboard.md'), `# Shots\n\n${TABLE}\n`);
  mkdirSync(join(folderOf(many), 'notes'));
  for (let index = 0; index < DOCUMENTS; index++) {
    writeFileSync(join(folderOf(many), `notes/${index}.md`), `---\ntitle: Note ${index}\n---\n`);
  }
  const busy = await startClock(window);
  const figures: Figure[] = [];
  await window.click('.project-card ::-p-text(Texts)');
  // `place` is both the sign that a document is open and the spot clicked before typing. For the
  // table it is a paragraph in a cell, so the keys change the table itself. A new line is measured
  // in the text alone.
  for (const [name, title, place, keys] of [
    [`text of ${kilobytes(SCRIPT)}`, '创意脚本', '.ProseMirror p', { a: 'a key press', Enter: 'a new line' }],
    [`table of ${kilobytes(TABLE)}`, '分镜', '.ProseMirror td p', { a: 'a key press' }],
  ] as const) {
    await window.waitFor(`.project-documents ::-p-text(${title})`);
    const opening = await openDocument(window, busy, title, place);
    // What the editor still does after its first paragraph appears would otherwise count towards
    // the first key.
    await new Promise((resolve) => setTimeout(resolve, 3000));
    figures.push({
      name: `A ${name}: opening`,
      value: `${Math.round(opening)} ms`,
      aim: 'under 1000 ms',
    });
    for (const [key, label] of Object.entries(keys)) {
      const times = await pressKeys(window, busy, place, key as KeyInput);
      figures.push({
        name: `A ${name}: ${label}`,
        value: `${median(times).toFixed(1)} ms`,
        aim: 'under 16 ms',
      });
    }
  }
  await window.click('.top-bar__home');
  // Read before the click, so that opening the project is part of the figure.
  const before = await busy();
  await window.click('.project-card ::-p-text(Many)');
  // Matches part of a text, so `Note 10` would do as well: it shows that the list has begun to
  // appear, not that it is complete.
  await window.waitFor('.project-documents ::-p-text(Note 1)');
  await new Promise((resolve) => setTimeout(resolve, 10_000));
  figures.push({
    name: `A project of ${DOCUMENTS} documents: work of the window until it is at rest`,
    value: `${Math.round((await busy()) - before)} ms`,
    aim: 'under 3000 ms',
  });
  await studio.quit();
  rmSync(home, { recursive: true, force: true });
  return figures;
}

/**
 * Counts bytes, not characters: a Chinese character takes three in UTF-8.
 */
const kilobytes = (text: string) => `${Math.round(Buffer.byteLength(text) / 1000)} KB`;

async function openDocument(window: TestWindow, busy: Clock, title: string, place: string): Promise<number> {
  const before = await busy();
  await window.click(`.project-documents ::-p-text(${title})`);
  await window.waitFor(place);
  return (await busy()) - before;
}

async function pressKeys(window: TestWindow, busy: Clock, place: string, name: KeyInput): Promise<number[]> {
  await window.click(place);
  const times: number[] = [];
  for (let key = 0; key < KEYS; key++) {
    const before = await busy();
    await window.page.keyboard.press(name);
    // A frame's callback runs before the painting. The timer set in it fires afterwards, so the
    // work of that frame falls within the measured time.
    await window.evaluate('new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)))');
    times.push((await busy()) - before);
    // Comes after the second reading, so that delayed work ends before the next key without being
    // counted for either.
    await new Promise((resolve) => setTimeout(resolve, 400));
  }
  return times;
}
