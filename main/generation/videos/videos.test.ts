/*
 * Covers how video orders are prepared, sent, stored and cancelled, with local doubles in place of
 * the gateway, storage and login. Many tests call the handler's `prepare` directly and look at the
 * body it would send; the others go through the window's requests, the queue and the files on
 * disk. All share one project `p`, one queue and the films left by earlier tests, so counts are
 * taken as differences and the cancel test relies on the film made by the first one. Whatever a
 * test disturbs in the doubles or the clock must be put back for the next.
 */
import { existsSync, readdirSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { IPC_CHANNELS } from '../../../bridge';
import {
  compactImageSlots,
  defaultDirectorScalars,
  defaultDirectorTimeline,
  defaultQuorvelStudioData,
  type QuorvelStudioRequest,
} from '../../../common/generation';
import { ask } from '../../../tests/askAsWindow';
import { type Doubles, film, picture, startDoubles, tone } from '../../../tests/doubles';
import { putFile, readText } from '../../../tests/projects';
import { OssService, supabaseAuthService } from '../../account';
import { registerCanvasHandlers } from '../../canvas';
import { FfmpegService } from '../../media';
import { openMemoryDatabase } from '../../memory';
import { getProjectDir } from '../../projects';
import { request } from '../../remote';
import { taskQueueService } from '../../tasks';
import { generateVoiceCloneHandler } from '../voices/voiceCloneTask';
import { registerVideoHandlers } from './registerVideoHandlers';
import { layOutSegments } from './studio/compileStudioFields';
import { enqueueLipSyncTask } from './tools/registerVideoToolHandlers';
import { generateVideoHandler } from './videoTasks';

let doubles: Doubles;
let stop: () => Promise<void>;
beforeAll(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  doubles = await startDoubles();
  doubles.useHere();
  // `film-1` serves as the plain model in most orders below, next to the studio with its own kind
  // of body.
  doubles.hosted.table('ai_models').set([
    { model_id: 'film-1', display_name: 'Film', type: 'video', tags: [], sort_order: 1, enabled: true },
    {
      model_id: 'quorvel-studio',
      display_name: 'Studio',
      type: 'video',
      tags: [],
      sort_order: 2,
      enabled: true,
    },
  ]);
  await supabaseAuthService.login(doubles.hosted.user.email, doubles.hosted.user.password);
  // The fixtures cover what the orders need: a small picture, a format that is refused, a sound of
  // one second and a film of four.
  putFile('p', 'assets/images/door.png', await picture('40x20', 'red'));
  putFile('p', 'assets/images/moving.gif', 'GIF89a');
  putFile('p', 'assets/audio/voice.wav', tone(1));
  putFile('p', 'assets/videos/walk.mp4', await film({ seconds: 4 }));
  taskQueueService.registerHandler(generateVideoHandler);
  registerVideoHandlers();
  registerCanvasHandlers();
  stop = await taskQueueService.init(openMemoryDatabase(':memory:'));
});
afterAll(async () => {
  await stop();
  await supabaseAuthService.logout();
  // Checked once the queue has stopped and the session has ended, but while the doubles still run
  // and can be asked.
  expect(doubles.leaks()).toEqual([]);
  await doubles.stop();
});

const door = 'asset://p/images/door.png';
const walk = 'asset://p/videos/walk.mp4';
const wish = {
  projectId: 'p',
  prompt: 'a door opens',
  model: 'film-1',
  width: 832,
  height: 480,
  duration: 1,
};
const { signal } = new AbortController();
/**
 * Goes past the queue and the gateway: media are checked and uploaded, but no film is ordered. The
 * signal is never aborted.
 */
const prepare = (args: object) => generateVideoHandler.prepare!({ ...args }, { signal } as never);
const bodyOf = async (args: object) => (await prepare(args)).body as Record<string, unknown>;
/**
 * Turns the list of name and value pairs back into an object, so that a test can pick fields by
 * name.
 */
const fieldsOf = (body: Record<string, unknown>) =>
  Object.fromEntries(
    (body.nodeInfoList as { fieldName: string; fieldValue: unknown }[]).map((field) => [
      field.fieldName,
      field.fieldValue,
    ]),
  );
/**
 * `waitFor` calls the function again as long as it throws, so this answers the task once it is
 * neither queued nor running, whatever its outcome.
 */
const end = (id: string) =>
  vi.waitFor(() => {
    const task = taskQueueService.getTaskById(id)!;
    if (['queued', 'running'].includes(task.status)) throw new Error('Still running');
    return task;
  });
const started = (answer: { success: boolean; taskId?: string; error?: string }) => {
  expect(answer).toMatchObject({ success: true });
  return answer.taskId!;
};

test('a node’s film is ordered once, with its picture, and lands in the project under the node’s name', async () => {
  const order = { ...wish, nodeId: 'opening', imageUrls: [door, 'https://pictures.example/a.png'] };
  // Both are sent before either is answered, as with a double click; the node may have one film in
  // progress, so the second is refused.
  const [first, second] = await Promise.all([ask('video:generate', order), ask('video:generate', order)]);
  expect(second).toEqual({ success: false, error: '该节点已有进行中的视频任务' });
  expect(await end(started(first))).toMatchObject({
    status: 'completed',
    result: { paths: ['asset://p/videos/opening.mp4'] },
  });

  // The rest of the list must be empty, which shows that the refused order never reached the
  // gateway.
  const [job, ...others] = doubles.gateway.tasks.jobs;
  expect(others).toEqual([]);
  // The asked 832x480 becomes 853x480: the order is brought to 16:9 at 480 lines, and 480 × 16 / 9
  // is 853.3. The project picture was uploaded, while the web address went along as it was.
  expect(job!.body).toEqual({
    model: 'film-1',
    prompt: 'a door opens',
    images: [expect.stringMatching(/^https:.*\/video-reference\//), 'https://pictures.example/a.png'],
    duration: 1,
    size: '853x480',
    width: 853,
    height: 480,
    metadata: { resolution: '480p', ratio: '16:9' },
  });
  const file = join(getProjectDir('p'), 'assets/videos/opening.mp4');
  expect(await new FfmpegService().getVideoInfo(file)).toMatchObject({ width: 854, height: 480 });
  expect(await ask('video:getQueue', { projectId: 'p' })).toMatchObject({
    tasks: [{ nodeId: 'opening', status: 'completed', assetUrl: 'asset://p/videos/opening.mp4' }],
  });
});

// Each row pairs what is added to a plain order with the part of the result it decides: the model
// used when none is named, a renamed model, the defaults, a size scaled from 1080x1920 to 720
// across, and `number` winning over the one in `metadata`.
test.each([
  [{ model: '' }, { model: 'film-1' }],
  [{ model: 'runninghub/ltx2.3-relay' }, { model: 'ltx2.3' }],
  [{}, { body: { duration: 5, resolution: '720p', ratio: '16:9' } }],
  [{ width: 1080, height: 1920, resolution: '720P' }, { body: { size: '720x1280', ratio: '9:16' } }],
  [{ number: 2, metadata: { number: 1 } }, { body: { metadata: { number: 2 } } }],
])('an order with %j', async (args, expected) => {
  expect(await prepare({ model: 'film-1', prompt: 'x', ...args })).toMatchObject(expected);
});

// A signed address expires, and an order may go out long after its upload. The picture is
// therefore uploaded now and the order prepared two hours later.
test('addresses of our storage are signed anew when the order goes out, also those in a prompt', async () => {
  const storage = new OssService();
  const image = await storage.uploadImage(join(getProjectDir('p'), 'assets/images/door.png'));
  // Carries a signature parameter like ours but belongs to another host, so it must come through
  // unchanged.
  const strange = 'https://elsewhere.example/tessaloom/a.mp4?OSSAccessKeyId=x';
  // Just `Date` is faked; timers go on as usual, so the requests in this test do not hang.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 7_200_000 });
  try {
    // Proves that the old address has really expired, without which the three good answers below
    // would show nothing.
    expect((await request(image)).status).toBe(403);
    const prompt = JSON.stringify({ image, audio: image });
    const body = await bodyOf({ model: 'infinitalk', prompt, imageUrls: [image], videoUrl: strange });
    // One address from the pictures and two from the JSON in the prompt make the three that are
    // fetched.
    const renewed = [...(body.images as string[]), ...Object.values(JSON.parse(String(body.prompt)))];
    const statuses = renewed.map(async (address) => (await request(String(address))).status);
    expect(await Promise.all(statuses)).toEqual([200, 200, 200]);
    expect(body.videoUrl).toBe(strange);
  } finally {
    // In `finally`, so that a failed expectation does not leave the later tests two hours ahead.
    vi.useRealTimers();
  }
});

test('pictures that the storage does not take go along in the order, films do not', async () => {
  const { storage } = doubles;
  // Every request to the storage is refused until the last line of this test lifts it.
  storage.disturb = () => ({ status: 403, body: 'full' });
  const before = storage.requests.length;
  // The door is given twice and both places get the picture inline, while the web address between
  // them keeps its position.
  const { images } = await bodyOf({ model: 'film-1', imageUrls: [door, 'https://a.example/a.png', door] });
  const inside = expect.stringMatching(/^data:image\/jpeg;base64,/);
  expect(images).toEqual([inside, 'https://a.example/a.png', inside]);
  // It is not asked again for each of them.
  expect(storage.requests.length - before).toBe(1);
  // A film has no inline form to fall back on, so the refusal of the storage ends the order.
  await expect(bodyOf({ model: 'film-1', videoUrl: walk })).rejects.toThrow();
  // The double is shared, so the following tests need it to accept uploads again.
  storage.disturb = () => undefined;
});

test('an upscaled film is sent alone', async () => {
  // `rest` is compared exactly, so the asked width and height must not appear in the body. The
  // prompt, given by nobody, is a single letter or digit.
  const { prompt, ...rest } = await bodyOf({ model: 'seedvr2', videoUrl: walk, width: 1280, height: 720 });
  expect(prompt).toMatch(/^[a-z0-9]$/);
  expect(rest).toEqual({ videoUrl: expect.stringMatching(/^https:/) });
});

/**
 * A valid request in the mode that needs no source; the tests change single parts of it.
 */
const studio: QuorvelStudioRequest = {
  ...defaultQuorvelStudioData(),
  mode: 't2v',
  prompt: 'rain',
  sourceAssetUrl: null,
  referenceVideoAssetUrl: null,
  sourceSegments: undefined,
  imageAssetUrls: compactImageSlots<string>([]),
};
const studioOrder = (changes: Partial<QuorvelStudioRequest>) => ({
  model: 'quorvel-studio',
  quorvelStudio: { ...studio, ...changes },
});
const directorOrder = (changes: object) => ({
  model: 'ltx2.3-director',
  ltxDirectorTimeline: { ...defaultDirectorTimeline(), global_prompt: 'a day', ...changes },
  ltxDirectorScalars: defaultDirectorScalars(),
});
const text = { id: 't', type: 'text', start: 0, length: 48, prompt: 'dawn' };

// Each row ends in `prepare`, so no order reaches the gateway. The rows go through bad formats and
// paths, incomplete timelines, and studio requests whose mode, source or pictures do not fit. A
// web address as source fails as a missing upload, because just project files are uploaded. A
// piece of half a second is refused as too short.
test.each([
  [{ model: 'seedvr2' }, 'seedvr2 requires a source video'],
  [{ model: 'm', imageUrls: ['asset://p/images/moving.gif'] }, 'Unsupported image format: .gif'],
  [{ model: 'm', imageUrls: ['asset://-/images/door.png'] }, 'Invalid project slug'],
  [{ model: 'm', imageUrls: ['asset://p/images/..%2f..%2f..%2fq.png'] }, 'Invalid asset path'],
  [{ model: 'm', imageUrls: [join('/tmp', 'a.txt')] }, 'a.txt'],
  [{ model: 'ltx2.3-director' }, 'requires valid ltxDirectorTimeline and ltxDirectorScalars'],
  [directorOrder({ retakeMode: true }), 'retakeMode is not supported'],
  [directorOrder({ segments: [{ ...text, type: 'image' }] }), 'segments[0] id=t missing assetUrl'],
  [
    directorOrder({ segments: [{ ...text, type: 'image', assetUrl: 'https://a.example/a.png' }] }),
    'segments[0] id=t missing OSS upload',
  ],
  [studioOrder({ length: 0 }), 'length must be an integer in 1..8192'],
  [studioOrder({ mode: 'v2v' }), 'MISSING_SOURCE'],
  [studioOrder({ mode: 'v2v', sourceAssetUrl: door }), 'WRONG_SOURCE_KIND'],
  [
    studioOrder({ imageAssetUrls: compactImageSlots([walk]) }),
    `Quorvel Studio image slot must be an image file: ${walk}`,
  ],
  [
    studioOrder({ imageAssetUrls: compactImageSlots(Array(6).fill(door)) }),
    'Quorvel Director supports at most 5 reference images',
  ],
  [
    studioOrder({ mode: 'v2v', sourceAssetUrl: 'https://a.example/a.mp4' }),
    'sourceAssetUrl missing OSS upload',
  ],
  [
    studioOrder({ mode: 'v2v', sourceAssetUrl: walk, sourceSegment: { start: 0, end: 0.5 } }),
    'SEGMENT_TOO_SHORT',
  ],
])('before anything is paid, the order ends: $1', async (args, error) => {
  // A string given to `toThrow` has to occur somewhere in the message, so the table may hold just
  // the telling part.
  await expect(prepare(args)).rejects.toThrow(error);
});

test('a timeline goes out with its files uploaded once and without what only the editor needs', async () => {
  // Begins at frame 48 and would run to 148, past the end of a film of 120 frames; the expected
  // length of 72 comes from this.
  const image = { id: 'i', type: 'image', start: 48, length: 100, prompt: 'noon', assetUrl: door };
  const sound = { id: 's', type: 'audio', start: 0, length: 24, trimStart: 0 };
  // Has no address, to show that such a segment passes through unchanged.
  const guide = { id: 'm', type: 'motion_video', start: 0, length: 24, trimStart: 0 };
  const before = doubles.storage.objects.size;
  const body = await bodyOf(
    directorOrder({
      segments: [{ ...image, guideStrength: 0.5, imageB64: 'x' }, text],
      audioSegments: [{ ...sound, assetUrl: 'asset://p/audio/voice.wav', _sSecs: 0 }],
      motionSegments: [guide, { ...guide, id: 'n', assetUrl: walk }],
      retakeVideo: { assetUrl: door },
      normalStartFrame: 7,
    }),
  );
  // Door, voice and walk make three uploads, although the door is used twice: in a segment and as
  // the retake.
  expect(doubles.storage.objects.size - before).toBe(3);
  expect(body).toMatchObject({
    prompt: 'a day',
    duration: 5,
    instanceType: 'default',
    usePersonalQueue: false,
  });
  expect(body.nodeInfoList).toHaveLength(23);
  const { timeline_data, ...fields } = fieldsOf(body);
  // The segments were given with the later one first, and go out by their start. Noon is cut from
  // 100 frames to 72, so that 48 and 72 fill the 120 frames of 5 seconds at 24. The text segment
  // has no guide strength and counts as 0.
  expect(fields).toMatchObject({
    local_prompts: 'dawn | noon',
    segment_lengths: '48,72',
    guide_strength: '0,0.5',
    frame_rate: 24,
    inpaint_audio: true,
    timeline_ui: '',
  });
  const https = expect.stringMatching(/^https:/);
  const sent = JSON.parse(String(timeline_data));
  // The editor's own start frame of 7 is not passed on; the film begins at 0.
  expect(sent).toMatchObject({ normalStartFrame: 0, normalDurationFrames: 120 });
  // In what is sent, the uploaded address stands in a field named after the kind of file, and
  // `assetUrl`, `imageB64` and `_sSecs` are gone.
  const { assetUrl: _, ...imageAlone } = image;
  expect(sent.segments).toEqual([{ ...imageAlone, guideStrength: 0.5, imageFile: https }, text]);
  expect(sent.audioSegments).toEqual([{ ...sound, audioFile: https }]);
  expect(sent.motionSegments).toEqual([guide, { ...guide, id: 'n', videoFile: https }]);
  expect(sent.retakeVideo).toEqual({ imageFile: https });
});

test('the studio sends the piece of the source that is asked for, and the reference with an advertisement', async () => {
  // The same film is source and reference: the source is cut to the segment, the reference stays
  // whole, and one must not take the place of the other.
  const body = await bodyOf(
    studioOrder({
      mode: 'ads2v',
      sourceAssetUrl: walk,
      referenceVideoAssetUrl: walk,
      sourceSegment: { start: 1, end: 2.5 },
      imageAssetUrls: compactImageSlots([door]),
    }),
  );
  // No duration was given beside the request, so the 3 seconds are worked out from its frames and
  // frame rate.
  expect(body).toMatchObject({ prompt: 'rain', width: 832, height: 480, duration: 3, instanceType: 'plus' });
  const { timeline_data, ...fields } = fieldsOf(body);
  expect(fields).toMatchObject({ task_type: 'ads2v — 广告植入视频', total_frames: 81, ref_max_size: 848 });
  expect(fields.negative_prompt).toMatch(/过曝/);
  const timeline = JSON.parse(String(timeline_data));
  expect(timeline).toMatchObject({ version: 4, timelineMode: 'video', gen: { defaultFrameCount: 81 } });
  // One segment covers all 81 frames and points to the first picture by its index.
  expect(timeline.segments).toMatchObject([
    { start: 0, length: 81, refs: [{ index: 0 }], referenceVideo: { type: 'input' } },
  ]);

  // Downloads what the remote workflow would read and measures it. The same file is written each
  // time, so the calls have to follow one another.
  const lengthOf = async (url: string) => {
    const file = join(doubles.home, 'sent.mp4');
    await writeFile(file, Buffer.from(await (await request(url)).arrayBuffer()));
    return new FfmpegService().getDuration(file);
  };
  // From 1 to 2.5 is 1.5 seconds, against the full 4 of the reference below. Both comparisons
  // allow half a second.
  expect(await lengthOf(timeline.video.videoFile)).toBeCloseTo(1.5, 0);
  expect(await lengthOf(timeline.global.referenceVideo.videoFile)).toBeCloseTo(4, 0);

  // In this mode a reference film may be given, but the timeline leaves it out and has no source
  // film either.
  const plain = fieldsOf(await bodyOf(studioOrder({ referenceVideoAssetUrl: walk })));
  const plainTimeline = JSON.parse(String(plain.timeline_data));
  expect(plainTimeline).toMatchObject({ timelineMode: 'image', global: { referenceVideo: {} } });
  expect(plainTimeline).not.toHaveProperty('video');
});

// The place on the film follows the order of the list, not the times in the source: the piece from
// second 8 comes first. The second starts at frame 120, where the first ends, and 120 + 121 uses
// up all 241 frames.
test('the pieces of a source follow each other on the film', () => {
  const pieces = [
    { start: 8, end: 12 },
    { start: 2, end: 5 },
  ];
  expect(layOutSegments(pieces, 241, 24)).toEqual([
    { start: 0, length: 120 },
    { start: 120, length: 121 },
  ]);
  // Without pieces one segment spans the whole film.
  expect(layOutSegments([], 241, 24)).toEqual([{ start: 0, length: 241 }]);
});

test('films of one studio node that belong together keep a file each, and the node shows the whole', async () => {
  const node = {
    id: 'long',
    type: 'quorvelStudio',
    position: { x: 0, y: 0 },
    data: { status: 'generating' },
  };
  // The node has to be on the canvas before its films end, as its data is what the merge updates.
  putFile('p', 'canvas.json', JSON.stringify({ nodes: [node], edges: [] }));
  // Both orders share the node and the batch and differ in index and segment: index 1 covers
  // seconds 10 to 20.
  const order = (segmentIndex: number) =>
    ask('video:generate', {
      ...wish,
      nodeId: 'long',
      model: 'quorvel-studio',
      quorvelStudio: {
        ...studio,
        segmentBatchId: 'b1',
        segmentIndex,
        segmentTotal: 2,
        sourceSegment: { start: segmentIndex * 10, end: segmentIndex * 10 + 10 },
      },
    });
  // Two orders for one node run at the same time here, which the first test forbids for plain
  // films; belonging to one batch makes the difference.
  const ids = (await Promise.all([0, 1].map(order))).map(started);
  const paths = (await Promise.all(ids.map(end))).map(({ result }) => result?.paths);
  // File names count from 1 while the indexes count from 0.
  expect(paths).toEqual([['asset://p/videos/long-b1-1.mp4'], ['asset://p/videos/long-b1-2.mp4']]);
  const resultVideoUrl = 'asset://p/videos/batch_b1_merged.mp4';
  // Polled, because the films are joined and the canvas is written after the tasks have ended.
  await expect
    .poll(() => JSON.parse(readText('p', 'canvas.json')).nodes)
    .toMatchObject([{ data: { status: 'done', resultVideoUrl } }]);
  const whole = join(getProjectDir('p'), 'assets/videos/batch_b1_merged.mp4');
  // Two films of one second each, as asked for in `wish`.
  expect(await new FfmpegService().getDuration(whole)).toBeCloseTo(2, 0);
  expect(await ask('video:getQueue')).toMatchObject({
    tasks: expect.arrayContaining([
      expect.objectContaining({
        segmentBatch: {
          ...{ batchId: 'b1', segmentIndex: 1, segmentTotal: 2, segmentStart: 10, segmentEnd: 20 },
          ...{ autoMerge: false, toolKind: 'quorvel-studio', segmentLabel: '段 2/2' },
        },
      }),
    ]),
  });
});

// These mistakes are caught while the window waits, before a task exists: a missing or invalid
// studio request, a batch id with path parts, a blank address, a film over 60 seconds, and a
// picture given as a film.
test.each([
  [{ model: 'quorvel-studio' }, 'Quorvel Studio 参数无效'],
  [{ model: 'quorvel-studio', quorvelStudio: { ...studio, fps: 29.97 } }, 'Quorvel Studio 参数无效'],
  [{ model: 'quorvel-studio', quorvelStudio: { ...studio, segmentBatchId: '../../b' } }, 'Invalid batchId'],
  [{ model: 'seedvr2', videoUrl: ' ' }, '请选择或连接视频'],
  [{ model: 'seedvr2', videoUrl: 'asset://p/videos/long.mp4' }, '视频时长不能超过 60 秒'],
  [{ model: 'seedvr2', videoUrl: door }, '无法读取有效的视频时长'],
])('the window hears at once: $1', async (changes, error) => {
  // One second over the limit. It is made in the first row that runs and used again by the others.
  const long = join(getProjectDir('p'), 'assets/videos/long.mp4');
  if (!existsSync(long)) await writeFile(long, await film({ seconds: 61, width: 16, height: 16 }));
  const before = taskQueueService.getQueue().length;
  expect(await ask('video:generate', { ...wish, ...changes })).toEqual({ success: false, error });
  // A refused request must not leave a task behind in the queue.
  expect(taskQueueService.getQueue()).toHaveLength(before);
});

test('a cancelled film leaves the earlier one, also when it still arrives', async () => {
  const order = { ...wish, nodeId: 'opening', prompt: 'too late' };
  const path = /\.mp4$/;
  // The film is finished at the gateway but its download never ends, which holds the task at its
  // last step.
  doubles.files.answer({ path }, { hang: true });
  // Earlier downloads match the same pattern, so the wait below needs one more than have been seen
  // by now.
  const before = doubles.files.seen({ path }).length;
  const id = started(await ask(IPC_CHANNELS.video.generate, order));
  // Cancelling sooner could stop the task before any file was begun, and the test would then prove
  // nothing about the cleanup.
  await doubles.files.waitFor({ path }, before + 1);
  expect(await ask('video:cancel', { taskId: id })).toEqual({ success: true });
  expect(await end(id)).toMatchObject({ status: 'cancelled' });
  const videos = readdirSync(join(getProjectDir('p'), 'assets/videos'));
  // A name with a leading dot would be a half-written download left over from the cancelled task.
  expect(videos.filter((name) => name.startsWith('.'))).toEqual([]);
  // Made by the first test for the same node; the cancelled film would have taken its name.
  expect(videos).toContain('opening.mp4');
});

test('a node, which may be the work of a stranger, sends out media of its own project and nothing else', async () => {
  // Lies outside every project, so neither a node nor an agent may send it out.
  const secret = join(doubles.home, 'passport.png');
  await writeFile(secret, await picture('40x20', 'passport'));
  putFile('other', 'assets/images/plan.png', await picture('40x20', 'plan'));
  // An order may use project files alone when it comes from a node, and also when it comes from an
  // agent without one.
  const [ofNode, ofAgent] = [
    { projectId: 'p', nodeId: 'trap' },
    { projectId: 'p', nodeId: '', source: 'agent' },
  ];
  const stored = doubles.storage.objects.size;
  // The same two targets in different spellings: a plain path, a relative climb, and the two
  // address schemes naming another project.
  const traps = [
    secret,
    '../other/assets/images/plan.png',
    'asset://other/images/plan.png',
    'projectfile://other/assets/images/plan.png',
  ];
  for (const trap of traps) {
    for (const order of [ofNode, ofAgent]) {
      // The trap is tried as a picture and as a film, since the two take different ways to the
      // storage. The second argument names the trap when an expectation fails.
      await expect(bodyOf({ ...wish, ...order, imageUrls: [trap] }), trap).rejects.toThrow(trap);
      await expect(bodyOf({ ...wish, ...order, videoUrl: trap }), trap).rejects.toThrow(trap);
    }
    const { prepare } = generateVoiceCloneHandler;
    await expect(prepare!({ ...ofNode, audioPath: trap }, { signal } as never)).rejects.toThrow(trap);
    // The picture is the project's own and just the sound is a trap, so a picture uploaded ahead
    // of the check would show in the count below.
    const talk = enqueueLipSyncTask({ ...ofNode, model: 'talk', imagePath: door, audioPath: trap });
    await expect(talk).rejects.toThrow(trap);
  }
  const foreign = compactImageSlots(['asset://other/images/plan.png']);
  const film = prepare({ ...studioOrder({ imageAssetUrls: foreign }), ...ofNode });
  await expect(film).rejects.toThrow('plan.png');
  // Refusing is not enough: no upload at all may have happened on the way to the errors.
  expect(doubles.storage.objects.size).toBe(stored);
  // In a tool window the user picks any file of his disk.
  expect((await bodyOf({ ...wish, nodeId: '', source: 'tool', imageUrls: [secret] })).images).toHaveLength(1);
  // The rule must not shut out the node's own picture, which still goes along.
  expect((await bodyOf({ ...wish, ...ofNode, imageUrls: [door] })).images).toHaveLength(1);
});
