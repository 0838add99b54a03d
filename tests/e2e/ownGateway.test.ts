/*
 * Sets up the program by hand in an empty home folder and makes films through a gateway that at
 * first accepts pictures, then refuses them, then does not answer. After each of these it searches
 * the files and the output for picture data, which must not stay behind in texts or records. The
 * second test relies on the settings saved in the first. `open` starts the program for the setup
 * and again after the kill, always on the same home folder.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, startDoubles } from '../doubles';
import { playProductions } from '../doubles/production';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

// As on the first day: an empty home folder, no account service, and a gateway of the user's own.

const home = mkdtempSync(join(tmpdir(), 'studio-'));
/**
 * Serves as the filter for recorded requests, and its path also picks the requests that the tests
 * disturb.
 */
const ORDERS = { method: 'POST', path: '/v1/video/generations' };
const BAR = '.pipeline-bar__summary';

let doubles: Doubles;
let studio: TestProgram;
let main: TestWindow;

beforeAll(async () => {
  doubles = await startDoubles();
  playProductions(doubles, { isHurried: true });
  // With these the gateway lists 303 models, so the three wanted ones have to be found by typing.
  const others = Array.from({ length: 300 }, (_, at) => `other-${at}`);
  doubles.gateway.models = ['chat-1', 'image-1', 'video-1', ...others].map((id) => ({ id, owned_by: '' }));
  await open();
});
afterAll(async () => {
  await studio.quit();
  await doubles.stop();
});

/**
 * Replaces both variables, so the helpers and `afterAll` deal with the program that is running
 * now. It gets only the home folder, so it learns of the gateway through the page.
 */
async function open(): Promise<void> {
  studio = await startStudio({ home });
  main = await studio.window();
}

/** For a page that still scrolls to its section, and would move away below a click. */
async function fill(selector: string, text: string): Promise<void> {
  await main.waitFor(selector);
  await main.page.focus(selector);
  await main.page.keyboard.type(text);
}

/** Three shots, each from a picture of its own that takes the portrait of Ruth along. */
function canvasOfRuth() {
  const node = (id: string, type: string, data: object) => ({ id, type, position: { x: 0, y: 0 }, data });
  // The handle ties an edge to one shot of the storyboard; the other edges use the default.
  const link = (source: string, target: string, sourceHandle = 'source') => ({
    ...{ id: `${source}-${target}`, source, sourceHandle, target, targetHandle: 'target' },
  });
  const shots = ['S01', 'S02', 'S03'].map((id) => ({ id, description: 'Ruth waits', duration: 1 }));
  const portrait = { label: 'Ruth', prompt: 'A woman of sixty', size: '1280x720' };
  return {
    nodes: [
      node('board', 'storyboard', { label: 'Storyboard', shots }),
      node('ruth', 'aiImage', portrait),
      ...shots.flatMap(({ id }) => [
        node(`${id}-image`, 'aiImage', { label: `${id} Image`, prompt: `Ruth in ${id}`, size: '1280x720' }),
        node(`${id}-video`, 'aiVideo', { label: `${id} Video`, prompt: `${id} moves`, duration: 1 }),
      ]),
    ],
    edges: shots.flatMap(({ id }) => [
      link('board', `${id}-image`, `shot-${id}`),
      link('ruth', `${id}-image`),
      link(`${id}-image`, `${id}-video`),
    ]),
  };
}

/** Has the media of a new project made. */
async function makeFilm(topic: string): Promise<void> {
  // The canvas goes to disk before the project's card is clicked, so the page opens it complete.
  // The function returns once production is confirmed, and callers wait for the result they
  // expect.
  const [projectId] = await addProjects(main, topic);
  const file = join(home, '.tessaloom/projects', projectId!, 'canvas.json');
  writeFileSync(file, JSON.stringify(canvasOfRuth()));
  await main.click(`.project-card ::-p-text(${topic})`);
  await main.click(`${BAR} button ::-p-text(开始生成)`);
  await main.click('[role="dialog"] button:enabled ::-p-text(确认开始)');
}

/** The texts, settings and records that hold the letters of a picture. */
function findPictureData(): string[] {
  // Looks through subfolders too, and answers the names of the files, so a failure shows where the
  // data lies. An empty list means nothing was found.
  const files = readdirSync(join(home, '.tessaloom'), { recursive: true, encoding: 'utf8' });
  // The write-ahead log counts as well, since it can hold rows that have not yet reached the
  // database file. Picture files are left out, as they may of course hold pictures.
  const records = files.filter((file) => /\.(db|db-wal|json|md|log|html)$/.test(file));
  const holding = records.filter((file) =>
    readFileSync(join(home, '.tessaloom', file)).includes('base64,/9j/'),
  );
  return studio.output.includes('/9j/') ? [...holding, 'the output'] : holding;
}

test('the address as services print it, the key, and three names of a long list are enough', async () => {
  const { gateway } = doubles;
  await main.click('button ::-p-text(设置)');
  // The address is given with the path of the chat, yet pictures must be ordered at
  // /v1/images/generations, so the program has to cut it back to its base.
  await fill('[name="newApi-address"]', `${gateway.url}/v1/chat/completions`);
  await fill('[aria-label="模型网关 API Key"]', gateway.key);
  await main.click('.key-check:enabled');
  await main.waitFor('.model-combobox__toggle');
  for (const [field, model] of [
    ['对话模型', 'chat-1'],
    ['图像模型', 'image-1'],
    ['视频模型', 'video-1'],
  ]) {
    // Typing narrows the open list, and Enter takes what is left.
    await main.click(`[aria-label="${field}"]`);
    await main.waitFor('[role="option"]');
    await main.page.keyboard.type(model!);
    await main.page.keyboard.press('Enter');
  }
  await main.click('button ::-p-text(保存设置)');
  await main.waitFor('::-p-text(已保存)');
  await main.page.evaluate(`location.hash = '#/'`);

  await makeFilm('Harbour');
  await main.waitFor(`${BAR} ::-p-text(影片已剪好)`);
  // The portrait is ordered first, because the three shots take it along. It has no picture to
  // send and goes to the plain address; the form of each shot ends with an 'image[]' field.
  const [portrait, ...pictures] = gateway.seen({ method: 'POST', path: /\/images\// });
  expect(portrait?.path).toBe('/v1/images/generations');
  expect(pictures.map(({ form }) => form?.at(-1)?.[0])).toEqual(Array(3).fill('image[]'));
  // Each video order carries exactly one picture, written into the order itself as a data address.
  // That is the data which must not turn up in the records afterwards.
  expect(gateway.seen(ORDERS).map(({ json }) => json)).toEqual(
    Array(3).fill(expect.objectContaining({ images: [expect.stringMatching(/^data:image/)] })),
  );
  expect(findPictureData()).toEqual([]);
});

test('a gateway that refuses pictures in orders, and quotes them, makes the videos from words; a kill leaves no picture behind', async () => {
  const { gateway } = doubles;
  // The refusal repeats the whole body, so the picture's data comes back inside an error message,
  // a text that a program might well log or store.
  gateway.disturb = ({ path, body }) =>
    path === ORDERS.path && body.includes('data:image')
      ? { status: 400, json: { error: { message: `Unknown field in ${body}` } } }
      : undefined;
  await makeFilm('Quay');
  await main.waitFor(`${BAR} ::-p-text(影片已剪好)`);
  await main.click('.pipeline-bar ::-p-text(编导)');
  await main.waitFor('::-p-text(S03 Video: 网关不接受它的图片)');
  const prompts = gateway.seen(ORDERS).map(({ json }) => (json as { prompt: string }).prompt);
  // The picture is replaced by the words it was made from: label and prompt of the portrait, then
  // the prompt of the shot's picture, then that of the video.
  expect(prompts).toContain('Ruth: A woman of sixty\nRuth in S03\nS03 moves');

  // Orders without an answer stay under way, so the kill meets the program while it waits for
  // them.
  gateway.disturb = ({ path }) => (path === ORDERS.path ? { hang: true } : undefined);
  // The orders of the earlier films are still recorded, so three more than now means that those of
  // this film have arrived.
  const before = gateway.seen(ORDERS).length;
  await main.page.evaluate(`location.hash = '#/'`);
  await makeFilm('Mole');
  await gateway.waitFor(ORDERS, before + 3);
  // SIGKILL leaves a process no chance to tidy up, so the files stay as they were at that moment.
  // The exit is awaited before they are read.
  studio.process.kill('SIGKILL');
  await studio.waitForExit();
  expect(findPictureData()).toEqual([]);
  // Cleared before the restart, so that orders taken up again would get an answer.
  gateway.disturb = () => undefined;
  await open();
  // The first search sees what the killed program left, this one what the new start made of it.
  expect(findPictureData()).toEqual([]);
});
