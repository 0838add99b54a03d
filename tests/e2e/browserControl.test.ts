import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { findPort } from './findPort';
import { startStudio } from './startStudio';
import { UserBrowser } from './UserBrowser';

const home = mkdtempSync(join(tmpdir(), 'home-'));
let site: Server;
let address: string;
let port: number;
let browser: UserBrowser;
let studio: TestProgram;
let main: TestWindow;

/** Such pages let no foreign script in, be it text or file. */
const STRICT = "default-src 'none'; script-src 'nonce-own'; require-trusted-types-for 'script'";
const page = (path: string) => `<!doctype html><title>Page ${path}</title>
  <h1>你好</h1><p>This is ${path}</p><a href="/second" target="_blank">Second</a>
  <label>Name <input id="name"></label><button id="greet">Greet</button><p id="greeting"></p>
  <script nonce="own">
    document.querySelector('#greet').onclick = () => {
      document.querySelector('#greeting').textContent = 'Hello ' + document.querySelector('#name').value;
    };
  </script>`;

beforeAll(async () => {
  site = createServer((request, response) => {
    const headers = { 'Content-Type': 'text/html; charset=utf-8', 'Content-Security-Policy': STRICT };
    response.writeHead(200, headers).end(page(request.url ?? ''));
  });
  address = `http://127.0.0.1:${await listen(site)}`;
  port = await findPort();
  browser = new UserBrowser(port);
  await Promise.all([browser.open(), start()]);
});
afterAll(async () => {
  await browser.close();
  await studio.quit();
  site.closeAllConnections();
  site.close();
});

async function start(): Promise<void> {
  const services = join(home, 'services.json');
  writeFileSync(services, JSON.stringify({ browserControlPort: port }));
  studio = await startStudio({ home, env: { TESSALOOM_SERVICES_FILE: services } });
  main = await studio.window();
}

async function listen(server: Server, at = 0): Promise<number> {
  await new Promise<void>((ready) => server.listen(at, '127.0.0.1', ready));
  return (server.address() as AddressInfo).port;
}

/** The text that a tool answers, as the studio's windows call it. */
async function call(toolName: string, args: object = {}): Promise<string> {
  const ask = JSON.stringify({ serverName: 'browser-control', toolName, args });
  const answer = (await main.evaluate(`appBridge.mcp.callTool(${ask})`)) as {
    error?: string;
    data?: { result: { content: { text: string }[] } };
  };
  return answer.data ? answer.data.result.content[0]!.text : `failed: ${answer.error}`;
}

const isListening = () =>
  new Promise<boolean>((tell) => {
    const socket = connect(port, '127.0.0.1');
    socket.on('connect', () => tell(true)).on('error', () => tell(false));
    socket.on('connect', () => socket.destroy());
  });

test('pages with a strict policy are read and operated, and the user goes on seeing his own', async () => {
  await vi.waitFor(async () => expect(await call('list_tabs')).toContain('extension is not connected'));
  expect(await browser.connect('wrong')).toContain('another token');
  const { data } = (await main.evaluate('appBridge.mcp.getBrowserToken()')) as { data: { token: string } };
  expect(await browser.connect(data.token)).toContain('Connected');
  const own = await browser.newTab(`${address}/own`);

  expect(await call('navigate', { url: `${address}/first` })).toContain('Page /first');
  expect(await call('get_web_content')).toMatch(/你好.*This is \/first.*- Second: http/s);
  expect(await call('read_page')).toContain('- textbox "Name" [#name]');
  await call('fill_input', { selector: '#name', value: 'Ann' });
  await call('click_element', { selector: '#greet' });
  expect(
    await call('inject_script', { code: 'return [document.querySelector("#greeting").textContent]' }),
  ).toBe('["Hello Ann"]');

  // What a page opens in a new tab is the page to go on with. The collectors have another tab, and keep theirs.
  await call('navigate', { url: `${address}/post`, newTab: false, tab: 'collectors' });
  await call('click_element', { selector: 'a' });
  const where = { code: 'return location.pathname' };
  expect(await call('inject_script', where)).toBe('/second');
  expect(await call('inject_script', { ...where, tab: 'collectors' })).toBe('/post');
  const tabs: { url: string; isActive: boolean }[] = JSON.parse(await call('list_tabs'));
  expect(tabs.filter(({ isActive }) => isActive).map(({ url }) => url)).toEqual([own.url()]);

  await (await browser.page(`${address}/second`))!.close();
  expect(await call('navigate', { url: `${address}/third` })).toContain('Page /third');
  expect(await call('navigate', { url: 'file:///etc/hosts' })).toContain('Only web addresses');
});

test('the extension is saved where the user wants it', async () => {
  const save = () => main.evaluate('appBridge.mcp.downloadExtension()');
  expect(await save()).toEqual({ success: false, error: '用户取消了下载' });
  const file = join(home, 'extension.zip');
  studio.choose(file);
  expect(await save()).toMatchObject({ success: true, data: { filePath: file } });
  expect(Object.keys(unzipSync(readFileSync(file)))).toContain('manifest.json');
});

test('the link comes back after a restart of the server, the studio and the browser', async () => {
  const isThere = () =>
    expect(call('navigate', { url: `${address}/again` })).resolves.toContain('Page /again');
  // Killed, it has no time to end what it started.
  studio.process.kill('SIGKILL');
  await vi.waitFor(async () => expect(await isListening()).toBe(false));
  await studio.quit();
  await start();
  await vi.waitFor(isThere);

  await browser.close();
  expect(await call('list_tabs')).toContain('not connected');
  await browser.open();
  await vi.waitFor(isThere);
});
