import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer as createFreeServer } from 'node:http';
import { createServer, type Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AppBridge } from '../../bridge';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { picture } from '../doubles';
import { certificate } from '../doubles/certificate';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';
import { UserBrowser } from './UserBrowser';

/** That of the page. */
declare const appBridge: AppBridge;

let site: Server;
let browser: UserBrowser;
let studio: TestProgram;
let main: TestWindow;
let project: string;

/** What the platforms do, by host. */
const manners = {
  'zhuanlan.zhihu.com': { savesByItself: true, buttons: ['发布'], isSilent: false },
  'mp.weixin.qq.com': { savesByItself: false, buttons: ['保存为草稿'], isSilent: false },
  'member.bilibili.com': { savesByItself: false, buttons: ['存草稿', '发布'], isSilent: false },
};
type Host = keyof typeof manners;
let isWeixinSignedIn = true;

/**
 * The platforms in small. An editor takes what is pasted by a script of its own, or leaves that to the browser, fetches
 * the pictures to itself, and confirms a draft by words and a publication by the article's address.
 */
const editor = (host: Host) => `<!doctype html><title>Editor</title>
  <div id="room"></div><div id="said"></div>
  <script>
    const { savesByItself, buttons, isSilent } = ${JSON.stringify(manners[host])};
    const send = (state) => fetch('/save', { method: 'POST', body: JSON.stringify({
      state, title: document.querySelector('#title').value, html: document.querySelector('.ProseMirror').innerHTML }) });
    const press = async (button) => {
      if (isSilent) return;
      await send(button === '发布' ? 'public' : 'draft');
      said.textContent = button === '发布' ? '发布成功' : '草稿已保存';
      if (button === '发布') history.pushState(0, '', '/p/1');
    };
    setTimeout(() => {
      room.innerHTML = '<textarea id="title" placeholder="请输入标题"></textarea>'
        + '<div class="ProseMirror" contenteditable></div>'
        + buttons.map((button) => '<button onclick="press(this.innerText)">' + button + '</button>').join('');
      const text = document.querySelector('.ProseMirror');
      if (savesByItself) text.onpaste = (event) => {
        event.preventDefault();
        text.innerHTML = event.clipboardData.getData('text/html');
      };
      new MutationObserver(() => {
        for (const image of text.querySelectorAll('img[src^="data:"]')) {
          const { length } = image.src;
          setTimeout(() => { image.src = '/taken/' + length; }, 300);
        }
        if (savesByItself) setTimeout(press, 1500, '存草稿');
      }).observe(text, { childList: true });
    }, 500);
  </script>`;
const saved: { host: string; state: string; title: string; html: string }[] = [];

beforeAll(async () => {
  site = createServer(certificate, async (request, response) => {
    const host = request.headers.host as Host;
    if (request.url === '/save') {
      let body = '';
      for await (const chunk of request) body += chunk;
      saved.push({ host, ...JSON.parse(body) });
    }
    if (host === 'mp.weixin.qq.com' && request.url === '/' && isWeixinSignedIn) {
      return response.writeHead(302, { Location: '/home?token=7%2B7' }).end();
    }
    const names = {
      'www.zhihu.com': 'z_c0',
      'www.bilibili.com': 'SESSDATA',
      'mp.weixin.qq.com': 'slave_sid',
    };
    response.writeHead(200, {
      'Content-Type': 'text/html; charset=utf-8',
      'Set-Cookie': `${names[host as keyof typeof names]}=1; Path=/`,
    });
    const isEditor = /^\/(write|york|cgi-bin)/.test(request.url ?? '');
    response.end(isEditor ? editor(host) : '<title>Home</title>');
  });
  await new Promise<void>((ready) => site.listen(0, '127.0.0.1', ready));
  const { port: sitePort } = site.address() as AddressInfo;

  const home = mkdtempSync(join(tmpdir(), 'home-'));
  const services = join(home, 'services.json');
  const browserControlPort = await findPort();
  writeFileSync(services, JSON.stringify({ browserControlPort }));
  const sites = ['*.zhihu.com', '*.bilibili.com', 'mp.weixin.qq.com'];
  browser = new UserBrowser(browserControlPort, [
    `--host-resolver-rules=${sites.map((name) => `MAP ${name} 127.0.0.1:${sitePort}`).join(',')}`,
    '--ignore-certificate-errors',
  ]);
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
  site.closeAllConnections();
  site.close();
});

async function findPort(): Promise<number> {
  const server = createFreeServer();
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const { port } = server.address() as AddressInfo;
  await new Promise((closed) => server.close(closed));
  return port;
}

/** Puts a picture into the project; answers what stands for it in the editors that took it. */
async function put(path: string): Promise<string> {
  const file = await picture('300x200', path);
  mkdirSync(join(project, path, '..'), { recursive: true });
  writeFileSync(join(project, path), file);
  return `src="/taken/${'data:image/png;base64,'.length + file.toString('base64').length}"`;
}

function write(text: string): void {
  const file = join(project, 'publish.md');
  const header = existsSync(file) ? readFileSync(file, 'utf8').split('\n---\n')[0] : '---\nstage: publish';
  writeFileSync(file, `${header}\n---\n\n${text}`);
}

const picturesIn = (html: string) => [...html.matchAll(/src="[^"]*"/g)].map(String);
const choose = (platform: string) => main.click(`.publish__platforms ::-p-text(${platform})`);
const publish = () => main.click('.publish__go > button:enabled');
const said = (text: string) => main.waitFor(`.publish__results li ::-p-text(${text})`);

test('an article with pictures goes to two platforms, one of which refuses at first', async () => {
  const token = await main.evaluate(() => appBridge.mcp.getBrowserToken());
  if (!token.success) throw new Error(token.error);
  await vi.waitFor(async () => expect(await browser.connect(token.data.token)).toContain('Connected'));
  for (const name of ['www.zhihu.com', 'www.bilibili.com']) await browser.newTab(`https://${name}/`);

  const names = ['cover.png', 'sea (1).png', 'tower.png'];
  const pictures = await Promise.all(names.map((name) => put(`assets/images/${name}`)));
  const tower = `asset://${basename(project)}/images/tower.png`;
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
  manners['member.bilibili.com'].isSilent = true;
  await publish();
  await said('没有确认');
  const article = { title: '灯塔与海', html: expect.stringMatching(/<h2>一<\/h2>/) };
  expect(saved).toEqual([{ ...article, host: 'zhuanlan.zhihu.com', state: 'draft' }]);
  expect(picturesIn(saved[0]!.html)).toEqual(pictures);

  manners['member.bilibili.com'].isSilent = false;
  await main.click('button ::-p-text(重试失败平台)');
  await main.click('[role="radio"] ::-p-text(直接发布)');
  await publish();
  await said('已发布');
  expect(saved.slice(1)).toEqual([{ ...article, host: 'member.bilibili.com', state: 'public' }]);
  expect(picturesIn(saved[1]!.html)).toEqual(pictures);
});

test('what a platform wants of the user is said, and an article without one of its pictures stays here', async () => {
  await browser.newTab('https://mp.weixin.qq.com/');
  await main.click('[aria-label="刷新登录状态"]');
  manners['zhuanlan.zhihu.com'].buttons = [];
  saved.length = 0;
  await choose('公众号');
  await choose('知乎');
  await publish();
  await said('管理员扫码确认');
  await said('没有“发布”按钮');
  expect(saved.filter(({ host }) => host === 'mp.weixin.qq.com')).toMatchObject([{ state: 'draft' }]);

  await choose('知乎');
  isWeixinSignedIn = false;
  await publish();
  await said('要求重新登录');

  saved.length = 0;
  write('![](assets/images/gone.png)');
  await main.page.waitForSelector('.publish__article h2', { hidden: true });
  await publish();
  await main.waitFor('.publish__go ::-p-text(gone.png)');
  expect(saved).toEqual([]);
});
