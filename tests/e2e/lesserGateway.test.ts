/*
 * Plays whole films through the desktop program against a gateway double with narrow limits, and
 * checks what was ordered and what stayed on the canvas. The setup narrows the gateway and
 * rewrites the settings before the studio starts. Each test then has `makeFilm` write a canvas
 * from `canvasWith` and press through the production, and reads the outcome from the gateway's
 * record of requests and from the canvas file. The tests share one studio and one growing record,
 * and need their order: the voices entered in the first still count in the second.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { type CanvasNode, readOpenCanvas } from '../../common/canvas';
import { DEFAULT_TTS_VOICES } from '../../common/settings';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, startDoubles } from '../doubles';
import { playProductions } from '../doubles/production';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

// A gateway of the user's own that has less than the one of an account: two voices, three sizes of pictures, films of whole
// seconds, neither music nor sound effects, and an address that names another version.

/** That of the page. */
declare const appBridge: AppBridge;

const BAR = '.pipeline-bar__summary';
const VERSION = '/api/paas/v4';
/**
 * One square, one wide and one tall size. The canvas asks for 1280x720 and 720x1280, which are
 * both missing here, so an order has to be fitted to the size of the same orientation.
 */
const SIZES = ['1024x1024', '1536x1024', '1024x1536'];

let doubles: Doubles;
let studio: TestProgram;
let main: TestWindow;

// The doubles come first because they supply the home folder and the gateway's address. The
// settings must be on disk before `startStudio`, so that the program finds this gateway from its
// start.
beforeAll(async () => {
  doubles = await startDoubles();
  playProductions(doubles, { isHurried: true });
  // The shots below last 1.37 seconds, which is none of these lengths, and link a portrait to a
  // picture, which a gateway without edits cannot take. Both make the program adapt its orders.
  doubles.gateway.limits = {
    version: VERSION,
    models: ['chat-1', 'image-1', 'video-1', 'speech-1'],
    voices: ['alloy', 'nova'],
    sizes: SIZES,
    seconds: [2, 4, 8],
    hasNoEdits: true,
  };
  const file = join(doubles.home, '.tessaloom/settings.json');
  const settings = JSON.parse(readFileSync(file, 'utf8'));
  // The spreads keep the other settings that the home folder already holds. The address ends with
  // the version, so the recorded paths start with `VERSION`, which is what the tests look for.
  const newApi = { ...settings.newApi, baseUrl: doubles.gateway.url + VERSION, sfxModel: '', musicModel: '' };
  writeFileSync(file, JSON.stringify({ ...settings, newApi }));
  studio = await startStudio(doubles);
  main = await studio.window();
});
// The studio quits first, while the gateway it talks to is still there.
afterAll(async () => {
  await studio.quit();
  await doubles.stop();
});

/** Three shots on the beat, each with picture, video and line. The first shows Ruth, who has a portrait, and rustles. */
function canvasWith(voices: readonly string[]) {
  const node = (id: string, type: string, data: object) => ({ id, type, position: { x: 0, y: 0 }, data });
  // The handle tells which shot of the storyboard an edge belongs to, such as `shot-S01`; links
  // between other nodes use the default.
  const link = (source: string, target: string, sourceHandle = 'source') => ({
    ...{ id: `${source}-${target}`, source, sourceHandle, target, targetHandle: 'target' },
  });
  const shots = ['S01', 'S02', 'S03'].map((id) => ({
    ...{ id, description: 'The harbour', dialogue: `Line of ${id}`, duration: 1.37 },
  }));
  // `voices` is read by the position of the shot, so it needs three entries; ['alloy', 'nova',
  // 'alloy'] gives S01 and S03 the same speaker.
  return {
    nodes: [
      node('board', 'storyboard', { label: 'Storyboard', shots }),
      node('rustle', 'aiSfx', { label: 'Rustle', prompt: 'Paper', duration: 1 }),
      node('ruth', 'aiImage', { label: 'Ruth', prompt: 'A woman of sixty', size: '720x1280' }),
      ...shots.flatMap(({ id, dialogue, duration }, at) => [
        node(`${id}-image`, 'aiImage', { label: `${id} Image`, prompt: `${id}`, size: '1280x720' }),
        node(`${id}-video`, 'aiVideo', { label: `${id} Video`, prompt: `${id} moves`, duration }),
        node(`${id}-audio`, 'aiAudio', { label: `${id} Audio`, prompt: dialogue, voice: voices[at] }),
      ]),
    ],
    edges: [
      link('ruth', 'S01-image'),
      link('board', 'rustle', 'shot-S01'),
      ...shots.flatMap(({ id }) => [
        link('board', `${id}-image`, `shot-${id}`),
        link(`${id}-image`, `${id}-video`),
        link('board', `${id}-audio`, `shot-${id}`),
      ]),
    ],
  };
}

/** Makes the film by the presses that the bar offers; answers the project's folder. */
async function makeFilm(topic: string, voices: readonly string[]): Promise<string> {
  // The later tests begin inside the project of the one before, and the project cards are on the
  // start page.
  await main.page.evaluate(`location.hash = '#/'`);
  const [projectId = ''] = await addProjects(main, topic);
  const folder = join(doubles.home, '.tessaloom/projects', projectId);
  // The canvas is written before the card is opened, so the page loads it complete and need not
  // notice a change.
  writeFileSync(join(folder, 'canvas.json'), JSON.stringify(canvasWith(voices)));
  await main.click(`.project-card ::-p-text(${topic})`);
  await main.click(`${BAR} button ::-p-text(开始生成)`);
  await main.click('[role="dialog"] button:enabled ::-p-text(确认开始)');
  // This dialog is opened only to see that composing is offered and enabled, then closed with
  // Escape. The film itself is ordered over the bridge, where a rate of 10 frames per second
  // leaves little to draw.
  await main.click(`${BAR} button ::-p-text(合成视频)`);
  await main.waitFor('[role="dialog"] button:enabled ::-p-text(开始合成)');
  await main.page.keyboard.press('Escape');
  // The function runs in the page and cannot see variables of the test, so the order is handed
  // over as an argument.
  await main.evaluate((order) => appBridge.zeravuraru.enqueueRender(order), { projectId, fps: 10 });
  // An accepted order need not mean a finished film, so the file is polled for.
  await expect.poll(() => existsSync(join(folder, 'exports/final.mp4'))).toBe(true);
  return folder;
}

const nodesIn = (folder: string): CanvasNode[] =>
  readOpenCanvas(readFileSync(join(folder, 'canvas.json'), 'utf8')).nodes;
/**
 * A function rather than a value, so each call sees the requests that have arrived by then.
 */
const speech = () => doubles.gateway.seen({ path: `${VERSION}/audio/speech` });
/**
 * Sorted because the orders for the lines may arrive in any sequence. Duplicates stay, so the
 * result also tells how many lines were spoken.
 */
const voicesOf = (requests: ReturnType<typeof speech>) =>
  requests.map(({ json }) => (json as { voice: string }).voice).sort();

test('a film speaks with the voices that the user has entered, in sizes and lengths that the gateway has', async () => {
  await main.click('[aria-label="设置"]');
  await main.waitFor('[name="newApi-voices"]');
  await main.page.focus('[name="newApi-voices"]');
  await main.page.keyboard.type('alloy, nova');
  await main.click('button ::-p-text(保存设置)');
  await main.waitFor('::-p-text(已保存)');

  const folder = await makeFilm('Harbour', ['alloy', 'nova', 'alloy']);
  await main.waitFor(`${BAR} ::-p-text(成片已完成)`);
  expect(voicesOf(speech())).toEqual(['alloy', 'alloy', 'nova']);
  const { gateway } = doubles;
  const pictures = gateway.seen({ path: `${VERSION}/images/generations` }).map(({ json }) => json);
  // The tall 720x1280 of the portrait becomes 1024x1536.
  expect(pictures).toContainEqual(expect.objectContaining({ prompt: 'A woman of sixty', size: '1024x1536' }));
  // The wide 1280x720 becomes 1536x1024. As the portrait itself cannot go along, its label and
  // prompt are put before the shot's own prompt, "S01".
  expect(pictures).toContainEqual(
    expect.objectContaining({ prompt: 'Ruth: A woman of sixty\nS01', size: '1536x1024' }),
  );
  await main.click('.pipeline-bar ::-p-text(编导)');
  await main.waitFor('::-p-text(S01 Image: 网关不接受它的图片)');
  // 1.37 seconds become 2, the shortest length on offer that holds the shot. Comparing the whole
  // list also proves that there was one job for each shot and no second try.
  expect(gateway.tasks.jobs.map(({ body }) => body.duration)).toEqual([2, 2, 2]);
  // The nodes keep what was wished for: nothing counts as outdated.
  const nodes = nodesIn(folder);
  expect(nodes.find(({ id }) => id === 'S01-image')?.data).toMatchObject({
    size: '1280x720',
    status: 'done',
  });
  expect(nodes.find(({ id }) => id === 'S01-video')?.data).toMatchObject({ duration: 1.37, status: 'done' });
});

test('speakers of a project that was planned before stay apart, and keep their names', async () => {
  // The record still holds the lines of the first film, so only what comes after this mark is
  // counted.
  const before = speech().length;
  // Two speakers, the first with two lines, under ids from the program's own list. The orders must
  // carry one gateway voice twice and the other once; a single fallback voice would give three
  // equal names.
  const planned = [0, 1, 0].map((at) => DEFAULT_TTS_VOICES[at]!.id);
  const folder = await makeFilm('Quay', planned);
  await main.waitFor(`${BAR} ::-p-text(成片已完成)`);
  expect(voicesOf(speech().slice(before))).toEqual(['alloy', 'alloy', 'nova']);
  // The empty array drops nodes that are not speech. The ids are compared in canvas order, so a
  // voice replaced for the order must not be written back to the node.
  const named = nodesIn(folder).flatMap(({ type, data }) => (type === 'aiAudio' ? data.voice : []));
  expect(named).toEqual(planned);
});

test('without anybody who speaks there is a film all the same', async () => {
  // The settings still name 'speech-1', so the orders for the three lines are refused, while
  // pictures and videos can be made as before.
  doubles.gateway.limits.models = ['chat-1', 'image-1', 'video-1'];
  await makeFilm('Mole', ['alloy', 'nova', 'alloy']);
  await main.waitFor(`${BAR} ::-p-text(成片已完成)`);
  await main.waitFor(`${BAR} ::-p-text(影片里还缺“Rustle”)`);
  await main.click('.pipeline-bar ::-p-text(编导)');
  await main.waitFor(`::-p-text(The model 'speech-1' does not exist)`);

  // Another model may speak, and is asked for just that.
  doubles.gateway.limits.models = ['chat-1', 'speech-2'];
  // Pictures and videos are now refused as well, so the gateway can only fill in the lines. The
  // settings are read, changed in one field and saved whole, because a save of that field alone
  // might lose the others; a failed read throws its own message.
  await main.evaluate(async () => {
    const answer = await appBridge.settings.get(undefined);
    if (!answer.success) throw new Error(answer.error);
    const newApi = { ...answer.data.newApi, ttsModel: 'speech-2' };
    return appBridge.settings.save({ settings: { ...answer.data, newApi } });
  });
  // Marked after the film is made, which leaves its refused orders for speech out of the count.
  const before = speech().length;
  await main.click(`${BAR} button ::-p-text(补齐素材)`);
  await main.click('[role="dialog"] button:enabled ::-p-text(确认开始)');
  // The old one may be asked for first, and is refused.
  const taken = () =>
    speech()
      .slice(before)
      .filter(({ json }) => (json as { model: string }).model === 'speech-2');
  await expect.poll(() => voicesOf(taken())).toEqual(['alloy', 'alloy', 'nova']);
});
