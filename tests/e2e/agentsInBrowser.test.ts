import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AppBridge } from '../../bridge';
import { type ChatRequest, picture } from '../doubles';
import { addProjects } from './addProjects';
import { findPort } from './findPort';
import { doubles, main, openStudio } from './openStudio';
import { PublishingSites } from './PublishingSites';
import { UserBrowser } from './UserBrowser';

/** That of the page. */
declare const appBridge: AppBridge;

const SECRET = '4711-0815';
let mail: Server;
let blog: Server;
const sites = new PublishingSites();
let browser: UserBrowser;
let projectId: string;
const hostOf = (server: Server) => `127.0.0.1:${(server.address() as AddressInfo).port}`;

openStudio(async ({ env }) => {
  const listen = (server: Server) =>
    new Promise<Server>((ready) => server.listen(0, '127.0.0.1', () => ready(server)));
  const html = {
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Security-Policy': "script-src 'nonce-own'; require-trusted-types-for 'script'",
  };
  mail = await listen(
    createServer(({ url }, response) => {
      const back = `<script nonce="own">setTimeout(() => location.replace('http://${hostOf(blog)}/'), 500)</script>`;
      const page = `<title>Code ${SECRET}</title><p>Your code: ${SECRET}</p>`;
      response.writeHead(200, html).end(url === '/detour' ? page + back : page);
    }),
  );
  blog = await listen(
    createServer(({ url }, response) => {
      const elsewhere = { '/go': '/', '/round': '/detour' }[url ?? ''];
      if (elsewhere) {
        return response.writeHead(302, { Location: `http://${hostOf(mail)}${elsewhere}` }).end();
      }
      return response.writeHead(200, html).end('<title>Blog</title><p>Nothing new</p>');
    }),
  );
  const port = await findPort();
  const file = env.TESSALOOM_SERVICES_FILE!;
  writeFileSync(
    file,
    JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), browserControlPort: port }),
  );
  await sites.start();
  browser = new UserBrowser(port, sites.browserArgs);
  await browser.open();
});
beforeAll(async () => {
  [projectId = ''] = await addProjects(main, 'Harbour');
  // Such a project answers all other questions by itself.
  const approving = { projectId, updates: { autoApprove: true } };
  expect(await main.evaluate((request) => appBridge.project.update(request), approving)).toMatchObject({
    success: true,
  });
  const token = await vi.waitFor(async () => {
    const { data } = (await main.evaluate(() => appBridge.mcp.getBrowserToken())) as {
      data: { token: string };
    };
    expect(data.token).not.toBe('');
    return data.token;
  });
  await vi.waitFor(async () => expect(await browser.connect(token)).toContain('Connected'));
  await vi.waitFor(async () =>
    expect(await main.evaluate(() => appBridge.mcp.getStatus({ name: 'browser-control' }))).toMatchObject({
      data: { status: 'connected' },
    }),
  );
  await browser.newTab(`http://${hostOf(mail)}/own?key=${SECRET}`);
});
afterAll(async () => {
  await browser.close();
  sites.stop();
  for (const server of [mail, blog]) {
    server.closeAllConnections();
    server.close();
  }
});

const use = (name: string, args: object = {}) => ({ name: `mcp_browser-control_${name}`, arguments: args });

const heard: string[] = [];
/** Plays one answer of a model, and notes what it was told before. */
const next =
  (...toolCalls: { name: string; arguments: object }[]) =>
  (request: ChatRequest) => {
    const last = request.messages.findLastIndex(({ role }) => role === 'assistant');
    heard.push(JSON.stringify(request.messages.slice(last + 1)));
    return toolCalls.length > 0 ? { toolCalls } : { text: '看完了。' };
  };
const send = async (text: string) => {
  await main.type('.composer__text:enabled', text);
  await main.click('.composer__send.tl-button--primary:enabled');
};
const answer = async (site: string, button: string) => {
  await main.waitFor(`.tool-request ::-p-text(打开 ${site}，并以你的身份)`);
  const before = heard.length;
  await main.click(`.interaction-bar button ::-p-text(${button})`);
  await vi.waitFor(() => expect(heard.length).toBeGreaterThan(before));
};

test('agents read and touch a site once the user has allowed it, and no other meanwhile', async () => {
  const [ofMail, ofBlog] = [`http://${hostOf(mail)}/`, `http://${hostOf(blog)}/`];
  const { chat } = doubles.gateway;
  const frame = `const mail = document.createElement('iframe');
    mail.src = ${JSON.stringify(ofMail)};
    document.body.append(mail);
    return new Promise((shown) => { mail.onload = () => shown('there'); });`;
  const breakout = '})(); document.title + (async function () {';
  chat.reply(
    { tool: 'mcp_browser-control_navigate' },
    next(use('list_tabs', { sites: [hostOf(mail)] })),
    next(use('navigate', { url: ofBlog }), use('navigate', { url: ofBlog })),
    next(use('get_web_content')),
    next(use('inject_script', { code: frame })),
    next(use('screenshot')),
    next(use('navigate', { url: `${ofBlog}round` })),
    next(use('navigate', { url: `${ofBlog}go` })),
    next(
      use('get_web_content', { tab: 'collectors', sites: [hostOf(mail)] }),
      use('read_page'),
      use('screenshot'),
      use('inject_script', { code: 'return document.title' }),
      use('inject_script', { code: breakout }),
      use('click_element', { selector: 'p' }),
    ),
    next(use('navigate', { url: ofMail, article: { title: 'Blog' } })),
    // What stands before the host is no host.
    next(use('navigate', { url: `http://blog.example@${hostOf(mail)}/` })),
    next(use('get_web_content'), use('read_page'), use('screenshot')),
    next(),
  );
  await main.click('.project-card ::-p-text(Harbour)');
  await send('看看我的邮箱');
  await answer(hostOf(blog), '确认');
  await answer(hostOf(mail), '拒绝');
  expect(heard[1]).toContain(hostOf(mail));
  expect(heard[3]).toContain('Nothing new');
  expect(heard[4]).toContain('there');
  expect(heard[5]).toContain('shows another site in a frame');
  expect(heard[6]).toContain('Blog');
  for (const refused of heard.slice(7, 9)) expect(refused).toContain(`The tab shows ${hostOf(mail)}`);
  expect(heard[7]).toContain(`Then open ${ofBlog}go again.`);
  expect(heard[8]!.match(/The tab shows/g)).toHaveLength(6);
  expect(heard.join()).not.toContain(SECRET);
  await answer(hostOf(mail), '确认');
  await main.waitFor('.chat-list ::-p-text(看完了。)');
  expect(heard.at(-1)).toContain(`Your code: ${SECRET}`);
  expect(heard.at(-1)).not.toMatch(/success.{1,6}false/);
});

test('those who work for the orchestrator ask through the talk; in the steps of an article nobody can', async () => {
  heard.length = 0;
  const shop = hostOf(blog).replace('127.0.0.1', 'localhost');
  const { chat } = doubles.gateway;
  const steps = [
    { stepId: 'article-notes', agentId: 'researcher', prompt: '看看' },
    { stepId: 'article', agentId: 'viral-writer', prompt: '写' },
  ];
  chat.reply(
    { tool: 'agent-researcher' },
    { toolCalls: [{ name: 'agent-researcher', arguments: { prompt: '看看商店' } }] },
    {
      toolCalls: [
        { name: 'dispatch_workflow', arguments: { workflowId: 'article', projectId, topic: '商店', steps } },
      ],
    },
    { text: '在写了。' },
  );
  chat.reply(
    { tool: 'mcp_browser-control_navigate' },
    next(use('navigate', { url: `http://${shop}/` })),
    next(),
    next(use('navigate', { url: `http://${shop}/` }), use('navigate', { url: 'http://elsewhere.test/' })),
    next(),
  );
  await send('看看商店，再写一篇文章');
  await answer(shop, '确认');
  await vi.waitFor(() => expect(heard).toHaveLength(4));
  expect(heard[3]).toContain('Blog');
  expect(heard[3]).toContain('cannot be asked');
});

test('an article from the talk goes where the user was told, with its picture', async () => {
  await browser.newTab('https://www.zhihu.com/');
  const file = await picture('300x200', 'sea');
  const images = join(doubles.home, '.tessaloom/projects', projectId, 'assets/images');
  mkdirSync(images, { recursive: true });
  writeFileSync(join(images, 'sea (1).png'), file);
  const article = { title: '夜里的港口', markdown: '海边\n\n![海](<assets/images/sea (1).png>)' };
  doubles.gateway.chat.reply(
    { tool: 'mcp_browser-control_publish_article' },
    next(use('publish_article', { targets: ['zhihu'], article })),
    next(),
  );
  heard.length = 0;
  await send('把文章存到知乎');
  await main.waitFor('.tool-request ::-p-text(把文章「夜里的港口」存为知乎的草稿)');
  await main.click('.interaction-bar button ::-p-text(确认)');
  await vi.waitFor(() => expect(heard).toHaveLength(2));
  expect(heard[1]).toContain('draftUrl');
  const taken = 'data:image/png;base64,'.length + file.toString('base64').length;
  expect(sites.saved).toMatchObject([
    { title: article.title, html: expect.stringContaining(`src="/taken/${taken}"`) },
  ]);
});
