/*
 * Runs the tool windows' requests through the real handlers and task queue against local doubles
 * of the gateway, storage and login. The setup makes the films, picture and sound once, and the
 * tests share them together with one queue and one gateway. Job counts are therefore compared with
 * a number taken at the start of a test, and tests wait for the queue to empty before they look at
 * the results. The last test follows a batch from a broken piece to the merged film.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AskOf } from '../../../../bridge';
import { ask, dataOf } from '../../../../tests/askAsWindow';
import { type Doubles, film, picture, pollAnswer, startDoubles, tone } from '../../../../tests/doubles';
import { putFile } from '../../../../tests/projects';
import { supabaseAuthService } from '../../../account';
import { FfmpegService } from '../../../media';
import { openMemoryDatabase } from '../../../memory';
import { resolveAssetUrlToPath } from '../../../projects';
import { request } from '../../../remote';
import { taskQueueService } from '../../../tasks';
import { registerVideoSegmentHandlers } from '../batches/registerVideoSegmentHandlers';
import { generateVideoHandler } from '../videoTasks';
import { registerVideoToolHandlers } from './registerVideoToolHandlers';

let doubles: Doubles;
let stop: () => Promise<void>;
let walk: string;
let face: string;
let voice: string;
let short: string;
beforeAll(async () => {
  // Failed uploads and tasks are provoked on purpose here, and their logs would clutter the
  // output.
  vi.spyOn(console, 'error').mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  await supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
  // At 62 seconds it is just over the 60 that the motion tool takes whole; the film of 2 seconds
  // below is within it.
  walk = putFile('p', 'walk.mp4', await film({ seconds: 62, width: 32, height: 32 }));
  short = putFile('p', 'short.mp4', await film({ seconds: 2, width: 32, height: 32 }));
  face = putFile('p', 'face.png', await picture());
  voice = putFile('p', 'voice.wav', tone(1));
  // Handlers are registered before the queue starts, so that it knows how to run what it is given.
  taskQueueService.registerHandler(generateVideoHandler);
  registerVideoToolHandlers();
  registerVideoSegmentHandlers();
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
});
// The queue stops first, while the doubles that its tasks talk to are still up.
afterAll(async () => {
  await stop();
  await supabaseAuthService.logout();
  await doubles.stop();
});

type MotionRequest = AskOf<'motionReplicate:generate'>;
/**
 * A function, because the paths are not set until `beforeAll` has run. Later spreads win, so
 * `changes` override the defaults.
 */
const motion = (changes: Partial<MotionRequest> = {}): MotionRequest => ({
  ...{ videoPath: walk, imagePath: face, prompt: 'dance', number: 2, resolution: '480p', ratio: '1:1' },
  ...changes,
});
const portrait = () => ({ imagePath: face, audioPath: voice, model: 'infinitalk' });
/**
 * Waits for the whole queue, not one task, so no job of this test can slip into the count of the
 * next.
 */
const allEnded = () => vi.waitFor(() => expect(taskQueueService.countUnfinished()).toBe(0));

test('a portrait speaks: the order names both media in its prompt', async () => {
  const answer = await ask('lipSync:generate', { imagePath: face, audioPath: voice, model: 'infinitalk' });
  expect(answer).toMatchObject({ success: true });
  await allEnded();
  const { body } = doubles.gateway.tasks.jobs.at(-1)!;
  // The order named neither duration nor size: 30 seconds and 1080x1920 are the defaults filled in
  // by the handler.
  expect(body).toMatchObject({
    ...{ model: 'infinitalk', duration: 30, size: '1080x1920' },
    metadata: { ratio: '9:16', resolution: '1080p' },
  });
  const media = JSON.parse(String(body.prompt));
  expect(Object.keys(media)).toEqual(['image', 'audio']);
  // Fetching both addresses proves that they can be read and that picture and sound were not
  // swapped.
  const types = [media.image, media.audio].map(async (url) =>
    (await request(url)).headers.get('content-type'),
  );
  expect(await Promise.all(types)).toEqual(['image/png', 'audio/wav']);

  expect(await dataOf(ask('lipSync:uploadImage', { filePath: face }))).toEqual({
    url: expect.stringMatching(/^https:/),
  });
  // Expects a rejection rather than a failed answer, since the upload handler throws its error
  // again.
  await expect(ask('lipSync:uploadImage', { filePath: '/a.txt' })).rejects.toThrow(
    'Unsupported file extension',
  );
});

// Each wish is a function because the table is built before `beforeAll` has made the files.
test.each([
  ['a node', 'lipSync:generate', () => ({ ...portrait(), projectId: 'p', nodeId: 'portrait' })],
  ['a window', 'lipSync:generate', () => ({ ...portrait(), width: 720 })],
  ['a window', 'motionReplicate:generate', () => motion({ videoPath: short, prompt: 'jump' })],
] as const)(
  'what %s has paid for at %s is only fetched after a broken download',
  async (_, channel, wish) => {
    const before = doubles.gateway.tasks.jobs.length;
    doubles.files.answer({ path: /^\/results\// }, { status: 410 });
    // The same order twice: in the first round the finished film cannot be fetched and the task
    // fails, in the second the download succeeds.
    for (const status of ['failed', 'completed']) {
      expect(await ask(channel, wish() as never)).toMatchObject({ success: true });
      await allEnded();
      expect(taskQueueService.getQueue().at(-1)?.status).toBe(status);
    }
    // One job for two rounds: the second order took up the job already made instead of paying for
    // another.
    expect(doubles.gateway.tasks.jobs).toHaveLength(before + 1);
    // What has come home is made anew.
    await ask(channel, wish() as never);
    await allEnded();
    expect(doubles.gateway.tasks.jobs).toHaveLength(before + 2);
  },
);

// Both films lie at the same path, so their versions alone tell the orders apart. The first
// download is broken, which would otherwise let the second order take up the first job and bring
// home the wrong film.
test('an order for a film does not stand for another one that took its place', async () => {
  const before = doubles.gateway.tasks.jobs.length;
  doubles.files.answer({ path: /^\/results\// }, { status: 410 });
  for (const colour of ['red', 'green']) {
    const videoPath = putFile('p', 'take.mp4', await film({ width: 32, height: 32, colour }));
    expect(await ask('motionReplicate:generate', motion({ videoPath }))).toMatchObject({ success: true });
    await allEnded();
  }
  expect(doubles.gateway.tasks.jobs).toHaveLength(before + 2);
});

test('what a tool refuses, and what it orders', async () => {
  // One cause per request, in the order of the texts below: no people, a source of 62 seconds, no
  // pieces, noise above 2, and a batch id that climbs out of its folder.
  const refusals = [
    await ask('motionReplicate:generate', motion({ number: 0 })),
    await ask('motionReplicate:generate', motion()),
    await ask('motionReplicate:generateBatch', { ...motion(), segments: [] }),
    await ask('aiVideoEdit:generate', { ...motion(), time: 5, noise: 3 }),
    await ask('motionReplicate:generateBatch', {
      ...motion(),
      batchId: '../b',
      segments: [{ start: 0, end: 2, enabled: true }],
    }),
  ];
  // An accepted request would appear as `false` in this list and fail the comparison.
  expect(refusals.map((answer) => !answer.success && answer.error)).toEqual([
    '复刻人数必须为 1–5',
    '参考视频不能超过 60 秒',
    'NO_ENABLED_SEGMENTS',
    '噪声必须为 0–2',
    'Invalid batchId',
  ]);

  // The edit tool accepts the 62 seconds that the motion tool refused above. In the order the time
  // of 119.6 is rounded to 120 and the prompt loses its outer spaces.
  const edit = { ...motion(), time: 119.6, noise: 0.5, prompt: ' at night ' };
  expect(await ask('aiVideoEdit:generate', edit)).toMatchObject({ success: true });
  await allEnded();
  expect(doubles.gateway.tasks.jobs.at(-1)!.body).toEqual({
    model: 'quorvel-v2v',
    prompt: '[QUORVEL_V2V]\ntime=120\nnoise=0.5\n[/QUORVEL_V2V]\nat night',
    images: [expect.stringContaining('/ai-video-edit/images/')],
    videoUrl: expect.stringContaining('/ai-video-edit/videos/'),
    duration: 5,
    metadata: { resolution: '720p', ratio: '16:9' },
  });
  const [path] = taskQueueService.getQueue().at(-1)!.result!.paths as string[];
  expect(path).toMatch(/^asset:\/\/ai-video-edit-tool\/videos\//);
});

test('a long source is worked on in pieces; one that failed is made again and takes its own place', async () => {
  const place = { projectId: 'motion-replicate-tool', toolKind: 'motion-replicate' } as const;
  // Piece 0 lasts half a second and is refused, piece 2 is switched off, so two of the four become
  // tasks.
  const plan = [
    { start: 0, end: 0.5, enabled: true },
    { start: 0.5, end: 2, enabled: true },
    { start: 2, end: 4, enabled: false },
    { start: 4, end: 5.5, enabled: true },
  ];
  // Temporary folders now land in a place that the end of the test can list.
  vi.stubEnv('TMPDIR', doubles.home);
  const before = doubles.gateway.tasks.jobs.length;
  // One of the two results arrives as a web page instead of a film, which makes that piece fail.
  doubles.files.answer({ path: /^\/results\// }, { body: '<html>Sign in</html>' });
  const press = () => ask('motionReplicate:generateBatch', { ...motion(), segments: plan });
  // Two presses at once must give the same batch and the same tasks, not two batches.
  const [submitted, second] = await Promise.all([press(), press()]);
  expect(second).toEqual(submitted);
  expect(submitted).toMatchObject({
    success: true,
    taskIds: [expect.any(String), expect.any(String)],
    failedSegments: [{ segmentIndex: 0, error: '片段时长不能少于 1 秒' }],
  });
  const batchId = submitted.batchId!;
  await allEnded();
  expect(await ask('videoSegment:concat', { ...place, batchId })).toMatchObject({
    error: 'BATCH_INCOMPLETE',
  });
  expect(await ask('videoSegment:getBatchMerge', { batchId })).toEqual({ success: true });

  const ofBatch = () => taskQueueService.getQueue().filter(({ args }) => args.batchId === batchId);
  // Looked up by its status, because the pieces may finish in either order and either can meet the
  // broken download.
  const broken = ofBatch().find(({ status }) => status === 'failed')!.args.segmentIndex;

  const red = doubles.files.put(
    '/red.mp4',
    await film({ width: 480, height: 480, seconds: 5, colour: 'red' }),
  );
  // The next job of this model returns a red film, which marks the newly made piece among the
  // others.
  doubles.gateway.tasks.script({ model: 'scail2' }, pollAnswer({ status: 'success', url: red }));
  // One that was never made, and one that is paid for and only has to be fetched.
  const again = plan.map((piece, index) => ({
    ...piece,
    end: index === 0 ? 1.5 : piece.end,
    enabled: index === 0 || index === broken,
  }));
  expect(await ask('motionReplicate:generateBatch', { ...motion(), batchId, segments: again })).toMatchObject(
    {
      taskIds: [expect.any(String), expect.any(String)],
    },
  );
  await allEnded();
  // The batch still lists the failed task, and tasks are not in the order of the film, hence the
  // filter and the sort.
  const pieces = ofBatch()
    .filter(({ status }) => status === 'completed')
    .toSorted((a, b) => Number(a.args.segmentIndex) - Number(b.args.segmentIndex));
  // The total stays 3, the pieces first enabled, though the second press enabled two. The labels
  // count all four pieces of the plan, so index 3 reads 4/4.
  expect(pieces.map(({ args }) => [args.segmentIndex, args.segmentTotal, args.segmentLabel])).toEqual([
    [0, 3, '段 1/4'],
    [1, 3, '段 2/4'],
    [3, 3, '段 4/4'],
  ]);
  // Two jobs from the first press and one for piece 0; the broken piece was fetched again without
  // a new job.
  expect(doubles.gateway.tasks.jobs.length - before).toBe(3);

  const merged = await ask('videoSegment:concat', { ...place, batchId });
  const mergedAssetUrl = `asset://motion-replicate-tool/videos/batch_${batchId}_merged.mp4`;
  expect(merged).toMatchObject({ success: true, mergedAssetUrl });
  const film1 = await resolveAssetUrlToPath(mergedAssetUrl);
  // Three films of about 5 seconds each; the comparison allows half a second either way.
  expect(await new FfmpegService().getDuration(film1)).toBeCloseTo(15, 0);
  // One look inside each third of the film. Red comes first, so the piece made last stands at its
  // own place and not at the end.
  expect(await Promise.all([2, 7, 12].map((second) => colourAt(film1, second)))).toEqual([
    'red',
    'blue',
    'blue',
  ]);
  expect(await ask('videoSegment:getBatchMerge', { batchId })).toMatchObject({
    record: {
      ...place,
      batchId,
      mergedAssetUrl,
      segmentTotal: 3,
      latestSegmentTaskIds: pieces.map(({ id }) => id),
    },
  });
  // Cutting the source must not leave its working folders behind.
  expect(readdirSync(doubles.home).filter((name) => name.startsWith('tl-segment-'))).toEqual([]);
  vi.unstubAllEnvs();
});

/**
 * Only red and blue occur in these films, so comparing the two channels of the dominant colour is
 * enough.
 */
async function colourAt(file: string, second: number): Promise<'red' | 'blue'> {
  const still = join(doubles.home, `${second}.png`);
  await new FfmpegService().extractFrame(file, second, still);
  const { dominant } = await sharp(still).stats();
  return dominant.r > dominant.b ? 'red' : 'blue';
}
