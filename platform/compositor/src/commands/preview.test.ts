import type { ChildProcess } from 'node:child_process';
import { renameSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import { launch } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { buildProgram, makeWorkspace, type Program } from '../../test/program';
import { findBrowsers } from '../engine/findBrowsers';

const page = (
  colour: string,
) => `<body style="margin:0"><div data-composition-id="film" data-start="0" data-duration="4" data-width="100" data-height="100">
<div id="a" class="clip" data-start="1" data-duration="2" data-track-index="3" style="height:100px;background:${colour}"></div></div>`;

declare const play: HTMLElement;
declare const time: HTMLElement;

let program: Program;
let folder: string;
let port: number;
let child: ChildProcess;

beforeAll(async () => {
  program = await buildProgram();
  folder = makeWorkspace(page('#f00'), { '.env': 'secret', 'notes.txt': 'notes' });
  port = await freePort();
  child = program.start(folder, ['preview', '--port', String(port)]);
  await vi.waitFor(async () => expect(await ask('localhost', 'HEAD')).toBe(200), {
    timeout: 15_000,
    interval: 50,
  });
});
afterAll(() => {
  child.kill();
});

async function freePort(): Promise<number> {
  const server = createServer();
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}

function ask(
  host: string,
  method = 'GET',
  path = '/',
  headers: Record<string, string> = {},
): Promise<number> {
  return new Promise((resolve, reject) => {
    request({ host, port, method, path, headers }, (answer) => {
      answer.resume();
      resolve(answer.statusCode!);
    })
      .on('error', reject)
      .end();
  });
}

test('it answers this machine and no other site', async () => {
  expect(await ask('127.0.0.1', 'HEAD')).toBe(200);
  expect(await ask('127.0.0.1', 'GET', '/notes.txt')).toBe(200);
  expect(await ask('127.0.0.1', 'GET', '/%2eenv')).toBe(404);
  expect(await ask('127.0.0.1', 'GET', '/', { Host: `evil.example:${port}` })).toBe(403);
  expect(await ask('127.0.0.1', 'GET', '/notes.txt', { 'Sec-Fetch-Site': 'cross-site' })).toBe(403);
  // It would answer for the next film on this port.
  expect(await ask('127.0.0.1', 'GET', '/notes.txt', { 'Service-Worker': 'script' })).toBe(403);
  expect(await ask('127.0.0.1', 'GET', '/', { 'Sec-Fetch-Dest': 'document' })).toBe(302);
  const second = await program.run(folder, ['preview', '--port', String(port)]);
  expect(second).toEqual({ code: 1, stdout: '', stderr: `Port ${port} is in use by another program\n` });
});

test('the player shows the film at any time and takes up changes of the page', async () => {
  const browser = await launch({
    executablePath: findBrowsers()[0],
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  try {
    const player = await browser.newPage();
    await player.setViewport({ width: 600, height: 500 });
    await player.goto(`http://localhost:${port}`);
    const film = () => player.frames().find((frame) => frame.url().startsWith('http://127.0.0.1'))!;
    const look = () =>
      film().$eval(
        '#a',
        (clip) => `${getComputedStyle(clip).visibility} ${getComputedStyle(clip).backgroundColor}`,
      );
    await vi.waitFor(async () => expect(await look()).toBe('hidden rgb(255, 0, 0)'), 8000);
    expect(await player.$eval('.clip', (clip) => clip.textContent)).toBe('a');
    await player.$eval('#scrub', (scrub) => {
      (scrub as HTMLInputElement).value = '0.5';
      scrub.dispatchEvent(new Event('input'));
    });
    await vi.waitFor(async () => expect(await look()).toBe('visible rgb(255, 0, 0)'), 8000);

    writeFileSync(join(folder, 'new.tmp'), `${page('#00f')}<script>missing()</script>`);
    renameSync(join(folder, 'new.tmp'), join(folder, 'index.html'));
    await vi.waitFor(async () => expect(await look()).toBe('visible rgb(0, 0, 255)'), 8000);
    expect(await player.$eval('#error', (error) => error.textContent)).toContain('missing is not defined');

    // Played to its end, the film stops there.
    const state = () => player.evaluate(() => `${play.ariaLabel} ${time.textContent}`);
    await player.keyboard.press('End');
    await player.keyboard.press('ArrowLeft');
    await vi.waitFor(async () => expect(await state()).toBe('Play 0:03.97 / 0:04.00'), 8000);
    await player.keyboard.press(' ');
    await vi.waitFor(async () => expect(await state()).toBe('Play 0:04.00 / 0:04.00'), 8000);
  } finally {
    await browser.close();
  }
});

test('told to stop, it ends within a second', async () => {
  const ended = new Promise((resolve) => child.on('exit', resolve));
  const asked = performance.now();
  child.kill('SIGTERM');
  expect(await ended).toBe(130);
  expect(performance.now() - asked).toBeLessThan(1000);
});
