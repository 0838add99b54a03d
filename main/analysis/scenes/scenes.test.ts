/*
 * Checks how a film is cut into scenes and drawn as pictures. Some tests call the bare functions
 * that turn change times and filter logs into cuts; the others send requests as a window would.
 * One film, drawn by ffmpeg before the tests, serves the requests, and its changes of colour at 2
 * and 4 seconds are the known answer. The handlers are registered in that same step. Tests put
 * further files into the shared folder under names that do not meet.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { ask } from '../../../tests/askAsWindow';
import { tone } from '../../../tests/doubles';
import { setProjectsDir } from '../../folders';
import { FfmpegService, runFfmpeg } from '../../media';
import { buildSceneSegments } from './buildSceneSegments';
import { parseSceneTimestamps, probeSceneDensity } from './detectScenes';
import { registerKeyframeHandlers } from './registerKeyframeHandlers';

const folder = mkdtempSync(join(tmpdir(), 'scenes-'));
const film = join(folder, 'p/assets/videos/film.mp4');

/** Two seconds black, two white, two black. */
beforeAll(async () => {
  setProjectsDir(folder);
  mkdirSync(dirname(film), { recursive: true });
  const shots = ['black', 'white', 'black'].flatMap((colour) => {
    // Ten pictures a second put the last black one at 1.9 and the first white one at 2.
    return ['-f', 'lavfi', '-i', `color=${colour}:size=320x180:rate=10:duration=2`];
  });
  await runFfmpeg([...shots, '-filter_complex', '[0][1][2]concat=n=3', film]);
  registerKeyframeHandlers({ toUrl: (path) => `http://local/${path}` });
});

// One inner border is left of the four cuts: 3 at thresholds 20 and 30, 3.5 at threshold 5. Those
// near the two ends, 0.4 and 9.9, make no scene of their own.
test.each([
  [20, [0, 3, 10]],
  [5, [0, 3.5, 10]],
  [30, [0, 3, 10]],
])('cuts at 0.4, 3, 3.5 and 9.9 s at threshold %i', (threshold, borders) => {
  const scenes = buildSceneSegments([0.4, 3, 3.5, 9.9], 10, threshold);
  expect([0, ...scenes.map(({ end }) => end)]).toEqual(borders);
  // The recommended frame is the middle of the scene: 1.5 for one that ends at 3, 1.75 for one
  // that ends at 3.5.
  expect(scenes[0]!.recommendFrame).toBe(borders[1]! / 2);
});

// In the first log 25.1 passes the threshold of 20 and 1e1, which is 10, does not. The second has
// no scores: its times come out in ascending order, without 0 and 10, the two ends.
test.each([
  ['lavfi.scd.score: 25.1, lavfi.scd.time: 4\nlavfi.scd.score: 1e1, lavfi.scd.time: 2 pts_time:7', [4]],
  ['n:0 pts_time:7.5 pos\nn:1 pts_time:.5 pts_time:10 pts_time:0', [0.5, 7.5]],
])('the log "%s"', (log, cuts) => expect(parseSceneTimestamps(log, 20, 10)).toEqual(cuts));

test('a film falls into its scenes, each with small pictures', async () => {
  const found = await ask('keyframe:detectScenes', { videoPath: 'asset://p/videos/film.mp4' });
  if (!found.success) throw new Error(found.error);
  expect(found.segments.map(({ start, end }) => [start, end])).toEqual([
    [0, 2],
    [2, 4],
    [4, 6],
  ]);
  // Two changes in six seconds make twenty a minute.
  expect((await probeSceneDensity(film)).changesPerMinute).toBe(20);

  const shown = await ask('keyframe:extractThumbnails', { videoPath: film, segments: found.segments });
  if (!shown.success) throw new Error(shown.error);
  // Scenes of two seconds get two pictures a second, four each, so index 3 is the last of the
  // first scene. A time is the middle of its half second: 3.5 / 2 = 1.75, then 2 + 0.5 / 2 = 2.25.
  expect(shown.thumbnails.map(({ segmentIndex, time }) => [segmentIndex, time]).slice(3, 6)).toEqual([
    [0, 1.75],
    [1, 2.25],
    [1, 2.75],
  ]);
  const { filePath, thumbnailUrl } = shown.thumbnails[4]!;
  expect(thumbnailUrl).toBe(`http://local/${filePath}`);
  expect(await new FfmpegService().getVideoInfo(filePath)).toMatchObject({ width: 240, height: 135 });
});

test('a sensitivity that is no number never reaches the filter', async () => {
  // In an ffmpeg filter chain a comma begins another filter, so this text would add one that opens
  // a file. The cast is needed because types do not hold for what a window sends at run time.
  const sensitivity = '20,movie=/etc/passwd' as unknown as number;
  expect(await ask('keyframe:detectScenes', { videoPath: film, sensitivity })).toEqual({
    success: false,
    error: 'The sensitivity must be a number',
  });
});

test('a recording is no film, and the user is told so', async () => {
  const videoPath = join(folder, 'voice.wav');
  writeFileSync(videoPath, tone());
  expect(await ask('keyframe:getVideoPreview', { videoPath })).toEqual({
    success: false,
    error: expect.stringContaining('缺少需要的画面'),
  });
});

test('chosen frames are written; one that fails is named, and the others are there', async () => {
  const frame = (segmentIndex: number, time: number) => ({ segmentIndex, time });
  const exported = await ask('keyframe:exportFrames', {
    videoPath: film,
    frames: [frame(0, 2.25), frame(1, Number.NaN), frame(4, 5)],
    outputDir: join(folder, 'frames'),
  });
  if (!exported.success) throw new Error(exported.error);
  // `toFixed` rounds the tie 2.25 up to 2.3. Numbers in names count from one, so segment 4 becomes
  // 05.
  expect(exported.savedFiles.map((path) => basename(path))).toEqual([
    'keyframe_01_2.3s.png',
    'keyframe_05_5.0s.png',
  ]);
  expect(exported.error).toMatch(/^Segment 2: [^\n]+/);

  // No folder can be made below a plain file, so both frames fail. With nothing saved the whole
  // request fails, one line for each frame.
  writeFileSync(join(folder, 'file'), '');
  const outputDir = join(folder, 'file', 'below');
  expect(
    await ask('keyframe:exportFrames', { videoPath: film, frames: [frame(0, 1), frame(1, 2)], outputDir }),
  ).toEqual({ success: false, error: expect.stringMatching(/^Segment 1: .*\nSegment 2: /) });
});

test('the end of a scene has the last picture; frames of another film under the same name stay', async () => {
  const [other, outputDir] = [join(folder, 'other.mp4'), join(folder, 'two films')];
  // Its sound goes on when the pictures have ended.
  const streams = ['color=red:size=64x36:rate=10:duration=2', 'sine=duration=4'];
  await runFfmpeg([...streams.flatMap((source) => ['-f', 'lavfi', '-i', source]), other]);
  const draw = async (videoPath: string) => {
    const frames = [{ segmentIndex: 0, time: 4 }];
    const exported = await ask('keyframe:exportFrames', { videoPath, frames, outputDir });
    if (!exported.success) throw new Error(exported.error);
    return exported.savedFiles.map((path) => basename(path));
  };
  // A name belongs to the film that first wrote it: the other film has to step aside to `_2`,
  // while the first one writes over its own picture again.
  expect(await draw(film)).toEqual(['keyframe_01_4.0s.png']);
  expect(await draw(other)).toEqual(['keyframe_01_4.0s_2.png']);
  expect(await draw(film)).toEqual(['keyframe_01_4.0s.png']);
});

test('a preview shows the first picture, or that which an export would write', async () => {
  const preview = async (more: object = {}) => {
    const answer = await ask('keyframe:getVideoPreview', { videoPath: film, ...more });
    if (!answer.success) throw new Error(answer.error);
    const file = answer.previewUrl.replace('http://local/', '');
    // Scaled to a single grey pixel, the picture becomes one byte of brightness, far from 128 for
    // black and for white alike.
    const [grey] = (await runFfmpeg(['-i', file, '-vf', 'scale=1:1,format=gray', '-f', 'rawvideo', '-']))
      .stdout;
    return { ...answer, isWhite: grey! > 128 };
  };
  expect(await preview()).toMatchObject({
    videoInfo: { width: 320, height: 180, fps: 10, duration: 6 },
    isWhite: false,
  });
  // The pictures on both sides of each border show that a border belongs to the scene it opens. At
  // 6 the film has ended, and its last picture is taken.
  const times = [1.9, 2, 3.9, 4, 6];
  const seen = await Promise.all(times.map((time) => preview({ time })));
  expect(seen.map(({ isWhite }) => isWhite)).toEqual([false, true, true, false, false]);
});
