/*
 * Measures how fast the pages of a long series open. The app itself creates the series in an empty
 * home, then episodes and cast are put into its folder from outside, so the page is reloaded
 * before it is used. Each page is opened once per round and timed inside the page by `openPage`;
 * the times are collected by name and become one figure per page.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { AppBridge } from '../bridge';

import { startStudio } from './e2e/startStudio';
import { type Figure, median } from './figures';
import { fillCast, fillEpisodes } from './fillSeries';

/** That of the page. */
declare const appBridge: AppBridge;

const EPISODES = 24;
const ROUNDS = 5;
/** What is there when a page is. */
const PAGES = {
  系列总览: '.series-stock__pictures li',
  系列设定: '.ProseMirror table',
  视觉规范: '.visual-spec textarea',
  角色: '.series-card',
  场景: '.series-card',
};

/** The pages of a long series with a large cast. */
export async function bench(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'bench-'));
  const studio = await startStudio({ home });
  try {
    const window = await studio.window();
    const made = await window.evaluate(
      (episodeCount) =>
        appBridge.project.create({ topic: 'Series', projectType: 'short-drama', episodeCount }),
      EPISODES,
    );
    if (!made.success) throw new Error(made.error);
    const { id, episodes = [] } = made.data;
    const folder = join(home, '.tessaloom/projects', id);
    fillEpisodes(folder, episodes);
    await fillCast(folder, id, { characters: 40, places: 30 });
    await window.page.reload();
    await window.click('.project-card ::-p-text(Series)');
    await window.waitFor('.series-navigator');

    const times = new Map<string, number[]>();
    for (let round = 0; round < ROUNDS; round++) {
      // Going through the pages within each round means that another page is open before each
      // press. Opening the same one twice in a row would find its heading already there and
      // measure nothing.
      for (const [page, sign] of Object.entries(PAGES)) {
        const time = await window.evaluate(openPage, page, sign);
        times.set(page, [...(times.get(page) ?? []), time]);
        // Lets work that the last page left behind settle before the next press.
        await new Promise((resolve) => setTimeout(resolve, 300));
      }
    }
    // The first time is also given alone, since the median of five hides a single slow one.
    return [...times].map(([page, all]) => ({
      name: `A series of ${EPISODES} episodes, 40 characters and 30 places: opening "${page}"`,
      value: `${Math.round(median(all))} ms, ${Math.round(all[0] ?? 0)} ms the first time`,
      aim: 'under 200 ms',
    }));
  } finally {
    await studio.quit();
    rmSync(home, { recursive: true, force: true });
  }
}

/** In the page: from the press until the page has been drawn. */
async function openPage(name: string, sign: string): Promise<number> {
  // The name has to equal the row's whole text and later the page's heading, so the keys of
  // `PAGES` must match both.
  const row = [...document.querySelectorAll<HTMLElement>('.series-navigator .sidebar-row')].find(
    ({ textContent }) => textContent === name,
  );
  const begun = performance.now();
  row?.click();
  // Nothing here may have a name: the page does not know how names are kept.
  while (
    document.querySelector('.editor-page__head h2')?.textContent !== name ||
    !document.querySelector(sign)
  ) {
    await new Promise((resolve) => requestAnimationFrame(resolve));
  }
  // A frame's callbacks run before it is painted, so the content found above is on the screen only
  // by the next one.
  await new Promise((resolve) => requestAnimationFrame(resolve));
  return performance.now() - begun;
}
