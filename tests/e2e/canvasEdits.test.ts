/*
 * Checks that an edit made just before the window closes still reaches the disk, first for a moved
 * node and then for a project name. Both halves close the window straight after the input and then
 * poll the project's files. A pause before closing would hide the very loss they look for.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

const home = mkdtempSync(join(tmpdir(), 'studio-'));
let studio: TestProgram;
afterAll(() => studio.quit());

/** Takes a node at its name and lets it go elsewhere; answers at once. */
async function drag({ page }: TestWindow, nodeId: string, by: number): Promise<void> {
  const box = (await (await page.waitForSelector(`.react-flow__node[data-id="${nodeId}"]`))!.boundingBox())!;
  // Grabs the node 12 pixels below its upper edge, in the middle of its width.
  const [x, y] = [box.x + box.width / 2, box.y + 12];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + by, y + by, { steps: 5 });
  await page.mouse.up();
}

test('a node moved right before the window closes lies there the next time', async () => {
  studio = await startStudio({ home });
  const main = await studio.window();
  const [id] = await addProjects(main, 'Harbour');
  const file = join(home, '.tessaloom/projects', id!, 'canvas.json');
  const scene = { id: 'a', type: 'canvasScene', position: { x: 0, y: 0 }, data: { label: 'Fog' } };
  writeFileSync(file, JSON.stringify({ nodes: [scene], edges: [] }));
  const placeInFile = () => JSON.parse(readFileSync(file, 'utf8')).nodes[0].position.x;

  await main.click('.project-card ::-p-text(Harbour)');
  await main.click('button ::-p-text(画布)');
  await main.waitFor('.react-flow__node[data-id="a"]');
  // Opening alone has not moved the node, so a later change must come from the drag.
  expect(placeInFile()).toBe(0);
  await drag(main, 'a', 90);
  await main.close();
  // The pointer went 90 pixels, but the zoom decides how far that is on the canvas, hence only a
  // lower bound.
  await expect.poll(placeInFile).toBeGreaterThan(20);

  // So is a name that was being typed.
  await studio.clickIcon();
  const again = await studio.window();
  await again.click('.project-card ::-p-text(Harbour)');
  await again.click('[aria-label="重命名项目"]');
  // No Enter and no click elsewhere follows: closing the window has to be enough to keep the name.
  await again.page.keyboard.type('Fog');
  await again.close();
  const record = join(home, '.tessaloom/projects', id!, 'project.json');
  await expect.poll(() => JSON.parse(readFileSync(record, 'utf8')).topic).toBe('Fog');
});
