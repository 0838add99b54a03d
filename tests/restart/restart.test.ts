/*
 * Kills the queue's program twice, while the gateway works on a picture and while the picture is
 * being downloaded, and lets a third one finish. All three run the same script in the same home
 * folder. That script places an order only when it finds its queue empty, so a task lost in a
 * crash would show up as a second job.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Doubles, picture, pollAnswer, startDoubles } from '../doubles';

let doubles: Doubles;
const children: ChildProcess[] = [];
beforeEach(async () => {
  doubles = await startDoubles();
});
afterEach(async () => {
  // Ends what a failed expectation left running.
  for (const child of children.splice(0)) child.kill('SIGKILL');
  await doubles.stop();
});

function startProgram() {
  const script = join(import.meta.dirname, 'pictureQueue.ts');
  const loader = new URL('../../scripts/tsx.mjs', import.meta.url).href;
  const child = spawn(process.execPath, ['--import', loader, script], {
    env: { ...process.env, ...doubles.env },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  children.push(child);
  return child;
}

async function* halfOf(bytes: Buffer) {
  yield bytes.subarray(0, bytes.length / 2);
  // The connection stays open without another byte, so the program sees a slow download and not a
  // broken one.
  await new Promise(() => undefined);
}

async function kill(child: ChildProcess): Promise<void> {
  child.kill('SIGKILL');
  await once(child, 'exit');
}

test('a picture survives the death of the program: it was ordered once and arrives once', async () => {
  const { gateway, files } = doubles;
  const poll = { method: 'GET', path: /^\/v1\/video\/generations\// };
  const bytes = await picture('64x64', 'red');
  const url = files.put('/red.png', bytes);
  gateway.tasks.script({ prompt: 'a red door' }, pollAnswer({ status: 'running' }));

  // Killed while the gateway still works on it.
  const first = startProgram();
  // The second poll shows that the program took in `running` and kept asking.
  await gateway.waitFor(poll, 2);
  await kill(first);

  // Killed while the finished picture arrives: half of it is on its way, the rest never comes.
  files.answer({ path: '/red.png' }, { body: halfOf(bytes) });
  // Replaces what the job still had to answer, so the next poll finds it finished.
  gateway.tasks.jobs[0]!.answers = [{ json: pollAnswer({ status: 'success', url }) }];
  const second = startProgram();
  await files.waitFor({ path: '/red.png' });
  await kill(second);

  const third = startProgram();
  // The program prints the task and exits when it is complete, which ends the output.
  const task = JSON.parse(await text(third.stdout!));
  const folder = join(doubles.home, '.tessaloom', 'projects', 'project-1', 'assets', 'images');
  expect(task).toMatchObject({ status: 'completed', result: { paths: [join(folder, 'picture.png')] } });
  // The half of it that had arrived is hidden.
  expect(readdirSync(folder).filter((name) => !name.startsWith('.'))).toEqual(['picture.png']);
  expect(readFileSync(join(folder, 'picture.png'))).toEqual(bytes);
  expect(gateway.tasks.jobs).toHaveLength(1);
  // One download for the half and one for the whole.
  expect(files.seen({ path: '/red.png' })).toHaveLength(2);
  expect(doubles.leaks()).toEqual([]);
});
