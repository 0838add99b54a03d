/*
 * Writes canvas.json straight into a project's folder, opens it in the running studio and compares
 * what the page shows with what the file holds afterwards. One program and one window, started
 * before the first test, serve both tests. The first is a single long session in which each step
 * works on the canvas the step before has left. The second compares the sizes that withKnownSizes
 * works out from the file with the sizes the page really draws.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { AI_NODE_TYPES, type CanvasDocument, readOpenCanvas, withKnownSizes } from '../../common/canvas';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

const home = mkdtempSync(join(tmpdir(), 'studio-'));
let studio: TestProgram;
let main: TestWindow;
let file: string;

beforeAll(async () => {
  studio = await startStudio({ home });
  main = await studio.window();
  const [id] = await addProjects(main, 'Ferry');
  file = join(home, '.tessaloom/projects', id!, 'canvas.json');
});
afterAll(() => studio.quit());

/**
 * Reads the file anew at each call. It is called inside vi.waitFor, which tries again after any
 * throw, so a read that cannot be parsed counts as "not yet".
 */
const stored = (): CanvasDocument => JSON.parse(readFileSync(file, 'utf8'));
/**
 * Index 0 gives id s1 and shotNumber 1. The edges below name these ids in their source handles, as
 * in shot-s1, so both must change together.
 */
const shots = ['Fog', 'Pier'].map((scene, at) => ({ id: `s${at + 1}`, shotNumber: at + 1, scene }));
const place = (x: number, y: number) => ({ position: { x, y }, style: { width: 260, height: 'auto' } });

test('looking at a canvas leaves its file alone; what the user does to it arrives there', async () => {
  // As an agent writes it: sizes, columns and many fields are missing.
  const text = JSON.stringify({
    nodes: [
      { id: 'cast', type: 'nodeGroup', position: { x: 0, y: 420 }, data: { label: 'Cast' } },
      { id: 'girl', type: 'aiImage', parentId: 'cast', ...place(10, 10), data: { label: 'Girl' } },
      { id: 'man', type: 'aiImage', parentId: 'cast', ...place(300, 10), data: { label: 'Man' } },
      { id: 'board', type: 'storyboard', position: { x: 0, y: 0 }, data: { label: 'Shots', shots } },
      { id: 'fog', type: 'aiImage', ...place(880, 0), data: { label: 'Fog' } },
      { id: 'pier', type: 'aiImage', ...place(880, 200), data: { label: 'Pier' } },
    ],
    edges: [
      { id: 'a', source: 'board', sourceHandle: 'shot-s1', target: 'fog' },
      { id: 'b', source: 'board', sourceHandle: 'shot-s2', target: 'pier' },
    ],
  });
  // Must happen before the project is opened, so that the canvas loads this text. The same string
  // is compared with the file after saving.
  writeFileSync(file, text);
  await main.click('.project-card');
  await main.click('.project-sidebar ::-p-text(画布)');
  await main.waitFor('.react-flow__edge');
  // From afar all links are in one drawing.
  for (let step = 0; step < 5; step++) await main.click('[aria-label="缩小"]');
  await vi.waitFor(async () => {
    // A drawing may hold several links, so paths cannot be counted. Each link begins with its own
    // M command: two links give two matches, even within one path.
    const lines = await main.page.$$eval('.far-edges .react-flow__edge-path', (paths) =>
      paths.flatMap((path) => path.getAttribute('d')!.match(/M/g)),
    );
    expect(lines).toHaveLength(2);
  });
  await main.click('[aria-label="适应画布"]');
  await main.waitFor('.react-flow__edges .react-flow__edge');
  // Zooming and fitting came before this, but no edit. Once the button says that all is saved, the
  // file must still be the same text to the last character: filled-in sizes or other spacing would
  // fail.
  await main.click('[aria-label="保存"]');
  await main.waitFor('[aria-label="已保存"]');
  expect(readFileSync(file, 'utf8')).toBe(text);

  // A deleted shot takes its link along.
  await main.click('[aria-label="删除 1"]');
  // Edge a started at the handle of shot s1 and goes with it; edge b, from shot s2, stays.
  await vi.waitFor(() => expect(stored().edges.map(({ id }) => id)).toEqual(['b']));

  // Deleted by key, after a question; back again.
  await main.click('[data-id="pier"]');
  await main.page.keyboard.press('Delete');
  await main.click('[role="dialog"] .tl-button--danger');
  // This wait cannot be dropped. The edges were ['b'] before the deletion too, so without it the
  // check after the undo could pass on the old file.
  await vi.waitFor(() => expect(stored().nodes.map(({ id }) => id)).not.toContain('pier'));
  await main.click('[aria-label="撤销"]');
  await vi.waitFor(() => expect(stored().edges.map(({ id }) => id)).toEqual(['b']));

  // A group takes its members along, and the question says so.
  const head = await main.page.waitForSelector('[data-id="cast"] .node-group__header');
  await head!.click({ offset: { x: 12, y: 12 } });
  await main.page.keyboard.press('Delete');
  // Three nodes are the group itself, Girl and Man. Escape then declines, because the next step
  // still needs the group.
  await main.waitFor('[role="dialog"] ::-p-text(3 个节点)');
  await main.page.keyboard.press('Escape');

  // What is added inside a group's frame belongs to the group.
  const box = (await head!.boundingBox())!;
  // The point is measured from the header: half its width across and 4 pixels below its lower
  // edge, which is inside the group's frame.
  await main.page.mouse.click(box.x + box.width / 2, box.y + box.height + 4, { button: 'right' });
  await main.click('[role="menu"] ::-p-text(添加故事板节点)');
  await vi.waitFor(() => {
    const added = stored().nodes.filter(({ type }) => type === 'storyboard');
    // The first storyboard has no parentId, so the list holds undefined beside 'cast'. The check
    // asks only that one of them belongs to the group.
    expect(added.map(({ parentId }) => parentId)).toEqual(expect.arrayContaining(['cast']));
  });
});

test('a node whose size is known without drawing it comes out as large', async () => {
  const [id] = await addProjects(main, 'Sizes');
  const looks = [{}, { status: 'error', errorMessage: 'No' }, { size: '720x1280', width: 720, height: 1280 }];
  // Each AI type appears in all three looks, followed by three media nodes. They are laid out
  // eight to a row: index 9 lands at x 300, y 500.
  const nodes = [
    ...AI_NODE_TYPES.flatMap((type) => looks.map((data) => ({ type, data }))),
    { type: 'image', data: { imageUrl: 'asset://none/images/a.png' } },
    { type: 'video', data: { videoUrl: 'asset://none/videos/a.mp4' } },
    { type: 'audio', data: {} },
  ].map((node, at) => ({
    ...node,
    id: `n${at}`,
    position: { x: (at % 8) * 300, y: Math.floor(at / 8) * 500 },
  }));
  const text = JSON.stringify({ nodes, edges: [] });
  writeFileSync(join(home, '.tessaloom/projects', id!, 'canvas.json'), text);
  await main.click('.project-card ::-p-text(Sizes)');
  await main.click('.project-sidebar ::-p-text(画布)');
  await main.click('[aria-label="适应画布"]');
  // Nodes without a known size are left out, as there is nothing to compare for them.
  const known = withKnownSizes(readOpenCanvas(text).nodes).flatMap(({ id, measured }) =>
    measured ? [[id, measured.width, measured.height]] : [],
  );
  // Guards the comparison below, which an empty list would pass whatever was drawn.
  expect(known.length).toBeGreaterThan(30);
  await vi.waitFor(async () => {
    // offsetWidth and offsetHeight ignore CSS transforms, so the zoom of the fitted view does not
    // change them.
    const drawn = await main.page.$$eval('.react-flow__node', (elements) =>
      (elements as HTMLElement[]).map((node) => [node.dataset.id, node.offsetWidth, node.offsetHeight]),
    );
    expect(drawn).toEqual(expect.arrayContaining(known));
  });
});
