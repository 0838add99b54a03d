/*
 * Sends 25 wishes of five types through the task queue at once, to a gateway that loses orders,
 * polls and files. Each wish carries its own faults, drawn from a seeded sequence; the `disturb`
 * hooks use them up one by one, and `fulfil` tries again as a user would. In the end each file
 * must exist and each wish must have been taken exactly once.
 */
import { existsSync } from 'node:fs';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { BackgroundTask, TaskType } from '../../common/tasks';
import { type Answer, clip, type Doubles, isSound, picture, startDoubles, tone } from '../../tests/doubles';
import { openMemoryDatabase } from '../memory';
import { resolveAssetUrlToPath } from '../projects';
import { taskQueueService } from '../tasks';
import { registerGenerationTasks } from '.';

let doubles: Doubles;
let stop: () => Promise<void>;
beforeAll(async () => {
  for (const level of ['error', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  registerGenerationTasks();
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
});
afterAll(async () => {
  await stop();
  await doubles.stop();
});

/** The same sequence at each run. */
function randomNumbers(seed: number) {
  let state = seed;
  return (below: number) => {
    // `Math.imul` and `>>> 0` keep the state a whole number from 0 to 2^32 - 1, so the result
    // stays below `below`. From seed 7 the state becomes 11651675 + 1013904223 = 1025555898, about
    // 0.239 of 2^32, and `random(3)` gives 0.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}

const page: Answer = { headers: { 'content-type': 'text/html' }, body: '<html>Please sign in</html>' };
/**
 * Proper JSON in the wrong encoding: read as UTF-8 it has a zero byte after each letter and cannot
 * be parsed.
 */
const utf16: Answer = { body: Buffer.from('{"status":"done"}', 'utf16le') };
/** Nobody knows what became of such an order. */
const LOST_ORDERS: Answer[] = [{ reset: true }, { ...page, status: 502 }, page, utf16, { json: { ok: 1 } }];
const LOST_POLLS: Answer[] = [
  { reset: true },
  page,
  utf16,
  { status: 401 },
  { status: 403 },
  { status: 500 },
];
const LOST_FILES: Answer[] = [page, { body: '' }, { status: 404 }, { status: 403 }, { body: 'RIFF' }];

const song = { duration: 5, bpm: 90, timesignature: '4', language: 'en', lyrics: '[Verse]' };
/**
 * The name goes into the prompt or caption, because the hooks know a wish only by the text of its
 * request.
 */
const WISHES: [type: TaskType, (name: string) => Record<string, unknown>][] = [
  ['generate-image', (prompt) => ({ prompt, model: 'image-1', size: '64x64' })],
  ['generate-audio', (prompt) => ({ prompt, model: 'tts-1', voice: 'Cherry' })],
  ['generate-sfx', (prompt) => ({ prompt, model: 'woosh', duration: 1 })],
  ['generate-ai-music', (caption) => ({ caption, ...song })],
  ['generate-video', (prompt) => ({ prompt, model: 'film-1' })],
];

test('whatever goes wrong on the way, a wish is paid for once and its file arrives', async () => {
  const { gateway, files } = doubles;
  const random = randomNumbers(7);
  // Draws from none up to `most` faults, with repeats possible.
  const some = (faults: Answer[], most: number) =>
    Array.from({ length: random(most + 1) }, () => faults[random(faults.length)]!);
  const made = { image: await picture('64x64', 'a'), sound: tone(1) };
  gateway.makers = { ...gateway.makers, result: async (job) => (isSound(job) ? made.sound : clip) };

  // Each type comes up five times. The draws follow the order of the fields, so one more draw
  // changes the faults of all that come after it.
  const wishes = Array.from({ length: 25 }, (_, index) => {
    const [type, argsOf] = WISHES[index % WISHES.length]!;
    // The dash at the end keeps wish-1- from being found in wish-12-.
    const name = `wish-${index}-`;
    return {
      name,
      type,
      args: argsOf(name),
      lost: some(LOST_ORDERS, 2),
      polls: some(LOST_POLLS, 3),
      files: some(LOST_FILES, 1),
      isApart: random(2) > 0,
      orders: 0,
    };
  });
  const wishIn = (text: string) => wishes.find(({ name }) => text.includes(name));
  gateway.disturb = ({ method, path, body }) => {
    if (method === 'GET') {
      const job = gateway.tasks.jobs.find(({ id }) => path.endsWith(id));
      // A poll names only the job, so the wish is found through the order that the job was made
      // from. An empty list gives undefined, and the gateway answers as usual.
      return wishIn(JSON.stringify(job?.body))?.polls.shift();
    }
    const wish = wishIn(body.toString())!;
    const lost = wish.lost.shift();
    if (lost) return lost;
    // Counts only orders that get past the faults; these are the ones that must not happen twice.
    wish.orders++;
    if (wish.type === 'generate-image') {
      const { image } = made;
      const answer = wish.isApart
        ? { url: files.put(`/${wish.name}.png`, image) }
        : { b64_json: image.toString('base64') };
      return { json: { data: [answer] } };
    }
    const isApart = wish.type === 'generate-audio' && wish.isApart;
    return isApart ? { json: { url: files.put(`/${wish.name}.wav`, made.sound) } } : undefined;
  };
  // The path holds either the name of the wish or the id of its job, so both are searched.
  files.disturb = ({ path }) => {
    const job = gateway.tasks.jobs.find(({ id }) => path.includes(id));
    return wishIn(path + JSON.stringify(job?.body))?.files.shift();
  };

  const end = (id: string) =>
    vi.waitFor(() => {
      const task = taskQueueService.getTaskById(id)!;
      // Throws while the task is waiting or running, which makes `waitFor` look again.
      expect(['queued', 'running']).not.toContain(task.status);
      return task;
    });
  // As a user does who tries again until it is there.
  const fulfil = async ({ type, args, name }: (typeof wishes)[number]) => {
    const place = { projectId: 'p', nodeId: name, pollConfig: { pollIntervalMs: 1 } };
    let last: BackgroundTask | undefined;
    const errors: string[] = [];
    while (last?.status !== 'completed' && errors.length < 5) {
      // Hands what the failed task had already paid for to the next one, which would otherwise
      // order anew.
      const paid = last && taskQueueService.planRetry(last).paid;
      last = await end(taskQueueService.enqueue(type, { ...args, ...place }, { paid }));
      if (last.error) errors.push(last.error);
    }
    const [file] = (last?.result?.paths ?? []) as string[];
    return { errors, isThere: !!file && existsSync(await resolveAssetUrlToPath(file)) };
  };
  // All run at once, so faults must be matched by name and not by the order in which requests
  // come.
  const ends = await Promise.all(wishes.map(fulfil));

  expect(ends.filter(({ isThere }) => !isThere)).toEqual([]);
  expect(wishes.filter(({ orders }) => orders !== 1)).toEqual([]);
  // An error must begin with a Chinese character and hold no <, so the HTML of a sign-in page
  // never shows up in it.
  for (const { errors } of ends) for (const error of errors) expect(error).toMatch(/^[\u4e00-\u9fff][^<]+$/);
});
