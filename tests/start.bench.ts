/*
 * Starts a bare headless browser and the studio in turn, and reports how much longer the studio
 * takes, median against median. Each round gives the studio a new temporary home, which is deleted
 * once the studio has quit. Before that, the same window serves to time requests through the
 * bridge: a small one, and the reading of a large file written straight into a new project's
 * folder.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { launch } from 'puppeteer-core';
import { findBrowser } from '../platform/desktop/browser/findBrowser';
import type { TestWindow } from '../platform/desktop/testing';
import { startStudio } from './e2e/startStudio';
import { type Figure, median } from './figures';

const ROUNDS = 3;
const FILE_SIZE = 5_000_000;

/** The start of the program beside that of the bare browser, and what a request costs a window. */
export async function bench(): Promise<Figure[]> {
  const browserStarts: number[] = [];
  const programStarts: number[] = [];
  let small = 0;
  let large = 0;
  for (let round = 0; round < ROUNDS; round++) {
    browserStarts.push(await openEmptyPage());
    const home = mkdtempSync(join(tmpdir(), 'bench-'));
    const before = performance.now();
    const studio = await startStudio({ home });
    const window = await studio.window();
    // The clock stops when the recent projects stand in the page, not when the window merely
    // exists.
    await window.waitFor('.project-list-recent');
    programStarts.push(performance.now() - before);
    // The rooms behind the home page are still coming.
    await sleep(2000);
    // Each round overwrites these two, so their figures come from the last round, while the starts
    // go by their median.
    [small, large] = await measureRequests(window, home);
    await studio.quit();
    rmSync(home, { recursive: true, force: true });
  }
  const [browser, program] = [median(browserStarts), median(programStarts)];
  return [
    {
      name: 'Start to a usable main window, beyond the bare browser',
      value: `${ms(program - browser)} (${ms(program)} : ${ms(browser)}, ${(program / browser).toFixed(1)} times)`,
      aim: 'under 1000 ms',
    },
    { name: 'A small request there and back', value: ms(small), aim: 'under 2 ms' },
    { name: 'An answer of 5 MB', value: ms(large), aim: 'under 100 ms' },
  ];
}

async function openEmptyPage(): Promise<number> {
  const before = performance.now();
  const browser = await launch({
    executablePath: findBrowser(process.env),
    headless: true,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  const [page] = await browser.pages();
  await page?.goto('data:text/html,<p>empty');
  const time = performance.now() - before;
  await browser.close();
  return time;
}

/** Times are taken in the page. The page's code is text: what runs this file would wrap its functions in helpers. */
async function measureRequests(window: TestWindow, home: string): Promise<[small: number, large: number]> {
  const run = (code: string) => window.evaluate(`(async () => { ${code} })()`) as Promise<unknown>;
  const projectId = await run("return (await appBridge.project.create({ topic: 'Bench' })).data.id");
  writeFileSync(join(home, '.tessaloom/projects', String(projectId), 'large.md'), 'x'.repeat(FILE_SIZE));
  // One request goes ahead uncounted, so that what only the first one costs stays out. The rest
  // run one after another, and their total is divided by the count: 200 in 300 ms give 1.5 ms.
  const time = async (count: number, request: string) =>
    Number(
      await run(`
        await ${request};
        const before = performance.now();
        for (let index = 0; index < ${count}; index++) await ${request};
        return (performance.now() - before) / ${count};`),
    );
  return [
    await time(200, 'appBridge.file.getAssetServerUrl()'),
    await time(5, `appBridge.file.readFile({ projectId: '${projectId}', path: 'large.md' })`),
  ];
}

/**
 * Two decimals below ten, whole numbers from there on: 1.234 becomes "1.23 ms", 812.4 becomes "812
 * ms".
 */
const ms = (time: number) => `${time < 10 ? time.toFixed(2) : Math.round(time)} ms`;
