/*
 * Publishes articles from one studio through two real browsers to doubled platforms, and checks
 * which browser is used and that each article arrives once. The browsers reach the studio through
 * a small TCP relay that can cut the link at a chosen moment. The sites record saved articles and
 * the user agents that read them. The tests run in order: the first chooses the `work` browser,
 * and the later ones rely on that choice, even across a restart.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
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

const home = mkdtempSync(join(tmpdir(), 'home-'));
/**
 * Fixes the control port for every start of the studio. After a restart it listens where the relay
 * still leads.
 */
const services = join(home, 'services.json');
const sites = new PublishingSites();
/**
 * These objects are shared with the sites: changing `manners` changes how a platform behaves, and
 * the two lists fill up as requests come in.
 */
const { manners, saved, readers } = sites;
let work: UserBrowser;
let own: UserBrowser;
let studio: TestProgram;
let main: TestWindow;

/** The way from the browsers to the studio. It can break just when a button has been pressed. */
let way: Server;
let breaksAtPress = false;

/**
 * Returns the port on which the relay listens. It connects to the studio once for each browser
 * connection, so it can be laid before the studio runs.
 */
async function layWay(to: number): Promise<number> {
  way = createServer((browser) => {
    const server = connect(to, '127.0.0.1');
    // Closes both sides together. Each `close` event calls this again, which does nothing to a
    // socket already destroyed.
    const end = () => void [browser, server].map((socket: Socket) => socket.destroy());
    for (const socket of [browser, server]) socket.on('error', end).on('close', end);
    browser.pipe(server);
    // This direction is forwarded by hand, so that the data can be looked at on the way.
    server.on('data', (data) => {
      browser.write(data);
      if (!breaksAtPress || !data.includes('function pressButton')) return;
      // The command to press has already gone to the browser. From here on its answers no longer
      // reach the studio, and half a second later the link ends: the button is pressed, but the
      // studio doesn't hear of it. Clearing the flag first limits this to one break.
      breaksAtPress = false;
      browser.unpipe(server);
      setTimeout(end, 500);
    });
  });
  return listen(way);
}

async function listen(server: Server): Promise<number> {
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  return (server.address() as AddressInfo).port;
}

async function start(): Promise<void> {
  studio = await startStudio({ home, env: { TESSALOOM_SERVICES_FILE: services } });
  main = await studio.window();
}

beforeAll(async () => {
  const browserControlPort = await findPort();
  writeFileSync(services, JSON.stringify({ browserControlPort }));
  await sites.start();
  const port = await layWay(browserControlPort);
  // Each browser has its name as user agent, which is how `readers` tells them apart.
  const open = (name: string) => new UserBrowser(port, [...sites.browserArgs, `--user-agent=${name}`]);
  [own, work] = [open('own'), open('work')];
  await Promise.all([start(), own.open(), work.open()]);
});
afterAll(async () => {
  await Promise.all([own.close(), work.close()]);
  await studio.quit();
  way.close();
  sites.stop();
});
beforeEach(() => {
  // Emptied in place, because a new array would not be the one the sites write to.
  saved.length = 0;
  readers.length = 0;
});

const all = ['zhihu', 'weixin', 'bilibili'];

/** What the tool answers for an article, as text. */
const publish = (title: string, mode = 'direct', targets = all) =>
  main.evaluate(
    async (args) => {
      const call = { serverName: 'browser-control', toolName: 'publish_article', args };
      const answer = await appBridge.mcp.callTool(call);
      return answer.success
        ? (answer.data.result as { content: { text: string }[] }).content[0]!.text
        : `failed: ${answer.error}`;
    },
    { targets, mode, article: { title, markdown: `About ${title}` } },
  );
/** 知乎 keeps a draft by itself, whatever else is done with it. */
const titles = () => {
  // As soon as something is public, drafts are left out, except on `mp.weixin.qq.com`, where the
  // article stays a draft even in direct mode. Duplicates are kept, so an article saved twice
  // makes the comparison with `each` fail.
  const isPublic = saved.some(({ state }) => state === 'public');
  return saved
    .filter(({ host, state }) => !isPublic || state === 'public' || host === 'mp.weixin.qq.com')
    .map(({ host, title }) => `${host} ${title}`)
    .sort();
};
/**
 * Pairs every host in `manners` with every name, sorted in the same way as `titles`.
 */
const each = (...names: string[]) =>
  Object.keys(manners)
    .flatMap((host) => names.map((name) => `${host} ${name}`))
    .sort();

async function press(browser: UserBrowser): Promise<void> {
  const token = await main.evaluate(() => appBridge.mcp.getBrowserToken());
  if (!token.success) throw new Error(token.error);
  // Tries again until the browser reports the connection, as it may not be ready for it at once.
  await vi.waitFor(async () => expect(await browser.connect(token.data.token)).toContain('Connected'));
}

async function signIn(browser: UserBrowser): Promise<void> {
  const hosts = ['www.zhihu.com', 'www.bilibili.com', 'mp.weixin.qq.com'];
  for (const host of hosts) await browser.newTab(`https://${host}/`);
}

test('nothing goes out before it is known from which browser, and then from that one alone', async () => {
  for (const browser of [own, work]) await press(browser);
  await signIn(own);
  await signIn(work);
  // Both browsers are connected now, yet neither counts as chosen: the answer asks for Connect in
  // the one to use. Pressing it again in `work` settles that.
  expect(await publish('Tea')).toBe('在要用来发布的浏览器里点 Tessaloom 扩展，再按 Connect');
  expect(saved).toEqual([]);
  await press(work);
  // It comes last, and by itself.
  await own.close();
  await own.open();
  // `own` has connected last, but the choice holds: only `work` may turn up among the readers.
  await vi.waitFor(async () => expect(await publish('Tea', 'draft')).not.toContain('"success":false'));
  expect(titles()).toEqual(each('Tea'));
  expect(new Set(readers)).toEqual(new Set(['work']));
});

test('two articles at once are there once each, though a platform is slow and the link breaks', async () => {
  // The delay outlasts the cut link, so the studio has to cope with both in the same run.
  manners['member.bilibili.com'] = { ...manners['member.bilibili.com'], delayMs: 12_000, busyMs: 1500 };
  breaksAtPress = true;
  const answers = await Promise.all([publish('Tea'), publish('Coffee')]);
  // The flag is cleared only by the break itself, so this proves that it took place.
  expect(breaksAtPress).toBe(false);
  expect(titles()).toEqual(each('Tea', 'Coffee'));
  expect(new Set(readers)).toEqual(new Set(['work']));
  for (const answer of answers) {
    // `weixin` counts as failed in direct mode, but its entry carries the address of the draft
    // that was left there.
    expect(JSON.parse(answer).results).toEqual([
      { target: 'zhihu', success: true },
      {
        target: 'weixin',
        success: false,
        error: expect.stringContaining('管理员'),
        draftUrl: expect.any(String),
      },
      { target: 'bilibili', success: true },
    ]);
  }
  manners['member.bilibili.com'].delayMs = 0;
});

test('the same after a restart of everything; without the chosen browser nothing goes out', async () => {
  await Promise.all([work.close(), own.close()]);
  // SIGKILL leaves no time to save anything on the way out, so the chosen browser must already
  // have been stored.
  studio.process.kill('SIGKILL');
  await studio.quit();
  await start();
  await own.open();
  // With only `own` open the studio asks for Connect again instead of falling back on it. Once
  // `work` opens, it is used without another press.
  await vi.waitFor(async () => expect(await publish('Tea', 'draft')).toContain('再按 Connect'));
  expect(saved).toEqual([]);
  await work.open();
  await vi.waitFor(async () => expect(await publish('Tea', 'draft')).not.toContain('"success":false'));
  expect(titles()).toEqual(each('Tea'));
  expect(new Set(readers)).toEqual(new Set(['work']));
});

test('what no platform has confirmed is neither published nor failed, and goes nowhere by itself', async () => {
  for (const host of ['zhuanlan.zhihu.com', 'member.bilibili.com'] as const) manners[host].isSilent = true;
  // Without the pages of before.
  await work.close();
  await work.open();
  const [id = ''] = await addProjects(main, '灯塔');
  const project = join(home, '.tessaloom/projects', id);
  writeFileSync(join(project, 'cover.png'), await picture('300x200', 'cover'));
  writeFileSync(join(project, 'publish.md'), '---\nstage: publish\ncoverImage: cover.png\n---\n\n海边');
  await main.click('.project-card ::-p-text(灯塔)');
  await main.click('.project-sidebar__nav ::-p-text(预览)');
  await main.click('[role="radio"] ::-p-text(图文)');
  await main.click('[role="radio"] ::-p-text(直接发布)');
  await main.click('.publish__platforms ::-p-text(知乎)');
  await main.click('.publish__platforms ::-p-text(B站专栏)');
  await main.click('.publish__go > button:enabled');
  // The user goes on to read something else in that tab.
  const editor = await vi.waitFor(async () => {
    // The editor's tab opens some time after the button is pressed; throwing makes `waitFor` look
    // again.
    const page = await work.page('https://zhuanlan.zhihu.com/write');
    if (!page) throw new Error('No editor');
    return page;
  });
  await vi.waitFor(async () =>
    expect(await editor.evaluate('document.querySelector("#title")?.value')).toBe('灯塔'),
  );
  // The filled title shows that the work in the tab has begun; the pause gives the press of the
  // publish button time to happen before the page is left.
  await new Promise((pressed) => setTimeout(pressed, 3000));
  await editor.goto('https://zhuanlan.zhihu.com/p/9');

  await main.waitFor('.publish__results li:nth-child(2)[data-tone="warning"] ::-p-text(没有确认)');
  expect(await main.page.$$('.publish__results li[data-tone="warning"]')).toHaveLength(2);
  // No platform stays ticked and no button stands directly under the results, so nothing is set to
  // go out a second time.
  expect(await main.page.$$('.publish__platforms input:checked, .publish__results > button')).toEqual([]);
  expect(saved).toEqual([]);
});
