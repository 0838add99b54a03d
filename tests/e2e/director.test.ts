/*
 * Edits a timeline of a picture, a film and a sound with the mouse, plays it, and compares the
 * order sent to the gateway with what the screen showed. The setup puts the media and a canvas
 * with one node into the project's folder before the project is opened, so that the page finds
 * them there. Lengths are seconds on the screen but frames in the order, 24 to the second. The
 * second test goes on with the film that the first one had made.
 */
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ElementHandle } from 'puppeteer-core';
import { beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { film, picture, tone } from '../doubles';
import { addProjects } from './addProjects';
import { doubles, main, openStudio } from './openStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let folder: string;

openStudio();
beforeAll(async () => {
  await main.evaluate((user) => appBridge.account.supabaseLogin(user), doubles.hosted.user);
  const [projectId] = await addProjects(main, 'Harbour');
  folder = join(doubles.home, '.tessaloom/projects', projectId!);
  const files = {
    'images/lamp.png': await picture('640x360', 'lamp'),
    'videos/boat.mp4': await film({ seconds: 4 }),
    'audio/rain.wav': tone(3),
  };
  for (const [name, bytes] of Object.entries(files)) {
    // The parent of each file is made first, since writing does not create missing folders.
    mkdirSync(join(folder, 'assets', name, '..'), { recursive: true });
    writeFileSync(join(folder, 'assets', name), bytes);
  }
  // Both numbers must come out again in the order as custom_width and custom_height.
  const size = { custom_width: 1280, custom_height: 720 };
  const node = { id: 'd', type: 'ltxDirector', position: { x: 0, y: 0 }, data: { label: 'Cut', ...size } };
  writeFileSync(join(folder, 'canvas.json'), JSON.stringify({ nodes: [node], edges: [] }));
  await main.click('.project-card ::-p-text(Harbour)');
  await main.click('button ::-p-text(画布)');
  await main.click('.react-flow__node[data-id="d"]');
});

const card = (type: string) => `.director-segment--${type}`;

async function addFile(button: string, name: string): Promise<void> {
  await main.click(`.director-dock__bar ::-p-text(${button})`);
  await main.click(`.asset-card__choose ::-p-text(${name})`);
  // A dialog still closing could cover the timeline, which is clicked or dragged next.
  await main.page.waitForSelector('[role="dialog"]', { hidden: true });
}

/** Drags something of the timeline to the right. */
async function drag(selector: string, seconds: number): Promise<void> {
  const boxOf = async (element: ElementHandle | null) => (await element!.boundingBox())!;
  const held = await boxOf(await main.page.waitForSelector(selector));
  const lanes = await boxOf(await main.page.$('.director-timeline__lanes'));
  const { mouse } = main.page;
  const [x, y] = [held.x + held.width / 2, held.y + held.height / 2];
  await mouse.move(x, y);
  await mouse.down();
  await mouse.move(x + (lanes.width * seconds) / (await shownSeconds()), y, { steps: 5 });
  await mouse.up();
}

/**
 * The slider counts in frames, so a maximum of 144 stands for 6 seconds.
 */
const shownSeconds = () =>
  main.page.$eval('.director-dock__scrub', (field) => Number((field as unknown as { max: string }).max) / 24);

/** The chosen segment's start, end and length, as they are to be read. */
const times = async () =>
  [...(await main.text('.director-dock__times')).matchAll(/: (\d+\.\d+)/g)].map(([, time]) => Number(time));

test('a timeline that was edited and played is ordered as it stands on the screen', async () => {
  await addFile('添加图片', 'lamp.png');
  await main.click(card('image'));
  await main.type('textarea[aria-label="片段提示词"]', '灯亮了 ');
  // A second long until somebody pulls at it.
  await drag(`${card('image')} [data-part="right"]`, 1);
  expect(await times()).toEqual([0, 2, 2]);

  await addFile('添加视频', 'boat.mp4');
  await main.click(card('video'));
  // The film of 4 seconds goes behind the picture, which ends at 2, and so reaches 6.
  expect(await times()).toEqual([2, 6, 4]);
  await main.type('textarea[aria-label="片段提示词"]', '船靠岸');
  // The picture gets a second that the film loses.
  await drag('[data-part="joint"]', 1);
  // The joint moves from 2 to 3 while the end stays at 6: the picture now has 3 seconds and the
  // film 3. The times shown are those of the picture.
  expect(await times()).toEqual([0, 3, 3]);
  await addFile('添加音频', 'rain.wav');
  await main.waitFor('.director-segment__wave');
  await main.click(card('audio'));
  expect(await times()).toEqual([0, 3, 3]);

  // It plays with the key that types a space in a text, and that the canvas pans with.
  await main.click('.react-flow__node[data-id="d"]');
  await main.page.keyboard.press('Space');
  await main.waitFor(`${card('video')} video`);
  // The film has lost its first second, so it starts from 1 within its file. A time beyond 1.2
  // shows that it is really running.
  await main.page.waitForFunction(
    () => (document.querySelector('.director-segment--video video') as HTMLVideoElement)?.currentTime > 1.2,
  );
  await main.page.keyboard.press('Space');
  await main.waitFor('.director-dock [aria-label="播放"]');

  await main.type('textarea[aria-label="全局提示词"]', '雨夜');
  await main.click('.node-panel__foot ::-p-text(生成)');
  await expect.poll(() => doubles.gateway.tasks.jobs).toHaveLength(1);
  const { nodeInfoList } = doubles.gateway.tasks.jobs[0]!.body as {
    nodeInfoList: { fieldName: string; fieldValue: unknown }[];
  };
  // The order is a list of named fields; as an object it can be compared by name, whatever their
  // order.
  const sent = Object.fromEntries(nodeInfoList.map(({ fieldName, fieldValue }) => [fieldName, fieldValue]));
  // Each part lasts 3 seconds, which makes 72 frames, and both together 144. The blank typed after
  // 灯亮了 must not add a second one before the bar.
  expect(sent).toMatchObject({
    local_prompts: '灯亮了 | 船靠岸',
    segment_lengths: '72,72',
    guide_strength: '1,1',
    duration_frames: 144,
    frame_rate: 24,
    custom_width: 1280,
    custom_height: 720,
    use_custom_audio: true,
  });
  // This field is JSON within the JSON. The trimStart of 24 frames is the second that the film
  // gave up at its beginning when the joint was pulled.
  expect(JSON.parse(String(sent.timeline_data))).toMatchObject({
    global_prompt: '雨夜',
    segments: [
      { type: 'image', start: 0, length: 72, fileName: 'lamp.png' },
      { type: 'video', start: 72, length: 72, trimStart: 24, fileName: 'boat.mp4' },
    ],
    audioSegments: [{ start: 0, length: 72, fileName: 'rain.wav' }],
  });
  await main.waitFor('.node-panel video');
});

test('its film is out of date once the timeline has changed, and says when its file is gone', async () => {
  const node = '.react-flow__node[data-id="d"]';
  // Choosing a segment and zooming change only the view, so the film must not be called out of
  // date after them.
  await main.click(card('image'));
  await main.click('.director-dock [aria-label="放大"]');
  await main.waitFor(`${node} ::-p-text(结果)`);
  expect(await main.text(node)).not.toContain('内容已改');
  await main.type('textarea[aria-label="片段提示词"]', '又暗了');
  await main.waitFor(`${node} ::-p-text(内容已改)`);

  // The file is removed only after its thumbnail has loaded, so the message below comes from the
  // loss and not from a film that had yet to appear.
  await main.waitFor(`${node} .tl-thumbnail img[data-loaded]`);
  // The name of the film made is not known, but boat.mp4 is the only other video in the folder.
  const made = readdirSync(join(folder, 'assets/videos')).filter((name) => name !== 'boat.mp4');
  for (const name of made) rmSync(join(folder, 'assets/videos', name));
  await main.waitFor(`${node} ::-p-text(文件不存在或已损坏)`);
});
