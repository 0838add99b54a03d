/*
 * Measures a project with thousands of images: how soon its assets page opens, how evenly it
 * scrolls, and whether the page's memory grows with repeated openings. `bench` writes the files
 * into the project's folder, opens the project, and then alternates between the assets page and
 * another one. `openPage` and `scrollAssets` run inside the page and hand back their numbers.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { picture, startDoubles } from './doubles';
import { addProjects } from './e2e/addProjects';
import { startStudio } from './e2e/startStudio';
import { type Figure, median } from './figures';

const ASSETS = 5000;
const OPENINGS = 20;

/** The media of a long production. */
export async function bench(): Promise<Figure[]> {
  const doubles = await startDoubles();
  const studio = await startStudio(doubles);
  try {
    const window = await studio.window();
    const [id = ''] = await addProjects(window, 'Harbour');
    const folder = join(doubles.home, '.tessaloom/projects', id, 'assets/images');
    mkdirSync(folder, { recursive: true });
    // Four different pictures serve 5000 files, 1250 copies of each, so little time goes into
    // making them.
    const pictures = await Promise.all(['a', 'b', 'c', 'd'].map((seed) => picture('1280x720', seed)));
    for (let at = 0; at < ASSETS; at++) writeFileSync(join(folder, `shot-${at}.png`), pictures[at % 4]!);
    await window.click('.project-card ::-p-text(Harbour)');
    // The rooms come after the window.
    await new Promise((resolve) => setTimeout(resolve, 3000));

    const openings: number[] = [];
    const memory: number[] = [];
    // The rest of 700 ms comes after the measurement and is not part of the opening time.
    const open = async () => {
      openings.push(await window.evaluate(openPage, '素材', '.asset-card'));
      await new Promise((resolve) => setTimeout(resolve, 700));
    };
    // Garbage is collected before the heap is read, so that what counts is what the page still
    // holds. `memory[n]` thus belongs to opening `n + 1`, and index 1 in the figure is the second
    // opening.
    const leave = async () => {
      await window.evaluate(openPage, '预览', '.tl-empty');
      const devtools = await window.page.createCDPSession();
      await devtools.send('HeapProfiler.collectGarbage');
      memory.push((await window.page.metrics()).JSHeapUsedSize ?? 0);
      await devtools.detach();
    };
    await open();
    // Small copies are made when they are first seen.
    await window.evaluate(scrollAssets);
    const scroll = await window.evaluate(scrollAssets);
    await leave();
    // Starts at 1 because the first opening is already done, which makes 20 in all.
    for (let round = 1; round < OPENINGS; round++) {
      await open();
      await leave();
    }
    const megabytes = (bytes = 0) => `${(bytes / 2 ** 20).toFixed(1)} MB`;
    return [
      {
        name: `${ASSETS} assets: opening them`,
        value: `${Math.round(median(openings))} ms, ${Math.round(openings[0] ?? 0)} ms the first time`,
        aim: 'under 300 ms',
      },
      {
        name: `${ASSETS} assets: scrolling through them`,
        value: `${scroll.late} of ${scroll.frames} frames late, the longest ${Math.round(scroll.longest)} ms`,
        aim: 'no frame late',
      },
      {
        name: `${ASSETS} assets: memory after openings 2 and ${OPENINGS}`,
        value: `${megabytes(memory[1])}, ${megabytes(memory.at(-1))}`,
        aim: 'the same',
      },
    ];
  } finally {
    await studio.quit();
    await doubles.stop();
  }
}

/** In the page: from the press on an entry of the sidebar until the page has been drawn. */
async function openPage(name: string, sign: string): Promise<number> {
  const entries = [...document.querySelectorAll<HTMLElement>('.project-sidebar :is(button, a)')];
  const begun = performance.now();
  entries.find((entry) => entry.textContent?.trim() === name)?.click();
  while (!document.querySelector(sign)) {
    await new Promise((resolve) => requestAnimationFrame(resolve));
  }
  // One more frame, so that the page in which the sign was found has had its turn to be drawn.
  await new Promise((resolve) => requestAnimationFrame(resolve));
  return performance.now() - begun;
}

/** In the page: some way down and back, as fast as a hand turns the wheel. */
async function scrollAssets(): Promise<{ frames: number; late: number; longest: number }> {
  const column = document.querySelector('.asset-grid')!;
  const times: number[] = [];
  let before = await new Promise<number>((resolve) => requestAnimationFrame(resolve));
  // Scrolls down 40 pixels a frame for 300 frames, at most 12,000 pixels, then up until the top is
  // reached; a step of 0 ends the loop. Frames of both directions are counted.
  for (let step = 40; step !== 0; ) {
    column.scrollTop += step;
    const now = await new Promise<number>((resolve) => requestAnimationFrame(resolve));
    times.push(now - before);
    before = now;
    if (step > 0 && times.length === 300) step = -40;
    else if (step < 0 && column.scrollTop <= 0) step = 0;
  }
  // Two frames of 60 a second, less what clocks differ.
  return { frames: times.length, late: times.filter((ms) => ms > 30).length, longest: Math.max(...times) };
}
