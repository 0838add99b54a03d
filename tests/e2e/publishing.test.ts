import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PublishingPlatform } from '../../platform/browser-control/server/publishing/platforms';
import { publishOn } from '../../platform/browser-control/server/publishing/publishOn';
import { StudioTab } from '../../platform/browser-control/server/StudioTab';
import { type RunningServer, startServer } from '../../platform/browser-control/server/startServer';
import { UserBrowser } from './UserBrowser';

let site: Server;
let address: string;
let server: RunningServer;
let browser: UserBrowser;

/**
 * A platform in small. Its editor takes what is pasted by a script of its own ("?own") or leaves that to the browser,
 * fetches pictures to itself, and confirms a draft by words, and a publication by the article's address.
 */
const editor = `<!doctype html><title>Editor</title>
  <div id="room"></div><div id="said"></div>
  <script>
    const make = () => {
      room.innerHTML = '<textarea placeholder="请输入标题"></textarea><div id="text" contenteditable></div>'
        + '<button onclick="save()">存草稿</button><button onclick="ask()">发布</button>';
      const text = document.querySelector('#text');
      if (location.search.includes('own')) text.onpaste = (event) => {
        event.preventDefault();
        text.innerHTML = event.clipboardData.getData('text/html');
      };
      new MutationObserver(() => {
        for (const image of text.querySelectorAll('img[src^="data:"]')) {
          setTimeout(() => { image.src = '/taken.png'; }, 300);
        }
      }).observe(text, { childList: true, subtree: true });
    };
    setTimeout(make, 500);
    const send = (state) => fetch('/save', { method: 'POST', body: JSON.stringify({
      state, title: document.querySelector('textarea').value, html: document.querySelector('#text').innerHTML }) });
    const save = async () => { await send('draft'); said.textContent = '草稿已保存'; };
    const ask = () => { said.innerHTML = '<button onclick="publish()">确定</button>'; };
    const publish = async () => { await send('public'); history.pushState(0, '', '/p/1'); };
  </script>`;
const saved: { state: string; title: string; html: string }[] = [];

beforeAll(async () => {
  site = createServer(async (request, response) => {
    if (request.url === '/save') {
      let body = '';
      for await (const chunk of request) body += chunk;
      saved.push(JSON.parse(body));
    }
    if (request.url === '/start') return response.writeHead(302, { Location: '/home?token=7%2B7' }).end();
    response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' });
    response.end(request.url?.startsWith('/editor') ? editor : '<title>Home</title>');
  });
  await new Promise<void>((ready) => site.listen(0, '127.0.0.1', ready));
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
  server = await startServer({ port: 0, token: 'secret' });
  browser = new UserBrowser(server.port);
  await browser.open();
  await browser.connect('secret');
});
afterAll(async () => {
  await browser.close();
  server.stop();
  site.closeAllConnections();
  site.close();
});

const article = {
  title: '灯塔',
  html: '<h2>一</h2><p>海边 草稿已保存</p><img src="data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA=">',
  text: '一',
};

function platform(more: Partial<PublishingPlatform> = {}): PublishingPlatform {
  return {
    id: 'small',
    name: '小站',
    signIn: { url: address, name: 'user' },
    editor: `${address}/editor?own`,
    title: 'textarea[placeholder*="标题"]',
    text: '#text',
    draft: { buttons: ['存草稿'], confirmed: /草稿已保存/ },
    direct: { buttons: ['发布', '确定'], confirmed: /^http:\S+\/p\/\d+\n/ },
    ...more,
  };
}

const publish = (target: PublishingPlatform, mode: 'draft' | 'direct', tab = 'publish') =>
  publishOn(target, article, mode, new StudioTab(server.browser, tab));

test('an article arrives whole in an editor, as a draft and in public', async () => {
  const html = expect.stringMatching(/<h2>一<\/h2><p>海边 草稿已保存<\/p><img src="\/taken.png">/);
  const draftUrl = `${address}/editor?own`;
  expect(await publish(platform(), 'draft')).toEqual({ target: 'small', success: true, draftUrl });
  expect(saved.splice(0)).toEqual([{ state: 'draft', title: '灯塔', html }]);

  // The site wants a visit to its start page first, and leaves pasting to the browser.
  const plain = platform({ startPage: `${address}/start`, editor: `${address}/editor?t={token}` });
  expect(await publish(plain, 'direct')).toEqual({ target: 'small', success: true });
  expect(saved.splice(0)).toEqual([
    { state: 'public', title: '灯塔', html: expect.stringContaining('taken.png') },
  ]);

  // Where a human has to confirm, the draft is there and the rest is told.
  expect(await publish(platform({ direct: undefined }), 'direct')).toMatchObject({
    success: false,
    draftUrl,
  });
});

test('only what the site confirms counts', async () => {
  const silent = platform({ draft: { buttons: ['存草稿'], confirmed: /已存档/ } });
  const changed = platform({ draft: { buttons: ['保存'], confirmed: /草稿/ } });
  const signedOut = platform({ startPage: `${address}/home` });
  await Promise.all([
    expect(publish(silent, 'draft', 'silent')).rejects.toThrow('没有确认'),
    expect(publish(changed, 'draft', 'changed')).rejects.toThrow('没有“保存”按钮'),
    expect(publish(signedOut, 'draft', 'signed out')).rejects.toThrow('重新登录'),
  ]);
});
