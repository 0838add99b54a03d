/*
 * Runs the built browser-control server as a real child process and reaches it mostly as a window
 * would, through ask(). Home and build folder are temporary, and the port is a free one handed
 * over in a services file. The tests share that port, the token file and the one browserMcp, so
 * each has to leave the server stopped for the next. The later ones call freePort, readNetstat and
 * loadToken directly.
 */
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { buildBrowserControl } from '../../../platform/browser-control/build';
import { app } from '../../../platform/desktop';
import { ask, dataOf } from '../../../tests/askAsWindow';
import { ensureBrowserControlEntry, updateSettings } from '../../settings';
import { mcpServerManager, registerMcpHandlers, startBrowserControl } from '..';
import { BrowserMcp, browserMcp } from './BrowserMcp';
import { freePort, readNetstat } from './freePort';
import { loadToken } from './loadToken';

const build = mkdtempSync(join(tmpdir(), 'build-'));
const program = join(build, 'mcp-servers/browser-control');
const home = mkdtempSync(join(tmpdir(), 'home-'));
const secrets = join(home, '.tessaloom/browser-control-secrets.json');
let port: number;

beforeAll(async () => {
  const resources = join(import.meta.dirname, '../../../resources');
  await buildBrowserControl(program, { icon: join(resources, 'assets/tl-icon.png') });
  vi.spyOn(app, 'folder').mockImplementation((kind) => (kind === 'build' ? build : resources));
  process.env.HOME = home;
  // Port 0 lets the system choose a free port. The listener is closed again at once, so that the
  // server can take that port.
  const free = await listen(createServer());
  port = free.port;
  free.server.close();
  const services = join(build, 'services.json');
  writeFileSync(services, JSON.stringify({ browserControlPort: port }));
  process.env.TESSALOOM_SERVICES_FILE = services;
  registerMcpHandlers();
});
afterAll(() => mcpServerManager.disconnectAll());

async function listen(server: Server): Promise<{ server: Server; port: number }> {
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  return { server, port: (server.address() as AddressInfo).port };
}

/**
 * Throws until the state is reached, which makes vi.waitFor try again; called directly, it is a
 * single check.
 */
const isConnected = async () =>
  expect(await dataOf(ask('mcp:getStatus', { name: 'browser-control' }))).toEqual({ status: 'connected' });

test('the server is there again after it died, and ends with the studio', async () => {
  const serverUrl = `http://127.0.0.1:${port}/mcp`;
  await updateSettings((settings) => {
    ensureBrowserControlEntry(settings, { serverUrl });
    return settings;
  });
  const stop = startBrowserControl();
  await vi.waitFor(isConnected);
  const { token } = await dataOf(ask('mcp:getBrowserToken'));
  expect(JSON.parse(readFileSync(secrets, 'utf8'))).toEqual({ token });

  // The field is private, hence Reflect. Killing the child directly leaves stopped false, so
  // BrowserMcp takes it for a crash.
  const died = Reflect.get(browserMcp, 'serverProcess') as ChildProcess;
  const restarted = once(browserMcp, 'restarted');
  died.kill('SIGKILL');
  // The event carries one object, and once() gives its arguments as an array. It comes after the
  // 2000 ms delay of the first restart at the earliest.
  expect(await restarted).toEqual([{ port, url: serverUrl }]);
  await vi.waitFor(isConnected);
  // The count was 1 during the restart and went back to 0 when the server answered.
  expect(await dataOf(ask('mcp:getBrowserStatus'))).toMatchObject({
    isRunning: true,
    isBrowserLinked: false,
    restartCount: 0,
  });
  // This answer comes from the server itself, so the connection works although no browser is
  // linked.
  expect(JSON.stringify(await mcpServerManager.callTool('browser-control', 'list_tabs', {}))).toContain(
    'extension is not connected',
  );

  // A window connects without the token; another address under the same name does not get it.
  await ask('mcp:disconnect', { name: 'browser-control' });
  const config = { name: 'browser-control', transport: 'sse' as const, args: '' };
  expect(await ask('mcp:connect', { config: { ...config, command: serverUrl } })).toMatchObject({
    success: true,
  });
  await ask('mcp:disconnect', { name: 'browser-control' });
  const seen: unknown[] = [];
  const other = await listen(
    createServer((request, response) => {
      seen.push(request.headers.authorization);
      response.writeHead(401).end();
    }),
  );
  await ask('mcp:connect', { config: { ...config, command: `http://127.0.0.1:${other.port}/mcp` } });
  // Exactly one request came, and it had no Authorization header although the name was the same.
  expect(seen).toEqual([undefined]);
  other.server.close();

  await stop();
  expect(await dataOf(ask('mcp:getBrowserStatus'))).toMatchObject({ isRunning: false });
  // The log outlives the child: its first entry is still from the first start, after a restart and
  // a stop.
  expect((await dataOf(ask('mcp:getBrowserLogs'))).logs.at(0)).toMatch(/^\S+Z \[out\] Listening on/);
  await expect(fetch(serverUrl)).rejects.toThrow();
});

test('a server that is gone before it has answered may have published the article', async () => {
  await browserMcp.start();
  const command = `http://127.0.0.1:${port}/mcp`;
  const config = { name: 'browser-control', transport: 'sse' as const, args: '', command };
  // Two ways to lose the answer: the connection is cut while the server lives on, or the server
  // itself dies. The second reads serverProcess only when it is called.
  const gone = [
    () => ask('mcp:disconnect', { name: 'browser-control' }),
    () => (Reflect.get(browserMcp, 'serverProcess') as ChildProcess).kill('SIGKILL'),
  ];
  for (const go of gone) {
    await ask('mcp:connect', { config });
    const args = { targets: ['zhihu'], article: { title: 'Sea', markdown: 'Sea' } };
    const answer = ask('mcp:callTool', {
      serverName: 'browser-control',
      toolName: 'publish_article',
      args,
    });
    // By then it looks for the browser.
    await sleep(500);
    await go();
    expect(await answer).toMatchObject({ success: false, code: 'TOOL_UNANSWERED' });
  }
  await ask('mcp:disconnect', { name: 'browser-control' });
  // The kill in the second round has planned a restart. stop() clears that timer, or ends the
  // server if it is back already; the next test expects none to run.
  await browserMcp.stop();
});

test('a server that has ended is started by whoever connects to it', async () => {
  const command = `http://127.0.0.1:${port}/mcp`;
  const config = { name: 'browser-control', transport: 'sse' as const, args: '', command };
  expect(browserMcp.isRunning()).toBe(false);
  const answers = await Promise.all([ask('mcp:connect', { config }), ask('mcp:connect', { config })]);
  // At least one of the two connects has to succeed; how the other ends is left open.
  expect(answers).toContainEqual({ success: true, data: { name: 'browser-control' } });
  await isConnected();
  await ask('mcp:disconnect', { name: 'browser-control' });
  await browserMcp.stop();
});

test('why the server does not start stands in its log', async () => {
  // launch is private, so the prototype is cast to reach it. The error arises after the port is
  // free and takes the same way through begin() as a real one.
  const start = vi
    .spyOn(BrowserMcp.prototype as unknown as { launch(): void }, 'launch')
    .mockImplementation(() => {
      throw new Error('no such program');
    });
  await expect(browserMcp.start()).rejects.toThrow('no such program');
  start.mockRestore();
  expect(browserMcp.getLogs().at(-1)).toMatch(/\[err\] no such program$/);
});

test('a stop during the start leaves nothing behind', async () => {
  // begin() runs up to its first await before start() returns, so it has already set stopped to
  // false. The stop() below finds no child yet and sets it to true, and begin() then returns
  // before it launches anything.
  const started = browserMcp.start();
  await browserMcp.stop();
  await started;
  expect(browserMcp.isRunning()).toBe(false);
});

/**
 * Where lsof is not installed, status is null and the test below is skipped.
 */
const canFindListeners = process.platform === 'win32' || spawnSync('lsof', ['-v']).status === 0;

test.runIf(canFindListeners)('a server that an earlier run has left is ended', async () => {
  const env = { ...process.env, MCP_PORT: String(port), BROWSER_MCP_TOKEN: 'old' };
  // With 'pipe' the input stays open; the server ends when its input does and would not last until
  // freePort looks for it.
  const left = spawn(process.execPath, [join(program, 'server/index.bundle.mjs')], { env, stdio: 'pipe' });
  const ended = once(left, 'exit');
  // The first output is the line that says it is listening, so the port is taken from here on.
  await once(left.stdout, 'data');
  await freePort(port, () => false);
  await ended;
});

test('another program at the port is left alone, though it answers a ping', async () => {
  const other = await listen(createServer((_, response) => response.end('{"status":"ok"}')));
  let isGivenUp = false;
  const freed = freePort(other.port, () => isGivenUp);
  // freePort neither ends the other program nor returns while that one holds the port, so the 1000
  // ms run out first. Only the callback's true lets it finish.
  expect(await Promise.race([freed, sleep(1000, 'waits')])).toBe('waits');
  isGivenUp = true;
  await freed;
  expect(other.server.listening).toBe(true);
  other.server.close();
});

// Only 11 listens at 12307. 12 and 13 are the two ends of an open connection, and 1230 is merely
// the beginning of the number.
test('Windows names the listeners of just this port', () => {
  const lines = [
    'TCP    127.0.0.1:12307    0.0.0.0:0          LISTENING    11',
    'TCP    127.0.0.1:12307    127.0.0.1:50000    ESTABLISHED  12',
    'TCP    127.0.0.1:50000    127.0.0.1:12307    ESTABLISHED  13',
    'TCP    127.0.0.1:1230     0.0.0.0:0          LISTENING    14',
    '',
  ];
  expect(readNetstat(lines, 12307)).toEqual(['11']);
});

// An empty second value means that the file holds no usable token and a new one of 64 hex digits
// is expected.
test.each([
  ['{"token":"kept"}', 'kept'],
  ['{"token":', ''],
  ['{}', ''],
  ['[null]', ''],
])('a token file with %s', async (text, kept) => {
  writeFileSync(secrets, text, { mode: 0o644 });
  const token = await loadToken('');
  if (kept) expect(token).toBe(kept);
  else expect(token).toMatch(/^[0-9a-f]{64}$/);
  // A second load gives the same token, so a new one has been written to the file. The mask below
  // leaves just the permission bits: reading and writing for the owner alone.
  expect(await loadToken('')).toBe(token);
  if (process.platform !== 'win32') expect(statSync(secrets).mode & 0o777).toBe(0o600);
});
