/*
 * Plans and makes a film inside a project of two episodes, and switches the active episode between
 * planning and generating. The work must stay with the episode it was planned for: its canvas
 * fills while the other stays empty. Each test starts its own doubles and its own maker, and the
 * test leads the program partly by the bridge and partly by the page.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { type Doubles, startDoubles } from '../doubles';
import { playProductions } from '../doubles/production';
import { FilmMaker } from './FilmMaker';

/** That of the page. */
declare const appBridge: AppBridge;

let doubles: Doubles;
let maker: FilmMaker;
beforeEach(async () => {
  doubles = await startDoubles();
  playProductions(doubles, { isHurried: true });
  maker = new FilmMaker(doubles);
  await maker.open();
});
afterEach(async () => {
  await maker.studio.quit();
  await doubles.stop();
});

test('what was planned for one episode is made for it, though another one is open', async () => {
  const { window } = maker;
  const made = await window.evaluate(() =>
    appBridge.project.create({ topic: '灯塔', seriesMode: 'multi', episodeCount: 2 }),
  );
  if (!made.success) throw new Error(made.error);
  // The bridge made this project, so its id is handed to the maker here; the calls below read it
  // from there.
  maker.projectId = made.data.id;
  await window.page.reload();
  await window.click('.project-card ::-p-text(灯塔)');
  await maker.say('拍一支 5 秒的短片：海边的灯塔');
  // He puts notes of his own in the place of the research, and chooses another frame while the prompts wait for him.
  await window.waitFor('.interaction-bar ::-p-text(research.md)');
  writeFileSync(maker.path('research.md'), '# 灯塔\n\n它是红的。');
  await maker.approve('research.md', 'script.md', 'storyboard.md');
  await window.waitFor('.interaction-bar ::-p-text(assets-prompts.md)');
  // The frame changes after the storyboard is approved and before the prompts are. The media must
  // follow the later choice: 9:16 gives 720x1280, never 1280x720.
  await window.evaluate(
    (projectId) => appBridge.visualSpec.patch({ projectId, patch: { aspectRatio: '9:16' }, source: 'user' }),
    maker.projectId,
  );
  await maker.approve('assets-prompts.md', 'canvas.json');
  await maker.answer('就按这个方案');

  await window.evaluate(
    (projectId) => appBridge.project.update({ projectId, updates: { activeEpisodeId: 'ep-002' } }),
    maker.projectId,
  );
  await window.page.reload();
  await window.click('.project-card ::-p-text(灯塔)');
  // The canvas still has to show the first episode, although the second was made active before the
  // reload.
  await window.waitFor('.canvas-ready ::-p-text(第01集)');
  await maker.generate();
  await maker.waitForCut();
  const canvas = (id: string) => readFileSync(maker.path(`episodes/${id}/canvas.json`), 'utf8');
  expect(canvas('ep-001')).toContain('"status": "done"');
  expect(canvas('ep-001')).toContain('"size": "720x1280"');
  expect(canvas('ep-001')).not.toContain('1280x720');
  expect(JSON.parse(canvas('ep-002')).nodes).toEqual([]);
  expect(readFileSync(maker.path('episodes/ep-001/index.html'), 'utf8')).toContain('<video');
  // A canvas at the root of the project would belong to neither episode.
  expect(existsSync(maker.path('canvas.json'))).toBe(false);
});
