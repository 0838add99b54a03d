/*
 * Runs a real AssetServer on a loopback port over files in a temporary folder, and checks the
 * status and body of its answers. The files and the port are set up once before the cases, which
 * share them through `ask`. The last test starts servers of its own to check how ports are chosen.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { get } from 'node:http';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PAGE_HOST, windowCookie } from '../../../platform/desktop';
import { AssetServer } from './AssetServer';

const folder = mkdtempSync(join(tmpdir(), 'assets-'));
const name = basename(folder);
const own = join(folder, 'own');
/**
 * Only the subfolder `own` is served, so files beside it in `folder` count as outside unless they
 * are picked.
 */
const server = new AssetServer(() => [own]);
let port = 0;

beforeAll(async () => {
  mkdirSync(join(own, '集 1', 'frames'), { recursive: true });
  // The search for a first picture must go down two levels from `own` and match the extension
  // regardless of case to find this one.
  writeFileSync(join(own, '集 1', 'frames', 'a.PNG'), '0123456789');
  writeFileSync(join(own, 'clip.mp4'), '0123456789');
  writeFileSync(join(folder, 'secret.mp4'), 'secret');
  writeFileSync(join(tmpdir(), `tl-preview-${name}.jpg`), 'frame');
  writeFileSync(join(folder, 'picked.mp4'), 'picked');
  server.allowFiles([join(folder, 'picked.mp4')]);
  // Port 0 lets the system choose a free one; `ask` needs the result for its Host header too.
  port = await server.start(0);
});
afterAll(() => server.stop());

async function ask(path: string | undefined, headers: Record<string, string> = {}) {
  const response = await new Promise<import('node:http').IncomingMessage>((done) =>
    get(
      {
        host: '127.0.0.1',
        port,
        path: path === undefined ? '/' : `/?path=${encodeURIComponent(path)}`,
        headers: {
          host: `${PAGE_HOST}:${port}`,
          cookie: `${windowCookie.name}=${windowCookie.value}`,
          ...headers,
        },
      },
      done,
    ),
  );
  // A drawing shown in a frame may read nothing.
  expect(response.headers['content-security-policy']).toBe('sandbox');
  return `${response.statusCode} ${await text(response)}`;
}

// Ranges include both ends: 2-4 of the ten digits is 234. One from 10 starts past the last index,
// 9, and ends as the common 404.
test.each([
  ['a whole file', 'own/clip.mp4', {}, '200 0123456789'],
  ['a range', 'own/clip.mp4', { range: 'bytes=2-4' }, '206 234'],
  ['the first range of a list', 'own/clip.mp4', { range: 'bytes=0-1,5-6' }, '206 01'],
  ['a range beyond the end', 'own/clip.mp4', { range: 'bytes=10-' }, '404 File not found'],
  ['the first picture below a folder', 'own', {}, '200 0123456789'],
  ['a file the user picked', 'picked.mp4', {}, '200 picked'],
  ['a file outside its folders', 'secret.mp4', {}, '403 Not a file of this program'],
  ['a picture that a tool has left', `../tl-preview-${name}.jpg`, {}, '200 frame'],
  ['a missing file', 'own/gone.mp4', {}, '404 File not found'],
  ['a page without the cookie', 'own/clip.mp4', { cookie: '' }, '403 Only for the windows of this program'],
  ['another host name', 'own/clip.mp4', { host: 'evil.example' }, '403 Only for the windows of this program'],
])('answers %s', async (_, path, headers, expected) => {
  expect(await ask(join(folder, path), headers)).toBe(expected);
});

test('a path without a root is no way into the folder the program was started in', async () => {
  expect(await ask('package.json')).toBe('403 Not a file of this program');
});

test('takes the next port when one is busy', async () => {
  // Called with one argument, start tries no port beyond 12320, so a taken port at or above that
  // fails at once with the system's error.
  const [first, second] = [new AssetServer(() => []), new AssetServer(() => [])];
  const taken = await first.start(0);
  await expect(second.start(taken)).rejects.toThrow('EADDRINUSE');
  expect(await second.start(taken, taken + 20)).toBeGreaterThan(taken);
  await Promise.all([first.stop(), second.stop()]);
});
