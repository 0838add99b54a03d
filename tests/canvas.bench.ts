/*
 * Measures canvases of 500 to 5000 picture nodes in a real studio window: opening, dragging,
 * panning, zooming, saving, choosing all, and memory. `bench` writes four projects to disk with
 * `fillProject` and then works through them in one window, so the order of its steps matters: a
 * reload clears what the previous measurement left in the page. Most measuring code travels to the
 * page as text through `run`, while the work of the main thread is read from the browser's own
 * metrics. Gesture costs are also given as a multiple of what moving bare pictures costs.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import type { TestWindow } from '../platform/desktop/testing';
import { addProjects } from './e2e/addProjects';
import { startStudio } from './e2e/startStudio';
import { type Figure, median } from './figures';

/**
 * The nodes share these files by `index % 40`, so 5000 nodes still load only 40 different
 * pictures.
 */
const PICTURES = 40;
/**
 * 25 rows of 20 make the 500 nodes of the first project; `MANY_ROWS` makes 5000 with the same
 * columns.
 */
const ROWS = 25;
const COLUMNS = 20;
const MANY_ROWS = 250;
/** As wide as high on the screen, so that all are in view. */
const DRAGGED = { rows: 36, columns: 28 };
/**
 * 2000 nodes; `saveOnce` moves `n900` and so needs more than 900 of them.
 */
const SAVED = { rows: 50, columns: 40 };
/** The first node leads to so many others, as a storyboard does. */
const LINKS_OF_FIRST = 40;
/**
 * From one node's corner to the next. Nodes are 260 wide, which leaves 40 between columns.
 */
const STEP = { x: 300, y: 190 };
const ROUNDS = 3;
const OPENINGS = 20;
/**
 * Two seconds at 60 frames a second. The gestures divide by this number, so it sets their length
 * and not their unit.
 */
const FRAMES = 120;

/** Canvases of 500 to 5,000 nodes with pictures: how soon they are there, and how they answer the hand. */
export async function bench(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), 'bench-'));
  const studio = await startStudio({ home });
  const window = await studio.window();
  await window.page.setViewport({ width: 1440, height: 900 });
  const [id, manyId, draggedId, savedId] = await addProjects(window, 'Bench', 'Many', 'Dragged', 'Saved');
  // The canvases are on disk before any of the projects is opened.
  await fillProject(join(home, '.tessaloom/projects', id!), id!, ROWS);
  await fillProject(join(home, '.tessaloom/projects', manyId!), manyId!, MANY_ROWS);
  await fillProject(join(home, '.tessaloom/projects', draggedId!), draggedId!, DRAGGED.rows, DRAGGED.columns);
  await fillProject(join(home, '.tessaloom/projects', savedId!), savedId!, SAVED.rows, SAVED.columns);
  await window.click('.project-card ::-p-text(Bench)');

  // The small copies of the pictures are made once.
  await open(window);
  await showAll(window);
  // Waits until the 500 pictures have loaded, so that their first loading does not weigh on the
  // gestures measured next.
  await window.page.waitForFunction(allLoaded, { timeout: 120_000 });
  const far = await answers(window);
  const farOpenings: number[] = [];
  for (let round = 0; round < ROUNDS; round++) farOpenings.push(await reopen(window));

  await window.page.reload();
  await window.click('.project-card ::-p-text(Bench)');
  // The first of three openings comes right after the reload, the others by leaving and returning;
  // the figure is the median.
  const nearOpenings = [await open(window)];
  const near = await answers(window);
  for (let round = 1; round < ROUNDS; round++) nearOpenings.push(await reopen(window));

  // Both readings are taken after a collection, with 20 openings between them, so their ratio
  // shows what openings leave behind.
  const before = await usedMemory(window);
  for (let round = 0; round < OPENINGS; round++) await reopen(window);
  const after = await usedMemory(window);

  // Has to come before the reload: it copies a picture from the open canvas, and the plane it lays
  // over the page stays until the page is loaded again.
  const bare = await measurePictures(window);

  await window.page.reload();
  await window.click('.project-card ::-p-text(Many)');
  // After the reload, because the list of standstills lives in the page, and before the opening,
  // which it is to cover.
  const standstills = await watchStandstills(window);
  const manyOpening = await open(window);
  await showAll(window);
  // Read before the gestures, so that their long tasks do not count as part of the opening.
  const longest = await standstills();
  const manyFar = await answers(window);

  await window.page.setViewport({ width: 1920, height: 1080 });
  await openProject(window, 'Dragged');
  await showAll(window);
  // `n0` has links to 39 other nodes, while `n500` is linked only within its row. The figure takes
  // the worse of the two.
  const dragged = [await drag(window, 'n0'), await drag(window, 'n500')];
  // Without a node the same frames are counted and nothing moves, which shows how many come late
  // anyway.
  const atRest = await drag(window);
  await openProject(window, 'Saved');
  await showAll(window);
  const longestOfSave = await saveOnce(window);
  const longestOfChoice = await chooseAll(window);

  await studio.quit();
  rmSync(home, { recursive: true, force: true });
  const figure = (name: string, { frame, rate }: Answer): Figure => ({
    name,
    value: `${frame.toFixed(1)} ms a frame (${(frame / bare).toFixed(1)} times the bare pictures), ${Math.round(rate)} a second`,
    aim: 'under 16 ms, 60 a second',
  });
  return [
    {
      name: '500 nodes: opening, working zoom',
      value: `${Math.round(median(nearOpenings))} ms`,
      aim: 'under 1000 ms',
    },
    {
      name: '500 nodes: opening, all in view',
      value: `${Math.round(median(farOpenings))} ms`,
      aim: 'under 1500 ms',
    },
    ...(['dragging', 'panning', 'zooming'] as const).flatMap((gesture) => [
      figure(`500 nodes: ${gesture}, near`, near[gesture]),
      figure(`500 nodes: ${gesture}, far`, far[gesture]),
    ]),
    { name: '5000 nodes: opening', value: `${Math.round(manyOpening)} ms`, aim: 'under 1000 ms' },
    {
      name: '5000 nodes: longest standstill, opening and all in view',
      value: `${Math.round(longest)} ms`,
      aim: 'under 200 ms',
    },
    ...(['panning', 'zooming'] as const).map((gesture) =>
      figure(`5000 nodes: ${gesture}, far`, manyFar[gesture]),
    ),
    {
      name: `${DRAGGED.rows * DRAGGED.columns} nodes in view: dragging one`,
      value: `${Math.max(...dragged)} of ${FRAMES} frames dropped (${atRest} at rest)`,
      aim: 'none',
    },
    {
      name: `${SAVED.rows * SAVED.columns} nodes: longest standstill of a save`,
      value: standstill(longestOfSave),
      aim: 'under 50 ms',
    },
    {
      name: `${SAVED.rows * SAVED.columns} nodes: longest standstill of choosing all`,
      value: standstill(longestOfChoice),
      aim: 'under 100 ms',
    },
    {
      name: `Memory after ${OPENINGS} openings`,
      value: `${(after / before).toFixed(2)} times (${Math.round(after)} : ${Math.round(before)} MB)`,
      aim: 'under 1.1 times',
    },
  ];
}

async function fillProject(
  folder: string,
  projectId: string,
  rows: number,
  columns = COLUMNS,
): Promise<void> {
  mkdirSync(join(folder, 'assets/images'), { recursive: true });
  for (let index = 0; index < PICTURES; index++) {
    // The mean brightness rises from 60 to 177 over the 40 pictures, so each differs from the
    // others.
    const noise = { type: 'gaussian' as const, mean: 60 + index * 3, sigma: 40 };
    const create = { width: 1280, height: 720, channels: 3 as const, background: '#000', noise };
    const picture = await sharp({ create }).blur(6).jpeg({ quality: 80 }).toBuffer();
    writeFileSync(join(folder, `assets/images/${index}.jpg`), picture);
  }
  const url = (index: number) => `asset://${projectId}/images/${index % PICTURES}.jpg`;
  // Every fifth node is a plain image, the others are generated ones that carry their picture in
  // another field. With 20 columns, node 44 is a plain image at x 1200 and y 380, and shows
  // picture 4.
  const nodes = Array.from({ length: rows * columns }, (_, index) => ({
    id: `n${index}`,
    type: index % 5 === 4 ? 'image' : 'aiImage',
    position: { x: (index % columns) * STEP.x, y: Math.floor(index / columns) * STEP.y },
    style: { width: 260, height: 'auto' },
    data:
      index % 5 === 4
        ? { label: `Picture ${index}`, imageUrl: url(index) }
        : { label: `Shot ${index}`, status: 'done', size: '1280x720', resultImageUrl: url(index) },
  }));
  // Links each node to its left neighbour; the first column has none and is dropped. Numbering
  // starts anew after the filter, so the source is worked out from the node's id: `n21` gets edge
  // `e19` from `n20`.
  const edges = nodes
    .filter((_, index) => index % columns > 0)
    .map(({ id }, index) => ({ id: `e${index}`, source: `n${Number(id.slice(1)) - 1}`, target: id }));
  // Begins at `n2`, since the row already links `n0` to `n1`. That makes 38 further links.
  const fromFirst = nodes.slice(2, LINKS_OF_FIRST).map(({ id }) => ({ source: 'n0', target: id }));
  // Only the projects with their own number of columns get these links. The prefix `f` keeps their
  // ids apart from the `e` ids above.
  if (columns !== COLUMNS) edges.push(...fromFirst.map((edge, index) => ({ id: `f${index}`, ...edge })));
  writeFileSync(join(folder, 'canvas.json'), JSON.stringify({ nodes, edges }));
}

/**
 * The code becomes the body of an async function, so it may await and return. It sees nothing of
 * this module; constants have to be written into the text beforehand.
 */
const run = (window: TestWindow, code: string) =>
  window.evaluate(`(async () => { ${code} })()`) as Promise<unknown>;

/**
 * The count matters as much as the flag: `every` is true for an empty list, and would pass before
 * any node is there.
 */
const allLoaded = `(() => {
  const pictures = [...document.querySelectorAll('.react-flow__node img')];
  return pictures.length >= ${ROWS * COLUMNS} && pictures.every((picture) => picture.dataset.loaded !== undefined);
})()`;

/** From the click until the pictures in sight are on the screen. */
async function open(window: TestWindow): Promise<number> {
  await window.waitFor('.project-sidebar');
  // Only pictures that overlap the window are waited for, and at least one must be there. The last
  // frame after the loop lets the final picture be drawn. The entry is found by its Chinese or
  // English name.
  return Number(
    await run(
      window,
      `
      const entry = [...document.querySelectorAll('.project-sidebar button, .project-sidebar a')]
        .find(({ textContent, ariaLabel }) => /画布|Canvas/.test(textContent + ariaLabel));
      const before = performance.now();
      entry.click();
      const isThere = () => {
        const pictures = [...document.querySelectorAll('.react-flow__node img')].filter((picture) => {
          const { left, top, right, bottom } = picture.getBoundingClientRect();
          return right > 0 && bottom > 0 && left < innerWidth && top < innerHeight;
        });
        return pictures.length > 0 && pictures.every((picture) => picture.dataset.loaded !== undefined);
      };
      while (!isThere()) await new Promise(requestAnimationFrame);
      await new Promise(requestAnimationFrame);
      return performance.now() - before;`,
    ),
  );
}

async function reopen(window: TestWindow): Promise<number> {
  // Waits until the old canvas is gone; otherwise `open` could find the old pictures and stop its
  // clock at once. The time for leaving is not measured.
  await run(
    window,
    `
    const entry = [...document.querySelectorAll('.project-sidebar button, .project-sidebar a')]
      .find(({ textContent, ariaLabel }) => /概览|Overview/.test(textContent + ariaLabel));
    entry.click();
    while (document.querySelector('.react-flow')) await new Promise(requestAnimationFrame);`,
  );
  return open(window);
}

/** Answers how long the page has stood still at most, since it was called. */
async function watchStandstills(window: TestWindow): Promise<() => Promise<number>> {
  // The leading 0 gives `Math.max` an answer when no long task was seen. A second call in the same
  // page starts a new list to which the earlier observer also adds; duplicates do not change a
  // maximum.
  await run(
    window,
    `window.standstills = [0];
    new PerformanceObserver((list) => {
      window.standstills.push(...list.getEntries().map(({ duration }) => duration));
    }).observe({ type: 'longtask' });`,
  );
  return async () => Number(await run(window, 'return Math.max(...window.standstills);'));
}

async function showAll(window: TestWindow): Promise<void> {
  await window.click('.canvas-zoom button:last-child');
  // Gives the view a second to settle before anything is measured.
  await new Promise((resolve) => setTimeout(resolve, 1000));
}

async function openProject(window: TestWindow, name: string): Promise<void> {
  await window.page.reload();
  await window.click(`.project-card ::-p-text(${name})`);
  await open(window);
}

/** Answers how many frames came late while the node was dragged, or nothing was done. */
async function drag(window: TestWindow, nodeId?: string): Promise<number> {
  // Without an id no node matches, and the optional calls send no events. A frame is late beyond
  // 25 ms, between one frame of 60 a second (16.7) and two (33.3). The sine makes two full turns:
  // at step 15 it is 1 and the pointer is 64 right and 34 down, and in the end it is released
  // where it began.
  return Number(
    await run(
      window,
      `
      const node = document.querySelector('.react-flow__node[data-id="${nodeId}"]');
      const { left = 0, top = 0 } = node?.getBoundingClientRect() ?? {};
      const mouse = (type, target, dx, dy) => target?.dispatchEvent(new MouseEvent(type, {
        bubbles: true, cancelable: true, view: window, clientX: left + 5 + dx, clientY: top + 5 + dy, buttons: 1,
      }));
      mouse('mousedown', node, 0, 0);
      // What the first step changes around the node is no part of the movement.
      mouse('mousemove', node && window, 4, 4);
      await new Promise((resolve) => setTimeout(resolve, 300));
      let last = await new Promise(requestAnimationFrame);
      let late = 0;
      for (let at = 0; at < ${FRAMES}; at++) {
        const turn = Math.sin((at / ${FRAMES}) * Math.PI * 4);
        mouse('mousemove', node && window, turn * 60 + 4, turn * 30 + 4);
        const now = await new Promise(requestAnimationFrame);
        if (now - last > 25) late += 1;
        last = now;
      }
      mouse('mouseup', node && window, 0, 0);
      return late;`,
    ),
  );
}

/** The browser tells only those of 50 ms and more. */
const standstill = (longest: number) => (longest ? `${Math.round(longest)} ms` : 'under 50 ms');

/** Moves a node and saves; answers the longest standstill. */
async function saveOnce(window: TestWindow): Promise<number> {
  // Moving a node gives the save something to write. The watch begins half a second later, so the
  // drag itself is not counted.
  await drag(window, 'n900');
  await new Promise((resolve) => setTimeout(resolve, 500));
  const longest = await watchStandstills(window);
  await window.click('[aria-label="保存"]');
  await window.waitFor('[aria-label="已保存"]');
  // Work that follows the notice of the save still counts if it falls within this time.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  return longest();
}

async function chooseAll(window: TestWindow): Promise<number> {
  const longest = await watchStandstills(window);
  await window.page.keyboard.down('Control');
  await window.page.keyboard.press('a');
  await window.page.keyboard.up('Control');
  // One selected node is enough to go on; the wait after it covers the work on the rest.
  await window.waitFor('.react-flow__node.selected');
  await new Promise((resolve) => setTimeout(resolve, 1500));
  return longest();
}

interface Answer {
  /** What the page's main thread does for one frame, in milliseconds. */
  frame: number;
  /** Frames in a second. */
  rate: number;
}

/** One step of a gesture for each frame, as a steady hand gives them. */
async function answers(window: TestWindow): Promise<Record<'dragging' | 'panning' | 'zooming', Answer>> {
  const session = await window.page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  // `begin`, `step` and `end` are pieces of page code put into one script, where they can use
  // `mouse`, `wheel`, `x` and `y`; `step` also has `turn`, which swings between -1 and 1.
  const measure = async (begin: string, step: string, end = ''): Promise<Answer> => {
    // The time that the thread has worked, not that which other programs have taken from it.
    const busy = async () => {
      const { metrics } = await session.send('Performance.getMetrics');
      // A running total in seconds, so only the difference between two readings means anything.
      return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0;
    };
    const before = await busy();
    const time = Number(
      await run(
        window,
        `
        const box = document.querySelector('.react-flow').getBoundingClientRect();
        const [x, y] = [box.left + box.width / 2, box.top + box.height / 2];
        const pane = document.querySelector('.react-flow__pane');
        const mouse = (type, target, dx, dy) => target.dispatchEvent(new MouseEvent(type, {
          bubbles: true, cancelable: true, view: window, clientX: x + dx, clientY: y + dy, buttons: 1,
        }));
        const wheel = (given) => pane.dispatchEvent(new WheelEvent('wheel', {
          bubbles: true, cancelable: true, view: window, clientX: x, clientY: y, ...given,
        }));
        ${begin}
        const before = performance.now();
        for (let at = 0; at < ${FRAMES}; at++) {
          const turn = Math.sin((at / ${FRAMES}) * Math.PI * 4);
          ${step}
          await new Promise(requestAnimationFrame);
        }
        const time = performance.now() - before;
        ${end}
        return time;`,
      ),
    );
    // Seconds of work become milliseconds a frame: 0.6 s over 120 frames is 5 ms. The rate uses
    // the time on the clock instead, so 2000 ms gives 60 a second.
    return { frame: ((await busy()) - before) * (1000 / FRAMES), rate: FRAMES / (time / 1000) };
  };
  // The gestures run one after another on the same canvas. Dragging takes the node under the
  // middle of the canvas, or the first one if none is there. The wheel steps of panning and
  // zooming add up to zero over the two turns. A wheel event with `ctrlKey` is how browsers report
  // a pinch.
  return {
    dragging: await measure(
      `const node = document.elementsFromPoint(x, y).map((element) => element.closest('.react-flow__node')).find(Boolean)
         ?? document.querySelector('.react-flow__node');
       mouse('mousedown', node, 0, 0);`,
      `mouse('mousemove', window, turn * 120 + 2, turn * 60);`,
      `mouse('mouseup', window, 0, 0);`,
    ),
    panning: await measure('', 'wheel({ deltaX: turn * 40, deltaY: turn * 20 });'),
    zooming: await measure('', 'wheel({ deltaY: turn * 3, ctrlKey: true });'),
  };
}

/** What the browser alone needs to move as many pictures: on a busy machine all figures grow alike. */
async function measurePictures(window: TestWindow): Promise<number> {
  const session = await window.page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const busy = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0;
  };
  // Lays 500 copies of one picture in the same grid as the nodes, without any canvas code. The
  // second of waiting at the end keeps loading and first drawing out of the measurement.
  await run(
    window,
    `
    const [picture] = document.querySelectorAll('.react-flow__node img');
    const plane = document.createElement('div');
    plane.id = 'bare';
    plane.style.cssText = 'position: fixed; inset: 0; transform-origin: 0 0; background: #000; z-index: 1000';
    for (let at = 0; at < ${ROWS * COLUMNS}; at++) {
      const copy = plane.appendChild(new Image(260, 146));
      copy.src = picture.src;
      const [x, y] = [(at % ${COLUMNS}) * ${STEP.x}, Math.floor(at / ${COLUMNS}) * ${STEP.y}];
      copy.style.cssText = 'position: absolute; transform: translate(' + x + 'px, ' + y + 'px)';
    }
    document.body.append(plane);
    await new Promise((resolve) => setTimeout(resolve, 1000));`,
  );
  const before = await busy();
  // Moves the whole plane by one pixel a frame, at a fifth of its size.
  await run(
    window,
    `
    const plane = document.getElementById('bare');
    for (let at = 0; at < ${FRAMES}; at++) {
      plane.style.transform = 'translate(' + at + 'px, ' + at + 'px) scale(0.2)';
      await new Promise(requestAnimationFrame);
    }`,
  );
  // The same unit as `frame` in `answers`, so that `bench` can divide one by the other.
  return ((await busy()) - before) * (1000 / FRAMES);
}

async function usedMemory(window: TestWindow): Promise<number> {
  const session = await window.page.createCDPSession();
  // Without this, garbage not yet collected would pass for memory that is still held.
  await session.send('HeapProfiler.collectGarbage');
  const { JSHeapUsedSize = 0 } = await window.page.metrics();
  await session.detach();
  return JSHeapUsedSize / 1e6;
}
