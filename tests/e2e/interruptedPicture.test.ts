/*
 * Interrupts the studio while a picture is on its way, once by killing it and once by asking it to
 * quit. A killed program must fetch the picture after the next start without ordering again; a
 * quitting one must wait for it. The doubles and their home outlive the program, so orders can be
 * counted across starts. The second test uses the studio that the first one restarted, and its
 * queue still holds that earlier task.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import type { TestProgram } from '../../platform/desktop/testing';
import { type Doubles, gate, picture, startDoubles } from '../doubles';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let doubles: Doubles;
let studio: TestProgram;
/**
 * Every start gets the same doubles, and with them the same home; that is how a new process finds
 * the tasks of the last one.
 */
const start = () => startStudio(doubles);
beforeAll(async () => {
  doubles = await startDoubles();
  studio = await start();
});
afterAll(async () => {
  await studio.quit();
  await doubles.stop();
});

async function* halfOf(bytes: Buffer) {
  yield bytes.subarray(0, bytes.length / 2);
  // This promise never settles, so the answer neither ends nor fails: the download stays halfway
  // until the program is killed.
  await new Promise(() => undefined);
}

test('a picture that was arriving when the program was killed is there after the next start', async () => {
  const window = await studio.window();
  const [projectId = ''] = await addProjects(window, 'Harbour');
  const bytes = await picture('64x64', 'red');
  const url = doubles.files.put('/red.png', bytes);
  doubles.gateway.answer({ path: '/v1/images/generations' }, { json: { data: [{ url }] } });
  // The order itself is answered at once with a URL; only the download stalls. So the picture is
  // already made when the program dies, and just its bytes are missing.
  doubles.files.answer({ path: '/red.png' }, { body: halfOf(bytes) });
  const wish = { projectId, nodeId: 'door', prompt: 'a red door', size: '64x64', model: 'image-1' };
  expect(await window.evaluate((ask) => appBridge.image.generate(ask), wish)).toMatchObject({
    success: true,
  });
  // Killing earlier could hit the program before it had begun to download, which would be another
  // case.
  await doubles.files.waitFor({ path: '/red.png' }, 1);
  studio.process.kill('SIGKILL');
  // The old process has to be gone before another opens the same home.
  await studio.waitForExit();

  studio = await start();
  const restarted = await studio.window();
  const listed = () => restarted.evaluate(() => appBridge.mediaTask.getQueue());
  await expect.poll(listed).toMatchObject({ tasks: [{ nodeId: 'door', status: 'completed' }] });
  const folder = join(doubles.home, '.tessaloom', 'projects', projectId, 'assets', 'images');
  // The half of it that had arrived is hidden, and goes when the project is opened.
  expect(readdirSync(folder).filter((name) => !name.startsWith('.'))).toEqual(['door.png']);
  // The whole file is compared, so a picture cut off in the middle would not pass.
  expect(readFileSync(join(folder, 'door.png'))).toEqual(bytes);
  // Counted over both starts: a second order would mean that the restarted program paid for the
  // picture again.
  expect(doubles.gateway.seen({ path: '/v1/images/generations' })).toHaveLength(1);
});

test('quitting waits for a picture that is being made, and says so', async () => {
  const window = await studio.window();
  const order = { path: '/v1/images/generations', body: { prompt: 'a slow door' } };
  const { opened, open } = gate();
  // Here the bytes come inside the answer to the order. There is no URL to fetch them from later,
  // so quitting early would lose the picture.
  const b64_json = (await picture('64x64', 'slow')).toString('base64');
  doubles.gateway.answer(order, { delay: opened, json: { data: [{ b64_json }] } });
  const wish = { projectId: 'p', nodeId: 'slow', prompt: 'a slow door', size: '64x64', model: 'image-1' };
  await window.evaluate((ask) => appBridge.image.generate(ask), wish);
  // The order must have reached the gateway before the signals, or there would be nothing to wait
  // for.
  await doubles.gateway.waitFor(order);

  // One Ctrl+C comes twice when the program was started by another.
  studio.process.kill('SIGINT');
  studio.process.kill('SIGINT');
  await window.waitFor('::-p-text(正在等待 1 个已下单的生成)');
  // The gate opens only after the notice has been seen, which proves that the program was really
  // waiting.
  open();
  // Code 0 shows that the second signal did not cut the quitting short.
  expect(await studio.waitForExit()).toBe(0);

  studio = await start();
  const restarted = await studio.window();
  const listed = () => restarted.evaluate(() => appBridge.mediaTask.getQueue());
  // The newest task stands first; the empty object matches whatever the first test left behind,
  // but requires that exactly one such task is there.
  await expect.poll(listed).toMatchObject({ tasks: [{ nodeId: 'slow', status: 'completed' }, {}] });
  expect(doubles.gateway.seen(order)).toHaveLength(1);
});
