import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { type ChatRequest, type Doubles, messageText, startDoubles } from '../doubles';
import { playProductions } from '../doubles/production';
import { startProxy } from '../doubles/proxy';
import { FilmMaker } from './FilmMaker';
import { WISH } from './wholeFilm';

/** That of the page. */
declare const appBridge: AppBridge;

// An office whose proxy alone knows the names outside, and lets nobody through without name and password.

let doubles: Doubles;
let proxy: Awaited<ReturnType<typeof startProxy>>;
let maker: FilmMaker;

beforeAll(async () => {
  doubles = await startDoubles();
  playProductions(doubles, { isHurried: true });
  const { gateway, files, home, env } = doubles;
  files.put(
    '/tides.html',
    `<html><title>Tides</title><body><p>${'High water at nine. '.repeat(20)}</p></body>`,
  );
  const hosts = { 'gateway.doubles.test': gateway.url, 'web.doubles.test': files.url };
  proxy = await startProxy({ hosts, login: 'office:let me in' });
  files.url = 'https://web.doubles.test';
  const file = join(home, '.tessaloom/settings.json');
  const settings = JSON.parse(readFileSync(file, 'utf8'));
  settings.newApi.baseUrl = 'https://gateway.doubles.test';
  writeFileSync(file, JSON.stringify(settings));
  env.HTTPS_PROXY = `http://office:let%20me%20in@${proxy.host}`;
  maker = new FilmMaker(doubles);
  await maker.open();
  await maker.createProject();
});
afterAll(async () => {
  await maker.studio.quit();
  proxy.stop();
  await doubles.stop();
});

test('a film is made, a page read and a tool server asked through the proxy of an office', async () => {
  const server = import.meta.resolve('@modelcontextprotocol/server-everything/dist/index.js');
  const config = {
    name: 'everything',
    transport: 'stdio' as const,
    command: process.execPath,
    args: JSON.stringify(['-e', `import(${JSON.stringify(server)})`]),
  };
  const connected = await maker.window.evaluate((entry) => appBridge.mcp.connect({ config: entry }), config);
  expect(connected).toMatchObject({ success: true });

  const heard: string[] = [];
  const use = (name: string, args: object) => ({ toolCalls: [{ name, arguments: args }] });
  const next = (reply: object) => (request: ChatRequest) => {
    heard.push(messageText(request.messages.at(-1)!.content));
    return reply;
  };
  const { chat } = doubles.gateway;
  chat.reply({ tool: 'agent-researcher' }, use('agent-researcher', { prompt: 'Tides' }), {
    text: '九点涨潮。',
  });
  chat.reply(
    { tool: 'web_fetch' },
    next(use('web_fetch', { url: 'https://web.doubles.test/tides.html' })),
    next(use('web_fetch', { url: 'http://192.168.7.7/' })),
    next(use('mcp_everything_get-env', {})),
    next({ text: 'At nine' }),
  );
  await maker.say('查一下潮汐');
  await maker.window.waitFor('.chat-list ::-p-text(九点涨潮。)');
  expect(heard.slice(1)).toEqual(
    ['High water at nine', 'Blocked URL', 'NODE_EXTRA_CA_CERTS'].map((said) => expect.stringContaining(said)),
  );

  await maker.say(WISH);
  await maker.approve('research.md', 'script.md', 'storyboard.md', 'assets-prompts.md', 'canvas.json');
  await maker.answer('就按这个方案');
  await maker.generate();
  await maker.waitForCut();
  // The browser that shows the windows asks for things of its own.
  const asked = proxy.asked.filter((address) => /doubles\.test|[ /][\d.]+(?::\d+)?(?:\/|$)/.test(address));
  expect([...new Set(asked)].sort()).toEqual([
    'CONNECT gateway.doubles.test:443',
    'CONNECT web.doubles.test:443',
  ]);
  expect(maker.studio.output).not.toContain('let me in');
  expect(doubles.leaks()).toEqual([]);
});
