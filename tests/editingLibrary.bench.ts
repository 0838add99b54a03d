/*
 * Measures a library of 300 effects: the time to open it, the frames that come late while
 * scrolling, and the memory kept after leaving. The catalog is filled before the studio starts, so
 * that the studio finds all of it. `open` and `leave` take turns and gather one number each per
 * round, with the scrolling done during the first opening. `openLibrary` and `scrollLibrary` are
 * run inside the page, so they can use nothing of this module, only their arguments and what the
 * page has.
 */
import { startDoubles } from './doubles';
import { startStudio } from './e2e/startStudio';
import { type Figure, median } from './figures';

const EFFECTS = 300;
const OPENINGS = 20;

/** The library of effects: each of them a page of its own. */
export async function bench(): Promise<Figure[]> {
  const doubles = await startDoubles();
  const table = doubles.hosted.table('effect_pack_catalog');
  const packs = [...table.rows];
  // Repeats the rows already there until there are enough, each with its own id and slug: row 7
  // gets an id ending in `000000000007`.
  table.set(
    Array.from({ length: EFFECTS }, (_, at) => ({
      ...packs[at % packs.length]!,
      id: `ef0ec700-0000-4000-8000-${String(at).padStart(12, '0')}`,
      slug: `effect-${at}`,
      sort_order: at,
    })),
  );
  const studio = await startStudio(doubles);
  try {
    const window = await studio.window();
    // The catalog and the rooms come after the window.
    await new Promise((resolve) => setTimeout(resolve, 3000));
    const openings: number[] = [];
    const memory: number[] = [];
    const open = async () => {
      openings.push(await window.evaluate(openLibrary));
      // Outside the measured time: work that follows the first drawing can settle before the next
      // step.
      await new Promise((resolve) => setTimeout(resolve, 700));
    };
    const leave = async () => {
      await window.page.keyboard.press('Escape');
      await window.page.waitForSelector('.effect-wall', { hidden: true });
      const devtools = await window.page.createCDPSession();
      // Collected first, so that the number shows what is still held and not what merely awaits
      // collection.
      await devtools.send('HeapProfiler.collectGarbage');
      memory.push((await window.page.metrics()).JSHeapUsedSize ?? 0);
      await devtools.detach();
    };
    await open();
    // Run one after the other. A step of 0 moves nothing and gives the count of late frames to
    // compare with.
    const [still, scroll] = [
      await window.evaluate(scrollLibrary, 0),
      await window.evaluate(scrollLibrary, 40),
    ];
    await leave();
    // Begins at 1 because the library was opened once above. `memory[1]` therefore belongs to
    // opening 2, and the last entry to opening 20.
    for (let round = 1; round < OPENINGS; round++) {
      await open();
      await leave();
    }
    const megabytes = (bytes = 0) => `${(bytes / 2 ** 20).toFixed(1)} MB`;
    return [
      {
        name: `A library of ${EFFECTS} effects: opening it`,
        value: `${Math.round(median(openings))} ms, ${Math.round(openings[0] ?? 0)} ms the first time`,
        aim: 'under 300 ms',
      },
      {
        name: `A library of ${EFFECTS} effects: scrolling through it`,
        value: `${scroll} of 500 frames late, ${still} while nothing moves`,
        aim: 'the same',
      },
      {
        name: `A library of ${EFFECTS} effects: memory after openings 2 and ${OPENINGS}`,
        value: `${megabytes(memory[1])}, ${megabytes(memory.at(-1))}`,
        aim: 'the same',
      },
    ];
  } finally {
    await studio.quit();
    await doubles.stop();
  }
}

/** In the page: from the press until the effects have been drawn. */
async function openLibrary(): Promise<number> {
  const entry = [...document.querySelectorAll<HTMLElement>('.top-bar__place')].at(-1);
  const begun = performance.now();
  entry?.click();
  while (!document.querySelector('.effect-card')) {
    await new Promise((resolve) => requestAnimationFrame(resolve));
  }
  // The card may be in the document but not yet painted. The next frame begins after that
  // painting.
  await new Promise((resolve) => requestAnimationFrame(resolve));
  return performance.now() - begun;
}

/** In the page: moves the wall by so many pixels a frame, to its end and back. Answers how many frames came late. */
async function scrollLibrary(step: number): Promise<number> {
  const column = document.querySelector('.centred-page__column')!;
  let late = 0;
  let direction = 1;
  let before = await new Promise<number>((resolve) => requestAnimationFrame(resolve));
  for (let frame = 0; frame < 500; frame++) {
    column.scrollTop += step * direction;
    // Scroll positions can be fractions, so one pixel short of the end counts as the end.
    if (column.scrollTop + column.clientHeight >= column.scrollHeight - 1) direction = -1;
    const now = await new Promise<number>((resolve) => requestAnimationFrame(resolve));
    // At 60 frames a second a frame takes about 16.7 ms, and one missed frame makes it about 33.
    // The limit lies between them; a longer gap still counts once.
    if (now - before > 25) late += 1;
    before = now;
  }
  return late;
}
