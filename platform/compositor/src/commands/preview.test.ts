/*
 * Runs the real preview program on a small workspace and looks at it from outside, by plain
 * requests and through a browser. The tests share one folder, one preview and one browser, so a
 * page written by one test is still there for the next; those that depend on the page write their
 * own first. Waiting is done by repeating an expectation until it holds, as the player takes up
 * changes in its own time.
 */
import { type ChildProcess, spawnSync } from 'node:child_process';
import { renameSync, writeFileSync } from 'node:fs';
import { get, type IncomingMessage, request } from 'node:http';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import { type Browser, launch, type Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ffmpeg, makeWorkspace, program } from '../../test/program';
import { findBrowsers } from '../engine/findBrowsers';

/**
 * A film of four seconds whose one clip is seen from second 1 to second 3, so time 0 must show it
 * hidden and time 2 visible. The colour tells one version of the page from another.
 */
const page = (
  colour: string,
) => `<body style="margin:0"><div data-composition-id="film" data-start="0" data-duration="4" data-width="100" data-height="100">
<div id="a" class="clip" data-start="1" data-duration="2" data-track-index="3" style="height:100px;background:${colour}"></div></div>`;

/**
 * Browsers offer elements with an id as global variables; these two are used only inside the
 * player page.
 */
declare const play: HTMLElement;
declare const time: HTMLElement;

/**
 * Filled in by `beforeAll`, so they may be read only inside tests and helpers called from them.
 */
let folder: string;
let port: number;
let cookie: string;
let child: ChildProcess;
let browser: Browser;

beforeAll(async () => {
  folder = makeWorkspace(page('#f00'), { '.env': 'secret', 'notes.txt': 'notes' });
  ({ child, port, cookie } = await startPreview());
  // Chromium refuses to run its sandbox as root, so the flag is given only there.
  browser = await launch({
    executablePath: findBrowsers()[0],
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  // The preview prints the cookie as `name=value`; the browser needs the two parts apart.
  const [name = '', value = ''] = cookie.split('=');
  await browser.setCookie({
    name,
    value,
    domain: 'localhost',
    path: '/',
    httpOnly: true,
    sameSite: 'Strict',
  });
});
afterAll(async () => {
  await browser.close();
  child.kill();
});

/**
 * Starts the program and reads its output until the cookie shows up, which is also the sign that
 * the server is open. If the program ends first, its output ends too, the loop runs out and
 * another port is tried, five times at most.
 */
async function startPreview(): Promise<{ child: ChildProcess; port: number; cookie: string }> {
  for (let tries = 0; tries < 5; tries++) {
    const port = await freePort();
    const child = program.start(folder, ['preview', '--port', String(port)]);
    for await (const text of child.stdout!) {
      const cookie = /film=\w+/.exec(String(text))?.[0];
      if (cookie) return { child, port, cookie };
    }
    // Somebody else was quicker to take the port.
  }
  throw new Error('The preview does not start');
}

/**
 * Port 0 lets the system pick a free one. It is released before it is returned, so another program
 * can take it in between; `startPreview` tries again for that reason.
 */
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
  // `headers` comes after the cookie, so a test can replace it, as with `Cookie: ''`. Only the
  // status counts, but the body must be drained by `resume` to let the connection go.
  return new Promise((resolve, reject) => {
    request({ host, port, method, path, headers: { Cookie: cookie, ...headers } }, (answer) => {
      answer.resume();
      resolve(answer.statusCode!);
    })
      .on('error', reject)
      .end();
  });
}

// Only an administrator can play somebody else.
test.runIf(process.platform === 'linux' && process.getuid?.() === 0)('another user gets nothing', () => {
  // When the line is cut, the request may never settle: then the process ends with 0.
  const code = `fetch('http://127.0.0.1:${port}/notes.txt').then(() => process.exit(5), () => process.exit(0))`;
  // Exit code 5 means that an answer came, 0 that none did. The test expects 5 for root, who
  // started the preview, and 0 for user 65534.
  const askAs = (uid: number) => spawnSync(process.execPath, ['-e', code], { uid, cwd: '/' }).status;
  expect([askAs(0), askAs(65_534)]).toEqual([5, 0]);
});

test('it answers this machine and no other site', async () => {
  // Without the cookie, HEAD on the root is answered, while reading a file is refused in the loop
  // below.
  expect(await ask('127.0.0.1', 'HEAD', '/', { Cookie: '' })).toBe(200);
  // The user's own browser, where the page could tell others what it reads.
  for (const host of ['127.0.0.1', 'localhost']) {
    expect(await ask('127.0.0.1', 'GET', '/notes.txt', { Host: `${host}:${port}`, Cookie: '' })).toBe(403);
  }
  expect(await ask('127.0.0.1', 'GET', '/notes.txt')).toBe(200);
  // The dot is written as `%2e`, so the hidden file has to be recognised after decoding.
  expect(await ask('127.0.0.1', 'GET', '/%2eenv')).toBe(404);
  expect(await ask('127.0.0.1', 'GET', '/', { Host: `evil.example:${port}` })).toBe(403);
  expect(await ask('127.0.0.1', 'GET', '/notes.txt', { 'Sec-Fetch-Site': 'cross-site' })).toBe(403);
  // It would answer for the next film on this port.
  expect(await ask('127.0.0.1', 'GET', '/notes.txt', { 'Service-Worker': 'script' })).toBe(403);
  expect(await ask('127.0.0.1', 'GET', '/', { 'Sec-Fetch-Dest': 'document' })).toBe(302);
  // The port is still held by the shared preview, so this one must end by itself with code 1 and a
  // single line on stderr.
  const second = await program.run(folder, ['preview', '--port', String(port)]);
  expect(second).toEqual({ code: 1, stdout: '', stderr: `Port ${port} is in use by another program\n` });
});

/** Replaces the page, as its writers do. */
function change(text: string): void {
  // Written under another name and then renamed, so the preview finds either the old page or the
  // new one, not a half-written file.
  writeFileSync(join(folder, 'new.tmp'), text);
  renameSync(join(folder, 'new.tmp'), join(folder, 'index.html'));
}

/** The stream on which players hear of changes; resolves when it is open. */
function listen({ port, cookie }: { port: number; cookie: string }): Promise<IncomingMessage> {
  // `get` calls back once the headers have arrived; the body stays open and brings the later
  // messages.
  return new Promise((resolve) => {
    get({ port, path: '/changes', headers: { Host: `localhost:${port}`, Cookie: cookie } }, resolve);
  });
}

/** What the player shows of the clip. */
function look(player: Page): Promise<string> {
  const film = player.frames().find((frame) => frame.url().startsWith('http://127.0.0.1'))!;
  return film.$eval('#a', (clip) => {
    const { visibility, backgroundColor } = getComputedStyle(clip);
    return `${visibility} ${backgroundColor}`;
  });
}

test('the player shows the film at any time and takes up changes of the page', async () => {
  // Sets the page anew, so the test does not depend on what ran before it.
  change(page('#f00'));
  const player = await browser.newPage();
  await player.setViewport({ width: 600, height: 500 });
  await player.goto(`http://localhost:${port}`);
  await vi.waitFor(async () => expect(await look(player)).toBe('hidden rgb(255, 0, 0)'));
  await vi.waitFor(async () => expect(await player.$eval('.clip', (clip) => clip.textContent)).toBe('a'));
  // The scrub value is a share of the film: 0.5 of four seconds is second 2, inside the clip.
  // Setting `value` in code fires no event, so it is sent by hand.
  await player.$eval('#scrub', (scrub) => {
    (scrub as HTMLInputElement).value = '0.5';
    scrub.dispatchEvent(new Event('input'));
  });
  await vi.waitFor(async () => expect(await look(player)).toBe('visible rgb(255, 0, 0)'));

  // Each frame of the film now does a long loop, so the film answers the player slowly in all that
  // follows.
  const slow = 'const draw = () => { for (let i = 0; i < 1e7; i++); requestAnimationFrame(draw); }; draw();';
  writeFileSync(join(folder, 'odd.mov'), 'no video');
  change(`${page('#00f')}<video src="odd.mov"></video><script>${slow} missing()</script>`);
  // Blue shows that the new page was loaded, and visible that the player kept its time of two
  // seconds across the change.
  await vi.waitFor(async () => expect(await look(player)).toBe('visible rgb(0, 0, 255)'));
  const error = () => player.$eval('#error', (error) => error.textContent);
  await vi.waitFor(async () => expect(await error()).toContain('missing is not defined'));
  await vi.waitFor(async () => expect(await error()).toContain('cannot play odd.mov'));

  // Asked faster than the film answers, no step is lost.
  const state = () => player.evaluate(() => `${play.ariaLabel} ${time.textContent}`);
  await player.keyboard.press('Home');
  // Thirty steps from the start make exactly one second, so a step is a thirtieth of a second. A
  // lost key press would leave the time below 0:01.00.
  await Promise.all(Array.from({ length: 30 }, () => player.keyboard.press('ArrowRight')));
  await vi.waitFor(async () => expect(await state()).toBe('Play 0:01.00 / 0:04.00'));

  // Played to its end, it stops there.
  await player.keyboard.press('End');
  await player.keyboard.press('ArrowLeft');
  // One step before the end is 4 − 1/30 = 3.967, shown as 3.97. Playing from there soon reaches
  // the end, where the label must be "Play" again.
  await vi.waitFor(async () => expect(await state()).toBe('Play 0:03.97 / 0:04.00'));
  await player.keyboard.press(' ');
  await vi.waitFor(async () => expect(await state()).toBe('Play 0:04.00 / 0:04.00'));
});

test('a film that stands still shows the picture of its time', async () => {
  const film = join(folder, 'steps.webm');
  // Frames with an odd number are white (235) and even ones black (16), so being off by a single
  // frame turns the colour around.
  const stripes = "format=yuv420p,geq=lum='if(mod(N,2),235,16)':cb=128:cr=128";
  ffmpeg('-f', 'lavfi', '-i', 'color=s=64x64:r=30:d=1', '-vf', stripes, '-c:v', 'libvpx', film);
  change('<div data-composition-id="film" data-duration="1"><video src="steps.webm" muted></video></div>');
  const player = await browser.newPage();
  await player.goto(`http://localhost:${port}`);
  const isWhite = () => {
    const frame = player.frames().find((one) => one.url().startsWith('http://127.0.0.1'))!;
    return frame.$eval('video', (video) => {
      // While the video seeks or has no picture yet, the answer is undefined. That equals neither
      // true nor false, so the caller goes on waiting.
      if (video.seeking || video.readyState < 2) return undefined;
      const context = new OffscreenCanvas(1, 1).getContext('2d')!;
      context.drawImage(video, 0, 0, 1, 1);
      return context.getImageData(0, 0, 1, 1).data[0]! > 128;
    });
  };
  // The length in the time display shows that the player knows the film; keys pressed earlier
  // might be lost.
  await vi.waitFor(async () =>
    expect(await player.$eval('#time', (time) => time.textContent)).toContain('/ 0:01'),
  );
  // Step 0 shows frame 0, which is black, step 1 frame 1, which is white. At 30 frames a second
  // one key press moves on by exactly one frame.
  for (let step = 0; step < 12; step++) {
    await vi.waitFor(async () => expect(await isWhite()).toBe(step % 2 === 1));
    await player.keyboard.press('ArrowRight');
  }
});

test('a change of the page while the player opens is not missed', async () => {
  // This listener is open before the player is, so it hears of the change for which the player's
  // own request is held back.
  const changes = await listen({ port, cookie });
  const isTold = new Promise<void>((told) => {
    changes.on('data', (text) => String(text).includes('changed') && told());
  });
  const player = await browser.newPage();
  await player.setRequestInterception(true);
  player.on('request', async (request) => {
    // This player hears of changes only after the one below.
    if (request.url().endsWith('/changes')) await isTold;
    await request.continue();
  });
  await player.goto(`http://localhost:${port}`);
  // The player has loaded the red or striped page by now but is not yet listening; it must still
  // arrive at green.
  change(page('#0f0'));
  await vi.waitFor(async () => expect(await look(player)).toBe('hidden rgb(0, 255, 0)'));
});

test('told to stop, it ends although players listen', async () => {
  // A preview of its own, as the shared one is still needed until `afterAll`.
  const preview = await startPreview();
  await listen(preview);
  const { child } = preview;
  // Listens before the signal is sent, so the exit cannot be missed.
  const ended = new Promise((resolve) => child.on('exit', resolve));
  child.kill('SIGTERM');
  expect(await ended).toBe(130);
});
