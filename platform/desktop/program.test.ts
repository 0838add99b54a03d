/*
 * Starts a small generated program as real Node.js processes and drives its windows from outside.
 * The page and start script written below serve both tests, while each test has a home folder of
 * its own, so their running instances never meet. Within a test the steps build on each other:
 * later starts must find the earlier program still running under the same home.
 */
import { execFileSync, spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { findBrowser } from './browser/findBrowser';
import { dataFolder, endInstance } from './instanceSocket';
import { homeVariables, processesWith, startProgram, type TestProgram } from './testing';

// A small program of its own, started as a user would start it.

const folder = mkdtempSync(join(tmpdir(), 'desktop-program-'));
const home = join(folder, 'home');
/**
 * Must match the folder that the program derives from the name `Small`, since the browser started
 * by hand has to occupy the same profile, and leftovers are searched by this path.
 */
const profile = join(home, '.config', 'Small', 'browser');
const args = ['--import', 'tsx', join(folder, 'start.mts')];

mkdirSync(join(folder, 'page'), { recursive: true });
writeFileSync(
  join(folder, 'page', 'index.html'),
  '<!doctype html><title>Small</title><h1>Hello</h1><button onclick="bridge.request(`pick`).then((a) => { picked.textContent = a })">Pick</button><p id=picked>',
);
// JSON.stringify turns the paths into quoted literals, so backslashes or quotes in them cannot
// break the script.
writeFileSync(
  join(folder, 'start.mts'),
  `import { app, createWindow, dialogs, ipc } from ${JSON.stringify(join(import.meta.dirname, 'index.ts'))};
  app.identify({ name: 'Small', id: 'com.example.small', version: '1.0.0', build: process.env.BUILD });
  ipc.handle('pick', async () => (await dialogs.openFolder()).filePaths[0] ?? 'nothing');
  let window;
  app.on('second-instance', ({ args }) => console.log('started again with', args.at(-1)));
  if (await app.lockInstance(() => console.log('waiting'))) {
    await app.start({ folder: ${JSON.stringify(join(folder, 'page'))}, bridgeScript: 'window.bridge = desktop' });
    window = createWindow({ width: 800, height: 600 });
    await window.loadRoute();
  } else app.quit();`,
);

/**
 * Blocks until the second start has ended and throws when its exit code is not 0. Output of the
 * running program is only read afterwards, hence the polls.
 */
const startAgain = (...more: string[]) =>
  execFileSync(process.execPath, [...args, ...more], {
    env: { ...process.env, HOME: home },
    encoding: 'utf8',
  });

test('one program at a time, from a start that meets a busy browser to a quit that leaves nothing', async () => {
  mkdirSync(profile, { recursive: true });
  // What an earlier run would leave for a moment: a browser that still has the profile.
  const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
  const old = spawn(
    findBrowser(),
    [...sandbox, '--headless=new', `--user-data-dir=${profile}`, 'about:blank'],
    {
      stdio: 'ignore',
    },
  );
  await expect.poll(() => processesWith(profile).length).toBeGreaterThan(2);
  // Fires while `startProgram` is waiting, so the program first meets the occupied profile and
  // then a free one.
  setTimeout(() => old.kill(), 1000);

  const program: TestProgram = await startProgram({ args, home });
  const window = await program.window();
  expect(await window.text('h1')).toBe('Hello');

  await window.click('button');
  // No answer was queued yet, so the dialog counts as cancelled and `filePaths[0]` is undefined.
  await expect.poll(() => window.text('#picked')).toBe('nothing');
  program.choose('/some/folder');
  await window.click('button');
  await expect.poll(() => window.text('#picked')).toBe('/some/folder');

  startAgain('--hello');
  await expect.poll(() => program.output).toContain('started again with --hello');
  startAgain('--quit');
  expect(await program.waitForExit()).toBe(0);
  // The browser's processes may outlast the program's own exit.
  await expect.poll(() => processesWith(profile)).toEqual([]);
  await program.quit();
});

test('a start from another build takes the place of the running program, and whoever replaces its files ends it', async () => {
  const own = join(folder, 'builds');
  // Both builds share one home, so they compete for the same instance.
  const start = (build: string) => startProgram({ args, home: own, environment: { BUILD: build } });
  const old = await start('1');
  await old.window();
  const next = await start('2');
  // The old program must end by itself with code 0, without taking the newcomer for a second
  // start.
  expect([await old.waitForExit(), old.output]).toEqual([0, expect.not.stringContaining('started again')]);
  await next.window();
  expect(next.output).toContain('waiting');
  // The same build again: this start ends and the running program hears of it.
  execFileSync(process.execPath, args, { env: { ...process.env, ...homeVariables(own), BUILD: '2' } });
  await expect.poll(() => next.output).toContain('started again with');
  expect(next.output).not.toContain('--build');

  const data = dataFolder('Small', { ...process.env, ...homeVariables(own) });
  const onWaiting = vi.fn();
  // Asking twice must work: both calls answer true, but `onWaiting` runs once over the two.
  for (let time = 0; time < 2; time++) expect(await endInstance(data, onWaiting)).toBe(true);
  expect(onWaiting).toHaveBeenCalledOnce();
  expect(await next.waitForExit()).toBe(0);
  await Promise.all([old.quit(), next.quit()]);
});
