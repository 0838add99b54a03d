/*
 * Tries the mouse and keyboard habits of canvas programs on one small canvas: choosing, framing,
 * panning, undoing, deleting and adding. All tests share the window opened in beforeAll and run in
 * order, each on the nodes, view and selection left by the one before, so a test may depend on an
 * earlier one having cleaned up. The helpers measure elements on the page and turn them into
 * pointer moves, and the results are read back from the page's classes or from canvas.json.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

// What somebody expects who has used such canvases for years.

const home = mkdtempSync(join(tmpdir(), 'studio-'));
let studio: TestProgram;
let main: TestWindow;
let file: string;

/**
 * The prompt 'fog' is what the typing test starts from and expects to get back.
 */
const picture = (id: string, x: number, y: number) => ({
  id,
  type: 'aiImage',
  position: { x, y },
  style: { width: 260, height: 'auto' },
  data: { label: id, prompt: 'fog' },
});

beforeAll(async () => {
  studio = await startStudio({ home });
  main = await studio.window();
  // A fixed size keeps the layout the same from run to run, as the tests click and drag at
  // measured pixels.
  await main.page.setViewport({ width: 1440, height: 900 });
  const [id] = await addProjects(main, 'Harbour');
  file = join(home, '.tessaloom/projects', id!, 'canvas.json');
  // a and b lie side by side and c below a, so that a frame can take in the first two and leave c
  // out.
  const nodes = [picture('a', 0, 0), picture('b', 320, 30), picture('c', 0, 260)];
  const edges = [{ id: 'link', source: 'a', target: 'b' }];
  writeFileSync(file, JSON.stringify({ nodes, edges }));
  await main.click('.project-card ::-p-text(Harbour)');
  await main.click('.project-sidebar ::-p-text(画布)');
  await main.waitFor('.react-flow__edge');
});
afterAll(() => studio.quit());

/**
 * Answers in the order of the page's elements, not in the order of the clicks. It does not wait
 * for anything, which is why the tests poll it.
 */
const chosen = () =>
  main.page.$$eval('.react-flow__node.selected', (nodes) =>
    nodes.map((node) => (node as HTMLElement).dataset.id),
  );
/**
 * Waits for the element and gives its box in page pixels. Moving or zooming the view makes a box
 * outdated, so it is measured again before each use.
 */
const placeOf = async (selector: string) =>
  (await (await main.page.waitForSelector(selector))!.boundingBox())!;
const nodePlace = (id: string) => placeOf(`.react-flow__node[data-id="${id}"]`);

async function clickNode(id: string): Promise<void> {
  const { x, y, width, height } = await nodePlace(id);
  await main.page.mouse.click(x + width / 2, y + height / 2);
}

/**
 * The move is split into five steps, so the page sees the pointer travel rather than jump to its
 * goal.
 */
async function drag(from: [number, number], to: [number, number]): Promise<void> {
  const { mouse } = main.page;
  await mouse.move(...from);
  await mouse.down();
  await mouse.move(...to, { steps: 5 });
  await mouse.up();
}

/**
 * The work is awaited before the key goes up, so the key is held for the whole of a click or drag.
 */
async function withKey(key: 'Shift' | 'Control' | 'Space', work: () => Promise<unknown>): Promise<void> {
  await main.page.keyboard.down(key);
  await work();
  await main.page.keyboard.up(key);
}

test('nodes are chosen one by one, all at once, and not at all', async () => {
  const { keyboard } = main.page;
  await clickNode('a');
  await main.waitFor('.node-panel, [aria-label="AI 图片属性"], textarea');
  await withKey('Shift', () => clickNode('b'));
  await expect.poll(chosen).toEqual(['a', 'b']);
  // Of two no panel can tell: the node tree marks both.
  await main.waitFor('.node-tree');
  expect(await main.page.$$eval('.node-tree [aria-current]', ({ length }) => length)).toBe(2);
  // With Shift a click toggles: a was chosen and drops out, leaving b.
  await withKey('Shift', () => clickNode('a'));
  await expect.poll(chosen).toEqual(['b']);
  // Shift brings a back beside b; the plain click that follows then narrows the choice to a alone.
  await withKey('Shift', () => clickNode('a'));
  await clickNode('a');
  await expect.poll(chosen).toEqual(['a']);

  // Whatever was pressed last.
  await main.click('[aria-label="保存"], [aria-label="已保存"]');
  // The focus is on the save button now, yet the shortcut must still choose nodes. The next check
  // makes sure that it did not mark the page's text instead.
  await withKey('Control', () => keyboard.press('a'));
  await expect.poll(chosen).toEqual(['a', 'b', 'c']);
  expect(await main.page.evaluate(() => String(getSelection()))).toBe('');
  await keyboard.press('Escape');
  await expect.poll(chosen).toEqual([]);
});

test('after a frame was drawn around nodes, Escape leaves nothing lit, and the keys go on working', async () => {
  const { keyboard } = main.page;
  const [first, last] = [await nodePlace('a'), await nodePlace('b')];
  // The frame begins 15 pixels outside a and ends in the middle of b, so a node that is only
  // partly covered is chosen too.
  await withKey('Shift', () =>
    drag([first.x - 15, first.y - 15], [last.x + last.width / 2, last.y + last.height / 2]),
  );
  await expect.poll(chosen).toEqual(['a', 'b']);
  await keyboard.press('Escape');
  // Looks at everything on the canvas, not only at nodes, so a link that stayed lit would fail as
  // well.
  await expect.poll(() => main.page.$$('.react-flow .selected, .react-flow .highlighted')).toEqual([]);
  await withKey('Control', () => keyboard.press('a'));
  await keyboard.press('Delete');
  await main.waitFor('[role="dialog"] ::-p-text(3 个节点)');
  // The first Escape closes the question without deleting. Only when the dialog is gone may the
  // second one follow, which is meant for the canvas and its selection.
  await keyboard.press('Escape');
  await main.page.waitForSelector('[role="dialog"]', { hidden: true });
  await keyboard.press('Escape');
});

test('with Space held the pointer moves the view, also on a node', async () => {
  const before = [await nodePlace('a'), await nodePlace('c')];
  const [x, y] = [before[0]!.x + 60, before[0]!.y + 60];
  await withKey('Space', () => drag([x, y], [x + 80, y + 40]));
  const after = [await nodePlace('a'), await nodePlace('c')];
  // Both nodes moved by the same 80 pixels although the pointer was on a, so it was the view that
  // moved. The file confirms it: a still lies at 0, 0.
  expect(after.map((box, at) => Math.round(box.x - before[at]!.x))).toEqual([80, 80]);
  expect(JSON.parse(readFileSync(file, 'utf8')).nodes[0].position).toEqual({ x: 0, y: 0 });
});

test('what was typed in one go is taken back in one go', async () => {
  await clickNode('c');
  const { keyboard } = main.page;
  const prompt = '.right-panel textarea';
  await main.click(prompt);
  const text = () => main.page.$eval(prompt, (field) => (field as HTMLTextAreaElement).value);
  // Puts the cursor behind the existing 'fog', so the 13 typed characters are added to it. A
  // single undo must remove all 13.
  await keyboard.press('End');
  await keyboard.type(' over the sea');
  expect(await text()).toBe('fog over the sea');
  await withKey('Control', () => keyboard.press('z'));
  await expect.poll(text).toBe('fog');
});

test('a deleted node leaves the node tree, and a new one comes into sight', async () => {
  const { keyboard, mouse } = main.page;
  await clickNode('c');
  await keyboard.press('Delete');
  await main.click('[role="dialog"] .tl-button--danger');
  await main.waitFor('.node-tree');
  // The key was for the canvas, and so are the next ones.
  await keyboard.down('Control');
  await keyboard.press('z');
  await keyboard.up('Control');
  // No click came between the deletion and the undo. The node returns and is the chosen one again.
  await expect.poll(chosen).toEqual(['c']);
  await keyboard.press('Escape');
  await expect.poll(chosen).toEqual([]);
  // Each round adds a child from a's menu and takes the chosen node to be the new one. It must lie
  // within the upper and lower edge of the view; left and right are not checked.
  for (let child = 0; child < 6; child++) {
    const { x, y, width, height } = await nodePlace('a');
    await mouse.click(x + width / 2, y + height / 2, { button: 'right' });
    await main.click('[role="menu"] ::-p-text(AI 图片)');
    await main.page.waitForSelector('[role="menu"]', { hidden: true });
    await expect
      .poll(async () => {
        const [id] = await chosen();
        const [box, view] = [await nodePlace(id!), await placeOf('.react-flow')];
        return box.y >= view.y && box.y + box.height <= view.y + view.height;
      })
      .toBe(true);
    // Fitting the view brings a back into sight for the next right click. The pause lets the view
    // come to rest, as a box measured during the movement would send the click astray.
    await main.click('[aria-label="适应画布"]');
    await new Promise((resolve) => setTimeout(resolve, 300));
  }
});

test('an empty canvas offers two ways to begin, and its menu', async () => {
  const { keyboard, mouse } = main.page;
  // Gives the canvas the focus after the button clicks of the test before, so that the keys below
  // reach it.
  await main.page.focus('.canvas-graph__pane .canvas-graph__pane');
  await withKey('Control', () => keyboard.press('a'));
  await keyboard.press('Delete');
  await main.click('[role="dialog"] .tl-button--danger');
  await main.waitFor('.canvas-empty ::-p-text(从分镜脚本解析)');
  const { x, y, width } = await placeOf('.react-flow');
  await mouse.click(x + width / 2, y + 60, { button: 'right' });
  await main.waitFor('[role="menu"]');
  await keyboard.press('Escape');
  await main.click('.canvas-empty ::-p-text(空白画布)');
  await main.waitFor('.react-flow__node-canvasScene');
});
