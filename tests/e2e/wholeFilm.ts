import { readFileSync } from 'node:fs';
import { afterEach, beforeEach, expect } from 'vitest';
import { FfmpegService, runFfmpeg } from '../../main/media';
import { type Doubles, type RecordedRequest, startDoubles } from '../doubles';
import { playProductions } from '../doubles/production';
import { FilmMaker } from './FilmMaker';

// From one sentence to a film on the disk, by the buttons; nothing is played but the services outside. Each such film
// has a test file of its own, so that they are made side by side.

export let doubles: Doubles;
export let maker: FilmMaker;
/** Requests that the gateway has turned away. */
export const refused = new Set<RecordedRequest>();

/** Opens the studio with a new project before each test of the calling file. */
export function openForEachFilm(): void {
  beforeEach(async () => {
    refused.clear();
    doubles = await startDoubles();
    playProductions(doubles, { isHurried: true });
    maker = new FilmMaker(doubles);
    await maker.open();
    await maker.createProject();
  });
  afterEach(async () => {
    await maker.studio.quit();
    await doubles.stop();
  });
}

export const WISH = '拍一支 5 秒的短片：海边的灯塔';
/** The shots last a second each; the name of the film follows. */
const SHOTS = [0, 1, 2, 3, 4];

const decode = async (film: string, ...args: string[]) =>
  (await runFfmpeg(['-v', 'error', '-i', film, ...args, 'pipe:1'])).stdout;

/** How many points of the strip with the captions are white, at each half second. */
async function countCaptionPoints(film: string): Promise<number[]> {
  const strip = ['-vf', 'fps=2:start_time=0,crop=800:60:240:576', '-f', 'rawvideo', '-pix_fmt', 'gray'];
  const points = await decode(film, ...strip);
  const frames = Array.from({ length: points.length / 48_000 }, (_, at) =>
    points.subarray(at * 48_000, (at + 1) * 48_000),
  );
  return frames.map((frame) => frame.filter((point) => point > 230).length);
}

/** The loudest moment of each shot, from 0 to 1. */
async function measureLoudness(film: string): Promise<number[]> {
  const sound = await decode(film, '-f', 's16le', '-ac', '1', '-ar', '8000');
  const waves = new Int16Array(sound.buffer, sound.byteOffset, Math.floor(sound.length / 2));
  return SHOTS.map((at) => Math.max(...waves.subarray(at * 8000, (at + 1) * 8000)) / 32_768);
}

/** By a user who approves of everything. */
export async function makeFilm(wish: string): Promise<void> {
  await maker.say(wish);
  await maker.approve('research.md', 'script.md', 'storyboard.md', 'assets-prompts.md', 'canvas.json');
  await maker.answer('就按这个方案');
  await maker.generate();
  await maker.waitForCut();
  await maker.render();
  await expectFilm(await maker.film());
}

export async function expectFilm(film: string): Promise<void> {
  const page = readFileSync(maker.path('index.html'), 'utf8');
  const length = Number(/data-composition-id.*data-duration="([\d.]+)"/.exec(page)?.[1]);
  expect(length).toBe(6.5);
  const { duration, ...shape } = await new FfmpegService().getVideoInfo(film);
  expect(shape).toEqual({ width: 1280, height: 720, fps: 30 });
  expect(duration).toBeCloseTo(length, 1);

  const small = ['-vf', 'fps=1:start_time=0,scale=16:9', '-f', 'rawvideo', '-pix_fmt', 'rgb24'];
  const pictures = await decode(film, ...small);
  const shots = SHOTS.map((at) => pictures.subarray(at * 432, (at + 1) * 432).toString('hex'));
  expect(new Set(shots).size).toBe(SHOTS.length);

  const captions = await countCaptionPoints(film);
  for (const at of SHOTS) expect(captions[at * 2 + 1], `a caption in shot ${at + 1}`).toBeGreaterThan(200);
  expect(captions.at(-1)).toBe(0);
  for (const loudness of await measureLoudness(film)) expect(loudness).toBeGreaterThan(0.1);
}

/** No medium was ordered twice, and no model heard twice what it had answered. */
export function expectNothingTwice(): void {
  const { gateway } = doubles;
  const asked = gateway.requests.filter((request) => {
    // An order counts even when nobody waited for its answer.
    const wasLost = request.hungUp && request.path === '/v1/chat/completions';
    return request.method === 'POST' && !wasLost && !refused.has(request);
  });
  const bodies = asked.map(({ path, body }) => `${path} ${body}`);
  expect(bodies.filter((body, at) => bodies.indexOf(body) !== at).map((body) => body.slice(-400))).toEqual(
    [],
  );
}
