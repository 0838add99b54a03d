/*
 * Drives the started program through its own window from a new project to an exported film, then
 * through the preview page and through exports that are cancelled or fail. The tests run in order
 * on one project: the last compares its outcome with the `final.mp4` that the first has made. The
 * project's path hangs on `projectId`, which is set in `beforeAll`. `composition` keeps the text
 * read there, so every change starts from that text and undoes the change before it.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { FfmpegService } from '../../main/media';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

/** That of the page. */
declare const appBridge: AppBridge;

/**
 * A fresh folder for each run, so the exports cannot hold a film from an earlier one.
 */
const home = mkdtempSync(join(tmpdir(), 'studio-'));
let studio: TestProgram;
let main: TestWindow;
let projectId: string;
/** The composition that the project began with. */
let composition: string;
/**
 * Reads `projectId` when called, so it gives a useful path only once `beforeAll` has run.
 */
const inProject = (path: string) => join(home, '.tessaloom/projects', projectId, path);
/** Without what the studio notes beside them. */
const exported = () => readdirSync(inProject('exports')).filter((name) => !name.startsWith('.'));

beforeAll(async () => {
  studio = await startStudio({ home });
  main = await studio.window();
  [projectId = ''] = await addProjects(main, 'Harbour');
  composition = readFileSync(inProject('index.html'), 'utf8');
  await main.click('.project-card ::-p-text(Harbour)');
});
afterAll(() => studio.quit());

/** Presses a button of the pipeline's last stage; the dialog checks the composition first. */
async function check(button: string, verdict: string) {
  await main.click(`.stage-card [aria-label="${button}"]`);
  await main.waitFor(`[role="dialog"] ::-p-text(${verdict})`);
}

/**
 * Waits until the dialog is gone, because the next click is meant for what lies under it.
 * `:enabled` holds the press back until the check lets the user go on.
 */
async function goOn() {
  await main.click('[role="dialog"] .tl-button--primary:enabled');
  await main.page.waitForSelector('[role="dialog"]', { hidden: true });
}

/**
 * The expectation comes first because `replace` returns the text as it was when nothing matches,
 * and the test would go on with an unchanged page. Only the first occurrence is replaced.
 */
function change(before: string, after: string): void {
  expect(composition).toContain(before);
  writeFileSync(inProject('index.html'), composition.replace(before, after));
}

test('a new project becomes a film', async () => {
  await check('合成视频', '检查通过');
  await goOn();
  // Polled, since the dialog closes before the film is written.
  await expect.poll(exported).toContain('final.mp4');
  const film = inProject('exports/final.mp4');
  expect(await new FfmpegService().getVideoInfo(film)).toEqual({
    width: 1280,
    height: 720,
    fps: 30,
    duration: 6,
  });
  // The white title comes in after a moment.
  const brightest = async (time: number) => {
    const { channels } = await sharp(
      await new FfmpegService().extractFrame(film, time, join(home, `${time}.png`)),
    ).stats();
    // The lowest of the channels' highest values, so a single strong colour does not count as
    // bright: maxima of 255, 80 and 60 give 60, while a white pixel gives 255.
    return Math.min(...channels.map(({ max }) => max));
  };
  expect(await brightest(0)).toBeLessThan(100);
  expect(await brightest(3)).toBeGreaterThan(230);
});

test('the preview follows the page, and can be opened again as soon as it was closed', async () => {
  // Looks among the open pages anew each time, as the page found earlier may have been closed and
  // replaced by another. Any port from 3100 to 3199 will do.
  const findPreview = async () => {
    const pages = await studio.pagesApart();
    return pages.find((page) => /^http:\/\/localhost:31\d\d\//.test(page.url()));
  };
  const shown = async () => {
    // Joins the text of all frames, so it does not matter which of them shows the composition.
    // Without a preview page the result is an empty string, and polling goes on instead of
    // failing.
    const frames = (await findPreview())?.frames() ?? [];
    return (await Promise.all(frames.map((frame) => frame.evaluate('document.body.innerText')))).join();
  };
  await check('打开 Zeravuraru Studio', '检查通过');
  await goOn();
  await expect.poll(shown).toContain('Default composition is ready');
  change('Default composition', 'The harbour');
  await expect.poll(shown).toContain('The harbour is ready');

  await (await findPreview())!.close();
  // Opened through the bridge and not by the button, so no dialog or check gives the closed
  // preview time to wind down.
  await main.evaluate((id) => appBridge.zeravuraru.studio.open({ projectId: id }), projectId);
  await expect.poll(shown).toContain('The harbour is ready');
});

test('a film that is cancelled or cannot be made leaves the earlier one', async () => {
  const film = readFileSync(inProject('exports/final.mp4'));
  const latestTask = '.task-history li:first-child';
  // 6000 seconds instead of 6 are 180,000 frames at 30 a second, so the film is still being made
  // when the cancel button is pressed.
  change('data-duration="6"', 'data-duration="6000"');
  await check('合成视频', '检查通过');
  await goOn();
  await main.click('.status-bar__tasks');
  await main.click(`${latestTask} [aria-label="✕ 取消"]`);
  await main.waitFor(`${latestTask} [aria-label="删除"]`);
  const processes = () => execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' });
  // A process working on this project has its id in its arguments. Polled, as processes may take a
  // moment to end after the task is shown as over.
  await expect.poll(processes).not.toContain(projectId);

  // Each row holds the text to replace, its replacement, what the check says about it, and the
  // reason the task shows once the user has gone on regardless.
  for (const [before, after, finding, reason] of [
    ['</section>', '</section><video muted src="fog.mp4" data-start="0"></video>', 'fog.mp4', 'no such file'],
    ['const tl =', 'const tl ==', 'cannot be read', 'SyntaxError'],
  ] as const) {
    change(before, after);
    // Closes what the status bar has opened, which the round before, or the cancelling above, left
    // open.
    await main.page.keyboard.press('Escape');
    await check('合成视频', finding);
    await goOn();
    await main.click('.status-bar__tasks');
    await main.waitFor(`${latestTask} ::-p-text(${reason})`);
  }
  // The exact list shows that no partly made film was left under another name, and the bytes below
  // that the earlier one was not written again.
  expect(exported()).toEqual(['final.mp4']);
  expect(readFileSync(inProject('exports/final.mp4')).equals(film)).toBe(true);
});
