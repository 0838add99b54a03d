/*
 * Runs the Updater against real folders, a local web server and child processes. Before each test
 * a small version 1.9.3 is installed in a temporary folder and the feed offers 1.10.0. The tests
 * then check, download and install, and judge the result by what is left in the installation and
 * by which version start.mjs brings up. The feed and the archive are shared by all tests, so
 * offer() has to set them again each time.
 */
import { execFileSync, spawn } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { create } from 'tar';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DesktopApp } from './DesktopApp';
import { ipc } from './Ipc';
import { Schemes } from './Schemes';
import { system } from './System';
import { Updater } from './Updater';

// A small program in the form of an installed one. It tells its version once all its files are found whole.

const FILES = 50;
const KILLS = 5;
/**
 * The script lies in dist/main, so two folders up is its version's folder. A missing or shortened
 * resource makes it throw, and execFileSync in start() then throws too. The file "started" keeps
 * the arguments it was given.
 */
const PROGRAM = `
  import { readFileSync, writeFileSync } from 'node:fs';
  import { dirname, join } from 'node:path';
  const folder = join(dirname(process.argv[1]), '../..');
  const lengths = Array.from({ length: ${FILES} }, (_, at) => readFileSync(join(folder, 'resources', String(at))).length);
  if (lengths.some((length) => length !== 5000)) throw new Error('damaged');
  writeFileSync(join(folder, 'started'), process.argv.slice(2).join());
  console.log(JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')).version);`;

let folder: string;
let installation: string;
let feedUrl: string;
const feed = { version: '1.10.0', packages: {} as Record<string, object> };
let archive: Buffer;
const server = createServer(({ url }, response) => {
  // The package is asked for by its encoded name, since the Updater encodes the space. The table
  // is built for each request, so a test may replace the archive while the server runs.
  const file = { '/feed/latest.json': JSON.stringify(feed), '/feed/new%20one.tgz': archive }[url ?? ''];
  response.writeHead(file ? 200 : 404).end(file);
});

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'update-'));
  // Spaces, quotes, percent signs, "#" and Chinese letters would each show a path that is pasted
  // unescaped into an address or a command.
  installation = join(folder, `王 小明's 100%25 & #1`);
  makeVersion(join(installation, '1.9.3'), '1.9.3');
  copyFileSync(join(import.meta.dirname, 'startInstalled.mjs'), join(installation, 'start.mjs'));
  writeFileSync(join(installation, 'installed.json'), '{ "version": "1.9.3" }');
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  feedUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/feed/`;
  await offer({});
});

afterEach(async () => {
  await new Promise((resolve) => server.close(resolve));
  rmSync(folder, { recursive: true });
});

function makeVersion(path: string, version: string, engines = {}): void {
  for (const part of ['dist/main', 'resources']) mkdirSync(join(path, part), { recursive: true });
  writeFileSync(join(path, 'package.json'), JSON.stringify({ version, engines, type: 'module' }));
  writeFileSync(join(path, 'dist/main/start.js'), PROGRAM);
  for (let at = 0; at < FILES; at++) writeFileSync(join(path, 'resources', String(at)), randomBytes(5000));
}

/** Puts a package into the feed. */
async function offer({ version = '1.10.0', node = '', resources = 'resources' }): Promise<void> {
  // The archive holds the single top folder "new", which unpacking strips off.
  const [source, file] = [join(folder, 'new'), join(folder, 'new.tgz')];
  makeVersion(source, version, { node });
  const rename = (entry: { path: string }) => {
    // Changes the name only inside the archive. "long" a hundred times makes 400 characters, more
    // than file systems commonly allow for one name.
    entry.path = entry.path.replace('resources', resources);
  };
  await create({ gzip: true, file, cwd: folder, onWriteEntry: rename }, ['new']);
  archive = readFileSync(file);
  const sha512 = createHash('sha512').update(archive).digest('base64');
  const one = { file: 'new one.tgz', size: archive.length, sha512 };
  feed.packages = { [`${process.platform}-${process.arch}`]: one };
}

/** As the running version has it. */
function updaterOf(version: string): Updater {
  const programFolder = join(installation, version);
  return new Updater({ programFolder: () => programFolder, isPackaged: () => true, version: () => version });
}

/** Starts the program as its user does, and answers its version. */
const start = () =>
  execFileSync(process.execPath, [join(installation, 'start.mjs')], { encoding: 'utf8' }).trim();

// The step from 1.9.3 to 1.10.0 needs a numeric comparison: as plain text "1.10" would sort before
// "1.9".
test('a newer version starts with the restart, and the one before it goes when the new one runs', async () => {
  const updater = updaterOf('1.9.3');
  expect(start()).toBe('1.9.3');
  expect(await updater.check(feedUrl)).toMatchObject({ version: '1.10.0', releaseNotes: '' });
  const percents: number[] = [];
  await updater.download(({ percent }) => percents.push(percent));
  expect(percents.at(-1)).toBe(100);
  await updater.install();
  // A second time must not touch what may be running by now.
  await updater.install();
  // Both versions stay: 1.9.3 is the folder of the running program, and installed.json already
  // names 1.10.0. The archive went at the end of install().
  await updater.removeOldVersions();
  expect(readdirSync(installation).sort()).toEqual(['1.10.0', '1.9.3', 'installed.json', 'start.mjs']);

  // The path still names the old version, yet the restart has to start the new one and hand over
  // the second argument unchanged.
  const args = [join(installation, '1.9.3/dist/main/start.js'), 'a "b" %c%'];
  const exit = vi.fn();
  const running = new DesktopApp({ ipc, schemes: new Schemes(), system, environment: {}, args, exit });
  running.restart();
  await expect.poll(() => exit.mock.calls.length).toBe(1);
  const started = join(installation, '1.10.0/started');
  await expect.poll(() => existsSync(started) && readFileSync(started, 'utf8')).toBe('a "b" %c%');

  // Now the running and the installed version are the same, so nothing protects 1.9.3 any more.
  const next = updaterOf('1.10.0');
  await next.removeOldVersions();
  expect(readdirSync(installation).sort()).toEqual(['1.10.0', 'installed.json', 'start.mjs']);
  expect(start()).toBe('1.10.0');
  expect(await next.check(feedUrl)).toBeUndefined();
});

// The feed promises 1.10.0 in every row. The first three packages match their checksum and fail
// only in install(), which removes the new folder and the archive. The last one already fails in
// download().
test.each([
  ['holds another version', { version: '1.9.9' }, 'holds another version'],
  ['needs a newer Node.js', { node: '>=99.1' }, 'needs Node.js 99.1'],
  ['cannot be written in full', { resources: 'long'.repeat(100) }, 'ENAMETOOLONG'],
  ['is not the one that the feed names', undefined, 'package is damaged'],
])('a package that %s is thrown away', async (_, content, reason) => {
  if (content) await offer(content);
  else archive = Buffer.from('something else');
  const updater = updaterOf('1.9.3');
  await updater.check(feedUrl);
  await expect(updater.download().then(() => updater.install())).rejects.toThrow(reason);
  expect(readdirSync(installation).sort()).toEqual(['1.9.3', 'installed.json', 'start.mjs']);
  expect(start()).toBe('1.9.3');
});

test('whenever an update is killed, a whole version starts', async () => {
  const script = join(folder, 'update.mts');
  writeFileSync(
    script,
    `import { Updater } from ${JSON.stringify(join(import.meta.dirname, 'Updater.ts'))};
    const [programFolder, feedUrl] = process.argv.slice(2);
    const updater = new Updater({ programFolder: () => programFolder, isPackaged: () => true, version: () => '1.9.3' });
    await updater.check(feedUrl);
    console.log('now');
    await updater.download();
    await updater.install();`,
  );
  /** Answers how long it took. */
  const update = async (killAfter?: number) => {
    const args = ['--import', 'tsx', script, join(installation, '1.9.3'), feedUrl];
    const child = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
    const ended = new Promise((resolve) => child.once('exit', resolve));
    // The script prints "now" after its check, so the time measured and the delay of the kill
    // cover only download and install, not the start of the process.
    await new Promise((resolve) => child.stdout.once('data', resolve));
    const since = performance.now();
    if (killAfter !== undefined) setTimeout(() => child.kill('SIGKILL'), killAfter);
    await ended;
    return performance.now() - since;
  };

  // One undisturbed update gives the span over which the kills are spread.
  const whole = await update();
  for (let kill = 0; kill < KILLS; kill++) {
    // The round before may have removed 1.9.3 or installed 1.10.0, so each round starts again from
    // a whole old version.
    makeVersion(join(installation, '1.9.3'), '1.9.3');
    writeFileSync(join(installation, 'installed.json'), '{ "version": "1.9.3" }');
    // Each kill falls at random within its own fifth of the span: if the whole took 1000 ms, kill
    // 2 comes between 400 and 600 ms.
    await update((whole * (kill + Math.random())) / KILLS);
    const version = start();
    // Either version may have started. Cleaning up as that one must remove the other, along with
    // any partial folder, archive or temporary file.
    await updaterOf(version).removeOldVersions();
    expect(readdirSync(installation).sort()).toEqual([version, 'installed.json', 'start.mjs']);
  }
});
