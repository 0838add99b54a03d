/*
 * Works the panels of a picture node and a video node with mouse and keyboard, and compares the
 * orders that reach the gateway with what the panels showed. The setup signs in, puts three
 * pictures of one plain colour each among the project's assets and writes a canvas with the two
 * nodes. The colours survive the way to the gateway, so `nameOf` can tell from the bytes alone
 * which picture was sent, and in which place. Both tests use the same open canvas.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { addProjects } from './addProjects';
import { doubles, main, openStudio } from './openStudio';

/** That of the page. */
declare const appBridge: AppBridge;

/**
 * The order of the keys matters: `nameOf` takes the index of the bright channel, red, green or
 * blue, as the index here. 'lime' is full green, while the CSS colour 'green' has only 128 and
 * would not pass the threshold.
 */
const PICTURES = { alley: 'red', girl: 'lime', lamp: 'blue' };

let folder: string;

// The models must be in the table before the studio starts. Their ids, 'image-1' and 'video-1',
// are the ones that the orders carry later.
openStudio(async () => {
  const models = ['image', 'video'].map((type) => ({ type, model_id: `${type}-1`, display_name: type }));
  const more = { tags: [], sort_order: 1, enabled: true };
  doubles.hosted.table('ai_models').set(models.map((model) => ({ ...model, ...more })));
});
// Needs the window that the hook of `openStudio` opens, so that call has to stand above this one.
beforeAll(async () => {
  await main.evaluate((user) => appBridge.account.supabaseLogin(user), doubles.hosted.user);
  const [projectId] = await addProjects(main, 'Harbour');
  folder = join(doubles.home, '.tessaloom/projects', projectId!);
  const images = join(folder, 'assets/images');
  mkdirSync(images, { recursive: true });
  for (const [name, background] of Object.entries(PICTURES)) {
    const create = { width: 640, height: 360, channels: 3 as const, background };
    await sharp({ create })
      .png()
      .toFile(join(images, `${name}.png`));
  }
  const nodes = ['aiImage', 'aiVideo'].map((type, at) => ({
    id: type,
    type,
    position: { x: at * 340, y: 0 },
    data: { label: type },
  }));
  // Written before the project is opened, so that the page finds both nodes when it loads.
  writeFileSync(join(folder, 'canvas.json'), JSON.stringify({ nodes, edges: [] }));
  await main.click('.project-card ::-p-text(Harbour)');
  await main.click('button ::-p-text(画布)');
});

/**
 * Reads the file anew on each call, as the page saves in its own time; callers that wait for a
 * change have to poll.
 */
const storedData = (nodeId: string) =>
  JSON.parse(readFileSync(join(folder, 'canvas.json'), 'utf8')).nodes.find(
    ({ id }: { id: string }) => id === nodeId,
  ).data;

/**
 * Waits until the dialog is gone, since it could otherwise catch the click that follows.
 */
async function choosePicture(button: string, name: keyof typeof PICTURES): Promise<void> {
  await main.click(button);
  await main.click(`.asset-card__choose ::-p-text(${name}.png)`);
  await main.page.waitForSelector('[role="dialog"]', { hidden: true });
}

/** The test's pictures, told by their colours. */
async function nameOf(bytes: Buffer): Promise<string | undefined> {
  // The slice leaves out an alpha channel. For 'girl' the means are about 0, 255 and 0, which
  // gives [false, true, false], index 1 and so the second key. Without a bright channel the index
  // is -1 and the answer undefined.
  const { channels } = await sharp(bytes).stats();
  const strongest = channels.slice(0, 3).map(({ mean }) => mean > 128);
  return Object.keys(PICTURES)[strongest.indexOf(true)];
}

test('a picture with two references, ordered right after typing, is made from what the panel shows', async () => {
  await main.click('.react-flow__node[data-id="aiImage"]');
  for (const name of ['girl', 'lamp'] as const) await choosePicture('[aria-label="选择图片"]', name);
  await main.click('.node-pills ::-p-text(9:16)');
  await main.click('.node-pills ::-p-text(高)');
  await main.type('textarea[aria-label="提示词"]', '雨夜，#霓虹 小巷 ');
  await main.click('.node-panel__foot ::-p-text(生成图片)');

  const { form = [] } = await doubles.gateway.waitFor({ path: '/v1/images/edits' });
  // The blank typed at the end is gone from the prompt, while the "#" within it stays.
  // `fromEntries` keeps only the last of several fields with one name, so the pictures are checked
  // from the list itself.
  expect(Object.fromEntries(form)).toMatchObject({
    model: 'image-1',
    prompt: '雨夜，#霓虹 小巷',
    size: '1080x1920',
    quality: 'high',
  });
  // Fields with an object as value are the files. `Promise.all` keeps their order, which must be
  // the order of choosing.
  const sent = form.flatMap(([, value]) => (typeof value === 'object' ? nameOf(value.bytes) : []));
  expect(await Promise.all(sent)).toEqual(['girl', 'lamp']);
  // The result shows by itself.
  await main.waitFor('.picture-view img[data-loaded]');
});

test('a film from three pictures that its prompt names is ordered as the panel shows it', async () => {
  await main.click('.react-flow__node[data-id="aiVideo"]');
  await choosePicture('.mode-stage ::-p-text(添加参考图)', 'alley');
  await choosePicture('.mode-stage ::-p-text(添加第二张图片)', 'girl');
  await choosePicture('.mode-stage ::-p-text(添加第三张图片)', 'lamp');

  const { keyboard } = main.page;
  // The arrow moves past the first entry of the list, so Enter takes 参考图 1. The next two names are
  // found by typing a part of them, and taken with Tab and with a click.
  await main.type('[aria-label^="画面整体描述"]', '雨夜 @');
  await main.waitFor('[role="option"] ::-p-text(参考图 1)');
  await keyboard.press('ArrowDown');
  await keyboard.press('Enter');
  await keyboard.type('走进 @背');
  await keyboard.press('Tab');
  await keyboard.type('@2');
  await main.click('[role="option"] ::-p-text(参考图 2)');
  // Whole names go with one key: first the space behind the last one, then the name.
  await keyboard.press('Backspace');
  // A list left open would take the Enter below for a choice. With none open, Enter breaks the
  // line, which is the `\n` in the order's prompt.
  expect(await main.page.$('[role="option"]')).toBeNull();
  await keyboard.press('Backspace');
  await keyboard.press('Enter');
  await keyboard.type('灯亮着');
  await main.type('[aria-label^="动态描述"]', '镜头推近');
  expect(await main.text('.mention-editor')).toMatch(/雨夜\s+参考图 1\s+走进\s+背景图\s+灯亮着/);
  await main.click('.node-panel__foot ::-p-text(生成视频)');

  await expect.poll(() => doubles.gateway.tasks.jobs).toHaveLength(1);
  const { body } = doubles.gateway.tasks.jobs[0]!;
  expect(body).toMatchObject({
    model: 'video-1',
    prompt: '雨夜 @参考图1 走进 @背景图 \n灯亮着 | 镜头推近',
    duration: 5,
    metadata: { resolution: '720p', ratio: '16:9' },
  });
  // The path of each address, without its leading slash and decoded, is the key in the storage
  // double; "/a%20b.png" would give "a b.png".
  const keys = (body.images as string[]).map((url) => decodeURIComponent(new URL(url).pathname.slice(1)));
  const sent = keys.map((key) => nameOf(doubles.storage.objects.get(key)!.bytes));
  expect(await Promise.all(sent)).toEqual(['alley', 'girl', 'lamp']);
  await main.waitFor('.node-panel video');

  // Two pictures have no names. What is typed last is not lost with the panel.
  await main.click('.node-panel__tabs ::-p-text(提示词)');
  await main.click('.picture-slot:nth-child(3) [aria-label="移除"]');
  await main.type('textarea[aria-label="过渡动态"]', '，雨停了');
  // Choosing the other node closes the panel right after typing, which is the moment when unsaved
  // text could get lost.
  await main.click('.react-flow__node[data-id="aiImage"]');
  await expect.poll(() => storedData('aiVideo').prompt).toBe('雨夜 走进 \n灯亮着 | 镜头推近，雨停了');
  expect(storedData('aiVideo').sourceImageUrls).toHaveLength(2);
});
