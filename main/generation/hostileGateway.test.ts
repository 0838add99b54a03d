/*
 * Runs the real task queue and gateway code against local doubles to check how far an answer from
 * a gateway can reach. The setup makes a second double the camera, a server at home that holds a
 * real picture and a clip, and points the settings at an outside host name. Each test sets
 * `disturb`, which then stands for the gateway's answer until the next test sets it anew, and
 * waits until the tasks have failed. One test looks at what the camera was asked, the other at the
 * error that the task keeps.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { TaskType } from '../../common/tasks';
import { type Answer, clip, type Doubles, picture, startDoubles } from '../../tests/doubles';
import { openMemoryDatabase } from '../memory';
import { getProjectDir } from '../projects';
import { serviceConfig } from '../service-config';
import { updateSettings } from '../settings';
import { taskQueueService } from '../tasks';
import { registerGenerationTasks } from '.';
import { editProjectImage } from './images/editProjectImage';

// A gateway outside that would have the studio fetch what lies in the user's own network.

let doubles: Doubles;
let stop: () => Promise<void>;
let camera: Doubles['files'];
beforeAll(async () => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  camera = doubles.files;
  camera.put('/snapshot.png', await picture('64x64', 'bedroom'));
  camera.put('/snapshot.mp4', clip);
  // The settings name an outside host, and this entry pairs that name with the double, so a
  // gateway outside can be played on this machine.
  serviceConfig().hosts['gateway.example'] = new URL(doubles.gateway.url).host;
  await updateSettings((settings) => ({
    ...settings,
    newApi: { ...settings.newApi, baseUrl: 'http://gateway.example' },
  }));
  registerGenerationTasks();
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
});
afterAll(async () => {
  await stop();
  await doubles.stop();
});

const WISHES: [type: TaskType, args: Record<string, unknown>][] = [
  ['generate-image', { prompt: 'cat', model: 'image-1', size: '64x64' }],
  ['generate-audio', { prompt: 'cat', model: 'tts-1', voice: 'Cherry' }],
  ['generate-video', { prompt: 'cat', model: 'film-1' }],
];
/**
 * The first answer repeats the address in several fields, so that one shape serves pictures, sound
 * and film. A 307 has the client repeat the request, body included, at the new place.
 */
const HINTS: [name: string, lead: (address: string) => Answer][] = [
  [
    'names a result',
    (url) => ({ json: { url, data: [{ url }], status: 'success', result_url: url, task_id: 't' } }),
  ],
  ['redirects', (location) => ({ status: 307, headers: { location } })],
];

test.each(HINTS)('a gateway outside that %s at home gets nobody to ask there', async (name, lead) => {
  // Both files exist at the camera, so a task that did fetch would get a usable medium and not
  // fail for want of one.
  doubles.gateway.disturb = ({ path }) =>
    lead(`${camera.url}/snapshot.${path.includes('video') ? 'mp4' : 'png'}`);
  const ends = WISHES.map(async ([type, args]) => {
    const place = { projectId: 'p', nodeId: `${name}-${type}`, pollConfig: { pollIntervalMs: 1 } };
    const id = taskQueueService.enqueue(type, { ...args, ...place });
    await vi.waitFor(() => expect(taskQueueService.getTaskById(id)!.status).toBe('failed'));
  });
  await Promise.all(ends);

  const file = join(getProjectDir('p'), 'cat.png');
  writeFileSync(file, await picture('64x64', 'cat'));
  const signal = AbortSignal.timeout(10_000);
  const edit = { projectId: 'p', file, prompt: name, model: 'image-1', size: '64x64', n: 1, signal };
  await expect(editProjectImage(edit)).rejects.toThrow(/refused|not allowed/);
  // Failure alone would not show this: a task could fetch first and fail afterwards.
  expect(camera.requests).toEqual([]);
});

test.each<[name: string, answer: (reason: string) => object, types: TaskType[]]>([
  ['in place of a result', (message) => ({ code: 401, message }), WISHES.map(([type]) => type)],
  [
    'of a job that has failed',
    (message) => ({ task_id: 't', status: 'failed', error: { message } }),
    ['generate-video'],
  ],
])('a reason %s is told in short, and without the key in it', async (name, answer, types) => {
  // The repeated part alone has 800,000 characters, against the limit of 1000 below.
  const reason = `No for sk-abcdefghijklmnopqrstuvwxyz0123. ${'No way. '.repeat(100_000)}`;
  doubles.gateway.disturb = () => ({ json: answer(reason) });
  for (const [type, args] of WISHES.filter(([type]) => types.includes(type))) {
    const place = { projectId: 'p', nodeId: `${name}-${type}`, pollConfig: { pollIntervalMs: 1 } };
    const id = taskQueueService.enqueue(type, { ...args, ...place });
    await vi.waitFor(() => expect(taskQueueService.getTaskById(id)!.status).toBe('failed'));
    const { error } = taskQueueService.getTaskById(id)!;
    // Between "No for " and the full stop there must be 3 to 20 characters that do not begin like
    // the key, so the rest of the reason has to survive the masking.
    expect(error).toMatch(/No for (?!sk-abcdefghijklmnop).{3,20}\. No way/);
    expect(error!.length).toBeLessThan(1000);
  }
});
