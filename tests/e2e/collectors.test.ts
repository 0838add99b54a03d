/*
 * Collects posts through the studio's collector window, with a real browser connected to the
 * program and local doubles in place of the sites. beforeAll fills the doubles with thirty picture
 * posts and one film, starts browser and studio on a shared port, and joins them with a token. The
 * second test goes on with the list and the folder of the first, so the two must run in order.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, film, picture, startDoubles } from '../doubles';
import { browserArgsFor } from '../doubles/siteRules';
import { likesOf } from '../doubles/socialSites';
import { findFaults } from './findFaults';
import { findPort } from './findPort';
import { startStudio } from './startStudio';
import { UserBrowser } from './UserBrowser';

let doubles: Doubles;
let browser: UserBrowser;
let studio: TestProgram;
let window: TestWindow;
let folder: string;

/**
 * The number becomes four hex digits at the end: 30 gives 001e. Ids thus keep one length and
 * differ for each post.
 */
const noteId = (number: number) => `65a0b0c0d0e0f0a0b0c0${number.toString(16).padStart(4, '0')}`;

beforeAll(async () => {
  doubles = await startDoubles();
  folder = join(doubles.home, 'posts');
  mkdirSync(folder);
  const port = await findPort();
  const services = doubles.env.TESSALOOM_SERVICES_FILE!;
  const played = JSON.parse(readFileSync(services, 'utf8'));
  // The port has to be in the file before the studio starts. The other services are kept as they
  // were.
  writeFileSync(services, JSON.stringify({ ...played, browserControlPort: port }));

  const { socialSites, secureFiles } = doubles;
  for (let number = 1; number <= 30; number++) {
    secureFiles.put(`/${number}.jpg`, await picture('600x800', `${number * 7919}`, 'jpeg'));
    socialSites.put(noteId(number), `海边 ${number}`, `https://media.doubles.test/${number}.jpg`);
  }
  secureFiles.put('/film.mp4', await film());
  socialSites.put('A1b2C3d4', '夜色', 'https://media.doubles.test/film.mp4');

  browser = new UserBrowser(port, browserArgsFor(doubles));
  // Studio and browser start side by side, so either may be ready first; the wait below holds
  // until the status says connected.
  [studio] = await Promise.all([startStudio(doubles), browser.open()]);
  const main = await studio.window();
  await vi.waitFor(async () => {
    const { data } = (await main.evaluate("appBridge.mcp.getStatus({ name: 'browser-control' })")) as {
      data: { status: string };
    };
    expect(data.status).toBe('connected');
  });
  const { data } = (await main.evaluate('appBridge.mcp.getBrowserToken()')) as { data: { token: string } };
  expect(await browser.connect(data.token)).toContain('Connected');
  // void makes the expression undefined, so evaluate does not wait for the promise of the call.
  await main.evaluate('void appBridge.tools.openSocialCollect()');
  window = await studio.window('/social-collect');
});
afterAll(async () => {
  await browser.close();
  await studio.quit();
  await doubles.stop();
});

const namesIn = (folder: string) => readdirSync(folder).sort();

test('thirty posts: one is gone, one never ends, another platform works beside them, and the user has enough', async () => {
  const { socialSites, secureFiles } = doubles;
  // One that begins, and never ends.
  const body = (async function* () {
    // Sends 5000 bytes and then waits for a promise that nobody resolves, so the download stays
    // open until it is cancelled.
    yield Buffer.alloc(5000);
    await new Promise(() => undefined);
  })();
  // The user's browser asks for it too, as a cover.
  const isDownload = { path: '/3.jpg', headers: { range: /./ } };
  // Only a request with a range header gets this body; the cover is asked for without one and
  // loads as usual.
  secureFiles.answer(isDownload, { body });

  await window.click('::-p-text(账号主页)');
  await window.type('.collector input', 'https://www.xiaohongshu.com/user/profile/5f00');
  await window.click('button:enabled ::-p-text(采集列表)');
  await window.waitFor('.tool-window__head ::-p-text(30 个作品)');
  expect(await findFaults(window)).toEqual([]);
  // Deleted after the list was collected: the button still counts 30, and the loss shows only when
  // post 2 is downloaded.
  socialSites.posts.delete(noteId(2));
  studio.choose(folder);
  await window.click('button:enabled ::-p-text(开始下载 (30/30))');

  await window.click('.tool-job__name ::-p-text(视频号)');
  await window.type('.collector textarea', '看看 https://weixin.qq.com/sph/A1b2C3d4，很好');
  await window.click('button:enabled ::-p-text(采集列表)');
  studio.choose(folder);
  await window.click('button:enabled ::-p-text(开始下载 (1/1))');
  // This job finishes while the first is still under way, so one stuck download does not hold up
  // another platform.
  await window.waitFor('.collect-outcome ::-p-text(下载完成，共 1 个作品)');

  await window.click('.tool-job__name ::-p-text(小红书)');
  await window.waitFor('.post-card:nth-child(2) ::-p-text(作品不存在)');
  await window.waitFor('.post-card:nth-child(3)[data-state="working"]');
  // Makes sure that the endless download has really been asked for, so that cancelling hits it in
  // the middle.
  await secureFiles.waitFor(isDownload);
  await window.click('.tool-progress ::-p-text(取消)');
  // Post 1 was saved, post 2 failed and post 3 was cut off, which makes one downloaded and one
  // failed.
  await window.waitFor('.collect-outcome ::-p-text(已取消，已下载 1 个作品)');
  await window.waitFor('.collect-outcome ::-p-text(1 个失败)');
  // The list is exact: both jobs wrote into this folder, and the first 5000 bytes of post 3 have
  // left no file behind.
  expect(namesIn(folder)).toEqual([
    '2023-11-14_Ann_海边 1_1.jpg',
    'download-result.json',
    'notes.json',
    'unknown_Ann_夜色_1.mp4',
  ]);
  const [first] = JSON.parse(readFileSync(join(folder, 'notes.json'), 'utf8'));
  expect(first).toMatchObject({ noteId: noteId(1), likeCount: likesOf(noteId(1)) });
});

test('a job outlives its window, and a quit leaves nothing half done', async () => {
  const rest = join(folder, 'rest');
  studio.choose(rest);
  // One of the thirty was saved in the first run, and 30 - 1 = 29 are on offer now.
  await window.click('button:enabled ::-p-text(开始下载 (29/30))');
  await window.waitFor('.tool-progress');
  await window.close();
  const main = await studio.window();
  await main.evaluate('void appBridge.tools.openSocialCollect()');
  // The old window is closed, so the variable must take the new one before anything else is
  // clicked.
  window = await studio.window('/social-collect');
  await window.waitFor('.tool-progress ::-p-text(下载中)');
  // Post 3, which hung before, arrives this time. The quit follows at once, without waiting for
  // the job to report an outcome.
  await vi.waitFor(() => expect(namesIn(rest)).toContain('2023-11-14_Ann_海边 3_1.jpg'));
  await studio.quit();
  // No name starting with a dot may remain after the quit, while notes.json must already be there.
  expect(namesIn(rest).filter((name) => name.startsWith('.'))).toEqual([]);
  expect(namesIn(rest)).toContain('notes.json');
});
