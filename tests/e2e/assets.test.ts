import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { clip, gate, picture } from '../doubles';
import { doubles, main, openStudio } from './openStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let project = '';

openStudio();
beforeAll(async () => {
  const made = await main.evaluate(() =>
    appBridge.project.create({ topic: '末班渡轮', projectType: 'short-drama', episodeCount: 2 }),
  );
  if (!made.success) throw new Error(made.error);
  project = join(doubles.home, '.tessaloom/projects', made.data.id);
  await main.page.reload();
  await main.click('.project-card ::-p-text(末班渡轮)');
});

const shownPicture = () =>
  main.page.$eval('[role="dialog"] .media-view img', (image) => (image as HTMLImageElement).naturalWidth);

test('of two files with one name in a series, each is looked at, and the one that is meant is deleted', async () => {
  const [first, second] = ['ep-001', 'ep-002'].map((episode) =>
    join(project, 'episodes', episode, 'assets/images/shot.png'),
  ) as [string, string];
  for (const [file, size] of [
    [second, '40x30'],
    [first, '80x60'],
  ] as const) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, await picture(size, size));
  }
  await main.click('.project-sidebar ::-p-text(素材)');
  await main.click('.asset-card__choose');
  await expect.poll(shownPicture).toBe(80);
  await main.page.keyboard.press('ArrowRight');
  await expect.poll(shownPicture).toBe(40);
  // There is no third.
  await main.page.keyboard.press('ArrowRight');
  expect(await main.text('[role="dialog"] .tl-steps')).toContain('2 / 2');

  await main.click('[role="dialog"] footer ::-p-text(删除)');
  await main.waitFor('[role="dialog"] ::-p-text(episodes/ep-002/assets/images/shot.png)');
  await main.click('.tl-dialog__foot .tl-button--danger');
  await expect.poll(() => existsSync(second)).toBe(false);
  await main.waitFor('.asset-library__count ::-p-text(1 个文件)');
  expect(existsSync(first)).toBe(true);
});

test('a stock film is found while the feed is still on its way, looked at, taken, and stands among the films', async () => {
  const late = gate();
  doubles.photos.answer(
    { path: '/v1/curated' },
    { delay: late.opened, json: { photos: [], total_results: 0 } },
  );
  await main.click('.asset-library [role="tab"] ::-p-text(Pexels)');
  await main.click('.stock-panel [role="tab"] ::-p-text(视频)');
  await main.type('.stock-panel input', '渡轮');
  await main.page.keyboard.press('Enter');
  await expect.poll(() => doubles.photos.seen({ path: '/v1/videos/search' })).toHaveLength(1);
  late.open();
  await main.click('.stock-card__select');
  await main.waitFor('[role="dialog"] video');
  await main.click('[role="dialog"] .tl-button--primary');
  await main.waitFor('[role="dialog"] ::-p-text(已导入)');
  await main.page.keyboard.press('Escape');

  await main.click('.asset-library [role="tab"] ::-p-text(视频)');
  await main.click('.asset-card__choose ::-p-text(pexels_1.mp4)');
  await main.waitFor('[role="dialog"] video');
  const folder = join(project, 'assets/videos');
  expect(readdirSync(folder)).toEqual(['pexels_1.mp4']);
  expect(readFileSync(join(folder, 'pexels_1.mp4')).equals(clip)).toBe(true);
});
