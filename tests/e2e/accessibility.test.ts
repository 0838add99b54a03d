import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import axe from 'axe-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

const home = mkdtempSync(join(tmpdir(), 'studio-'));
let studio: TestProgram;
let main: TestWindow;

beforeAll(async () => {
  studio = await startStudio({ home });
  main = await studio.window();
  const [id = ''] = await addProjects(main, 'Harbour');
  const folder = join(home, '.tessaloom/projects', id);
  const nodes = [
    { id: 'fog', type: 'aiImage', position: { x: 0, y: 0 }, data: { label: 'Fog' } },
    { id: 'pier', type: 'image', position: { x: 400, y: 0 }, data: { label: 'Pier' } },
  ];
  const edges = [{ id: 'link', source: 'fog', target: 'pier' }];
  writeFileSync(join(folder, 'canvas.json'), JSON.stringify({ nodes, edges }));
  writeFileSync(
    join(folder, 'script.md'),
    '# Fog\n\n- one\n\n| Shot | Scene |\n| --- | --- |\n| 1 | Pier |\n',
  );
});
afterAll(() => studio.quit());

/** What the checker has to say of a window, in both themes. */
async function faults({ page }: TestWindow): Promise<string[]> {
  await page.evaluate(axe.source);
  const found: string[] = [];
  for (const value of ['light', 'dark']) {
    // Colours that are still on their way to others count as they are.
    await page.emulateMediaFeatures([
      { name: 'prefers-color-scheme', value },
      { name: 'prefers-reduced-motion', value: 'reduce' },
    ]);
    await page.waitForFunction((theme) => document.documentElement.dataset.theme === theme, {}, value);
    await page.waitForFunction(() =>
      document
        .getAnimations()
        .every(
          ({ playState, effect }) => playState !== 'running' || effect?.getTiming().iterations === Infinity,
        ),
    );
    const { violations } = (await page.evaluate('axe.run()')) as axe.AxeResults;
    for (const { id, nodes } of violations) {
      found.push(...nodes.map(({ html, target }) => `${value}: ${id}: ${target} ${html}`));
    }
  }
  return found;
}

test.each([
  ['home', '.top-bar__home', '.project-card'],
  ['talk', '.project-card ::-p-text(Harbour)', '.guide-welcome'],
  ['canvas', '.project-sidebar__nav ::-p-text(画布)', '.react-flow__edge'],
  ['node', '[data-id="fog"]', '.react-flow__node.selected'],
  ['assets', '.project-sidebar__nav ::-p-text(素材)', '[role="tablist"]'],
  ['document', '.project-documents ::-p-text(创意脚本)', '.ProseMirror h1'],
  ['settings', '.top-bar [aria-label="设置"]', '.settings-section'],
  ['inspiration', '.top-bar ::-p-text(灵感库)', '.reports'],
  ['memory', '.top-bar ::-p-text(记忆)', '.media-tasks__bar'],
  ['editing library', '.top-bar ::-p-text(剪辑素材库)', '.overlay-page .library-tools'],
  ['account', '.status-bar__account', '.overlay-page h1 ::-p-text(账号)'],
])('nothing on the page "%s" keeps anybody out', async (_, door, room) => {
  await main.click(door);
  await main.waitFor(room);
  expect(await faults(main)).toEqual([]);
  if (!(await main.page.$('.overlay-page'))) return;
  await main.page.keyboard.press('Escape');
  await main.page.waitForSelector('.overlay-page', { hidden: true });
});
