/*
 * Publishes articles from the program through a browser of its user to doubles of several
 * platforms. The studio and the browser find each other by a port written to a services file, and
 * are joined by a token that the program gives out. The tests write the article to disk, press
 * through the publishing page, change the manners of the platforms between attempts, and read from
 * `saved` what arrived where. They share one project and one choice of platforms and mode, so the
 * second test starts from what the first has left.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AppBridge } from '../../bridge';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { picture } from '../doubles';
import { addProjects } from './addProjects';
import { findPort } from './findPort';
import { PublishingSites } from './PublishingSites';
import { startStudio } from './startStudio';
import { UserBrowser } from './UserBrowser';

/** That of the page. */
declare const appBridge: AppBridge;

let browser: UserBrowser;
let studio: TestProgram;
let main: TestWindow;
let project: string;

const sites = new PublishingSites();
/**
 * The same objects that `sites` works with, not copies. They have to be changed in place, which is
 * why `saved` is emptied by its length.
 */
const { manners, saved } = sites;

beforeAll(async () => {
  await sites.start();
  const home = mkdtempSync(join(tmpdir(), 'home-'));
  const services = join(home, 'services.json');
  const browserControlPort = await findPort();
  // Both sides must know the port, so it is on disk before the studio starts; the browser gets the
  // same number directly.
  writeFileSync(services, JSON.stringify({ browserControlPort }));
  browser = new UserBrowser(browserControlPort, sites.browserArgs);
  [studio] = await Promise.all([
    startStudio({ home, env: { TESSALOOM_SERVICES_FILE: services } }),
    browser.open(),
  ]);
  main = await studio.window();
  const [id = ''] = await addProjects(main, '灯塔');
  project = join(home, '.tessaloom/projects', id);
});
afterAll(async () => {
  await browser.close();
  await studio.quit();
  sites.stop();
});

/** Puts a picture into the project; answers what stands for it in the editors that took it. */
async function put(path: string): Promise<string> {
  const file = await picture('300x200', path);
  mkdirSync(join(project, path, '..'), { recursive: true });
  writeFileSync(join(project, path), file);
  // The expected address ends in the length of the picture's data address: the prefix has 22
  // characters, so a file of 300 bytes, 400 in Base64, would give /taken/422.
  return `src="/taken/${'data:image/png;base64,'.length + file.toString('base64').length}"`;
}

function write(text: string): void {
  const file = join(project, 'publish.md');
  // Keeps the header that the program may have written into the file meanwhile, up to its closing
  // line, and replaces only the text below. A new file gets a header with just the stage.
  const header = existsSync(file) ? readFileSync(file, 'utf8').split('\n---\n')[0] : '---\nstage: publish';
  writeFileSync(file, `${header}\n---\n\n${text}`);
}

const picturesIn = (html: string) => [...html.matchAll(/src="[^"]*"/g)].map(String);
/**
 * A second press takes the platform out again, so what a call does depends on the choice so far.
 */
const choose = (platform: string) => main.click(`.publish__platforms ::-p-text(${platform})`);
const publish = () => main.click('.publish__go > button:enabled');
const said = (text: string) => main.waitFor(`.publish__results li ::-p-text(${text})`);

test('an article with pictures goes to two platforms, one of which refuses at first', async () => {
  const token = await main.evaluate(() => appBridge.mcp.getBrowserToken());
  if (!token.success) throw new Error(token.error);
  // The browser may need several attempts to connect, so the call is repeated until its answer
  // says so.
  await vi.waitFor(async () => expect(await browser.connect(token.data.token)).toContain('Connected'));
  for (const name of ['www.zhihu.com', 'www.bilibili.com']) await browser.newTab(`https://${name}/`);

  const names = ['cover.png', 'sea (1).png', 'tower.png'];
  // `Promise.all` keeps the order of the names: cover, sea, tower. The saved articles must show
  // their pictures in just this order.
  const pictures = await Promise.all(names.map((name) => put(`assets/images/${name}`)));
  const tower = `asset://${basename(project)}/images/tower.png`;
  // Two ways to name a picture of the project: a relative path, whose blank and brackets need the
  // angle brackets of Markdown, and an asset address in plain HTML.
  write(`## 一\n\n海边 草稿已保存\n\n![海](<assets/images/sea (1).png>)\n\n<img src="${tower}">\n`);
  await main.click('.project-card ::-p-text(灯塔)');
  await main.click('.project-sidebar__nav ::-p-text(预览)');
  await main.click('[role="radio"] ::-p-text(图文)');
  await main.click('button ::-p-text(从素材库选择)');
  await main.click('.asset-picker ::-p-text(cover.png)');
  await main.waitFor('.publish__cover img[data-loaded]');
  await main.click('button:enabled ::-p-text(全选已登录)');

  // The title is still being changed; saving it keeps the cover.
  await main.click('button ::-p-text(进入编辑模式)');
  await main.type('.publish__title', '与海');
  const { buttons } = manners['member.bilibili.com'];
  // Without buttons this platform cannot store a draft. The old list was kept above, so that the
  // second attempt can succeed.
  manners['member.bilibili.com'].buttons = [];
  await publish();
  await said('没有“存草稿”按钮');
  const article = { title: '灯塔与海', html: expect.stringMatching(/<h2>一<\/h2>/) };
  // Compares the whole list: one platform has the draft, and nothing arrived at the one that
  // refused.
  expect(saved).toEqual([{ ...article, host: 'zhuanlan.zhihu.com', state: 'draft' }]);
  expect(picturesIn(saved[0]!.html)).toEqual(pictures);

  manners['member.bilibili.com'].buttons = buttons;
  await main.click('button ::-p-text(重试失败平台)');
  await main.click('[role="radio"] ::-p-text(直接发布)');
  await publish();
  await said('已发布');
  // Exactly one new entry, for the platform that failed, now public. The other was not sent the
  // article a second time.
  expect(saved.slice(1)).toEqual([{ ...article, host: 'member.bilibili.com', state: 'public' }]);
  expect(picturesIn(saved[1]!.html)).toEqual(pictures);
});

test('what a platform wants of the user is said, and an article without one of its pictures stays here', async () => {
  await browser.newTab('https://mp.weixin.qq.com/');
  await main.click('[aria-label="刷新登录状态"]');
  // The mode is still direct publishing from the test before, so it is the 发布 button that is
  // missed here.
  manners['zhuanlan.zhihu.com'].buttons = [];
  saved.length = 0;
  await choose('公众号');
  await choose('知乎');
  await publish();
  await said('管理员扫码确认');
  await said('没有“发布”按钮');
  // Waiting for the administrator's scan is no failure: the article is already there as a draft.
  expect(saved.filter(({ host }) => host === 'mp.weixin.qq.com')).toMatchObject([{ state: 'draft' }]);

  // Only what has nothing of the article is still chosen.
  await choose('知乎');
  // 知乎 was still chosen and the press above took it out; this one brings 公众号 back, which had
  // dropped out because it holds the draft.
  await choose('公众号');
  // Signed out only after the page has read the state, so the refusal comes during publishing.
  sites.isWeixinSignedIn = false;
  await publish();
  await said('要求重新登录');

  saved.length = 0;
  write('![](assets/images/gone.png)');
  // The new text has no heading, so the vanished h2 shows that the page has read it. Without the
  // wait the old article, whose pictures exist, could still be sent.
  await main.page.waitForSelector('.publish__article h2', { hidden: true });
  await publish();
  await main.waitFor('.publish__go ::-p-text(gone.png)');
  // The missing picture is named on the page and nothing has been saved anywhere, not even the
  // text alone.
  expect(saved).toEqual([]);
});
