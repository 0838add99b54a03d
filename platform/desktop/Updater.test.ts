import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { create } from 'tar';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Updater } from './Updater';

let folder: string;
let feedUrl: string;
let quit: () => Promise<void>;
let updater: Updater;
const feed = { version: '1.10.0', packages: {} as Record<string, object> };
const files = new Map<string, Buffer>();
const server = createServer(({ url }, response) => {
  const file = url === '/feed/latest.json' ? JSON.stringify(feed) : files.get(url ?? '');
  response.writeHead(file ? 200 : 404).end(file);
});

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'update-'));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  feedUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/feed/`;
  makeProgram('studio', '1.9.3');
  makeProgram('new', '1.10.0');
  await create({ gzip: true, file: join(folder, 'new.tgz'), cwd: folder }, ['new']);
  const archive = readFileSync(join(folder, 'new.tgz'));
  files.set('/feed/new%20one.tgz', archive);
  const sha512 = createHash('sha512').update(archive).digest('base64');
  feed.packages = {
    [`${process.platform}-${process.arch}`]: { file: 'new one.tgz', size: archive.length, sha512 },
  };
  updater = new Updater({
    programFolder: () => join(folder, 'studio'),
    isPackaged: () => true,
    version: () => '1.9.3',
    whenQuit: (task) => {
      quit = task;
    },
  });
});

afterEach(async () => {
  await new Promise((resolve) => server.close(resolve));
});

function makeProgram(name: string, version: string): void {
  mkdirSync(join(folder, name));
  writeFileSync(join(folder, name, 'package.json'), JSON.stringify({ version }));
}

const installed = () => JSON.parse(readFileSync(join(folder, 'studio', 'package.json'), 'utf8')).version;

test('a newer version is downloaded, and takes the place of the program when that quits', async () => {
  expect(await updater.check(feedUrl)).toMatchObject({ version: '1.10.0', releaseNotes: '' });
  const percents: number[] = [];
  await updater.download(({ percent }) => percents.push(percent));
  expect(percents.at(-1)).toBe(100);
  updater.installOnQuit();
  expect(installed()).toBe('1.9.3');
  await quit();
  expect(installed()).toBe('1.10.0');
  expect(readdirSync(folder).sort()).toEqual(['new', 'new.tgz', 'studio']);
});

test('a package that is not the one the feed names is thrown away', async () => {
  files.set('/feed/new%20one.tgz', Buffer.from('something else'));
  await updater.check(feedUrl);
  await expect(updater.download()).rejects.toThrow('The downloaded package is damaged');
  expect(() => updater.installOnQuit()).toThrow('No update has been downloaded');
});
