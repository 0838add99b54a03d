/*
 * Walks through the wizard for new projects, once for each type tested, and compares what the user
 * entered with the record and files left on the disk. begin leads from the home page to the
 * details, the test fills in what its type asks for, and finish presses the last button and finds
 * the new folder by its topic. One studio and one home serve all tests, so projects pile up and
 * every test needs a topic of its own.
 */
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { startStudio } from './startStudio';

const home = mkdtempSync(join(tmpdir(), 'studio-'));
const projects = join(home, '.tessaloom/projects');
/**
 * The capitals in the endings matter: the copies are expected as .png, and the novel must be
 * accepted although it ends in .MD.
 */
const files = {
  picture: join(home, 'ME.PNG'),
  /** Offered by the file dialog, but no project takes it. */
  strange: join(home, 'shot.heic'),
  novel: join(home, 'Novel.MD'),
};
let studio: TestProgram;
let main: TestWindow;

beforeAll(async () => {
  studio = await startStudio({ home });
  main = await studio.window();
  const picture = sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } });
  writeFileSync(files.picture, await picture.png().toBuffer());
  writeFileSync(files.strange, 'no picture');
  writeFileSync(files.novel, '从前有一座灯塔。');
});
afterAll(() => studio.quit());

/**
 * Only an enabled button matches, so the press cannot land on one that an incomplete step still
 * holds back.
 */
const next = () => main.click('[role="dialog"] .tl-button--primary:enabled');
const choose = (option: string) => main.click(`[role="dialog"] [role="radio"] ::-p-text(${option})`);
const heading = (text: string) => main.waitFor(`[role="dialog"] h3 ::-p-text(${text})`);

/**
 * The number is the place of the file input within the open step, counted from 0 in document
 * order.
 */
async function pick(input: number, ...paths: string[]) {
  const inputs = await main.page.$$('[role="dialog"] input[type="file"]');
  // The page hears of a choice once the places of the files are known: a moment later, on a busy machine.
  const heard = main.page.evaluate(
    () => new Promise<void>((resolve) => addEventListener('change', () => resolve(), { once: true })),
  );
  // The listener went to the page before the upload and is awaited after it. Set up later, it
  // could miss the event and wait in vain.
  await (inputs[input] as Awaited<ReturnType<typeof main.page.$<'input'>>>)!.uploadFile(...paths);
  await heard;
}

/** From the home page to the details of a type; the field for the title has the focus. */
async function begin(type: string, episodes?: () => Promise<void>) {
  // Earlier tests end inside the project they made; the first one starts on the home page, where
  // this button is absent.
  if (await main.page.$('.top-bar__home')) await main.click('.top-bar__home');
  await main.click('.project-grid__create, .first-project__create');
  await heading('选择项目类型');
  await choose(type);
  await next();
  await heading('分集结构');
  // Runs while the step for episodes is open. Without it the step is passed with its defaults.
  await episodes?.();
  await next();
  // Tests type the title straight from the keyboard, without clicking a field. Letters typed
  // before the focus has arrived would be lost.
  await main.page.waitForFunction(() => document.activeElement?.matches('input[maxlength]'));
}

/** The last press of the wizard; answers the record and the folder of the new project. */
async function finish(topic: string) {
  await next();
  await main.waitFor(`.top-bar__project ::-p-text(${topic})`);
  await main.page.waitForSelector('[role="dialog"]', { hidden: true });
  // The topic is the key. Exactly one match also shows that a press was not carried out twice.
  const made = listProjects().filter(({ record }) => record.topic === topic);
  expect(made).toHaveLength(1);
  return made[0]!;
}

function listProjects() {
  const folders = readdirSync(projects).map((name) => join(projects, name));
  // Entries without a record are passed over, since not everything in this folder has to be a
  // project.
  return folders
    .filter((folder) => existsSync(join(folder, 'project.json')))
    .map((folder) => ({ folder, record: JSON.parse(readFileSync(join(folder, 'project.json'), 'utf8')) }));
}

test('a general project, at the second try', async () => {
  await begin('通用');
  await main.page.keyboard.type('Harbour');
  await main.type('[role="dialog"] textarea', 'A foggy morning');
  // With a plain file where the folder of projects should be, no project can be made, and the
  // first try ends in an alert. The file has to go before the real folder is moved back, because a
  // folder cannot be renamed onto a file. Nothing is typed again, so the second try also shows
  // that the wizard kept its entries.
  renameSync(projects, `${projects}-away`);
  writeFileSync(projects, '');
  await next();
  await main.waitFor('[role="dialog"] [role="alert"]');
  rmSync(projects);
  renameSync(`${projects}-away`, projects);

  const { folder, record } = await finish('Harbour');
  expect(record).toMatchObject({ projectType: 'general', aspectRatio: '16:9', seriesMode: 'single' });
  expect(readFileSync(join(folder, 'topic.md'), 'utf8')).toContain('# Harbour\nA foggy morning');
  expect(existsSync(join(folder, 'visual-spec.json'))).toBe(true);
});

test('a science series', async () => {
  await begin('科普类', async () => {
    await choose('多集系列');
    // Only the second of three episodes gets a title; the first and third must fall back to their
    // numbered names.
    await main.type('[role="dialog"] input[aria-label$="2"]', 'Tides');
  });
  await main.page.keyboard.type('The sea');
  const { folder, record } = await finish('The sea');
  expect(record.episodes.map(({ title }: { title: string }) => title)).toEqual(['第01集', 'Tides', '第03集']);
  expect(readdirSync(join(folder, 'episodes'))).toEqual(['ep-001', 'ep-002', 'ep-003']);
});

test('an info feed with its pictures; one that no project takes is named', async () => {
  await begin('信息流');
  await main.page.keyboard.type('Kettle');
  await main.click('[aria-pressed] ::-p-text(抖音)');
  await next();
  await heading('添加素材');
  // The same picture is given twice on purpose. Names follow the place in the list: 1 and 3 are
  // kept, 2 is refused, and the gap stays instead of the third moving up.
  await pick(0, files.picture, files.strange, files.picture);
  // All three are listed at first, the strange one too; it is turned down only when the project is
  // made.
  await main.page.waitForFunction(
    () => document.querySelectorAll('.create-project-media__remove').length === 3,
  );
  // The notice leaves by itself, perhaps before the project is open.
  const notice = main.waitFor('.tl-toasts ::-p-text(商品主图2.heic)');
  const [{ folder, record }] = await Promise.all([finish('Kettle'), notice]);
  expect(record).toMatchObject({
    projectType: 'info-feed',
    publishPlatform: ['douyin'],
    aspectRatio: '9:16',
  });
  expect(readdirSync(join(folder, 'assets/images')).sort()).toEqual(['商品主图1.png', '商品主图3.png']);
});

test('a talking head with the photo of its host', async () => {
  await begin('口播');
  await main.page.keyboard.type('Sleep');
  await next();
  await heading('添加素材');
  await pick(0, files.picture);
  const { folder, record } = await finish('Sleep');
  expect(record.projectType).toBe('talking-head');
  expect(existsSync(join(folder, 'assets/images/人物照片.png'))).toBe(true);
});

test('an advertisement', async () => {
  await begin('TVC 广告');
  await main.page.keyboard.type('Aurora');
  await main.type('[role="dialog"] textarea', 'A month on one charge');
  // The custom tone comes last because it opens a text field that takes the focus, and the typing
  // below depends on that focus.
  for (const option of ['新品发布', '30s', '1:1', '自定义']) await choose(option);
  await main.page.waitForFunction(() => document.activeElement?.matches('[placeholder*="视觉风格"]'));
  await main.page.keyboard.type('neon');
  await next();
  await heading('补充信息');
  await next();
  await heading('添加参考素材');
  // The step has several file inputs. The second is the one whose picture is stored as the logo.
  await pick(1, files.picture);
  const { folder, record } = await finish('Aurora');
  expect(record).toMatchObject({
    projectType: 'tvc',
    tvcGoal: 'product-launch',
    tvcDuration: '30s',
    tvcTone: 'custom',
    tvcCustomTone: 'neon',
    visualSpecAspectRatio: '1:1',
  });
  expect(readdirSync(join(folder, 'assets/images'))).toEqual(['品牌Logo.png']);
});

test('a short drama made from a novel', async () => {
  await begin('短剧', async () => {
    // The click puts the caret into the number and Backspace takes a digit away; the project must
    // end up with one episode.
    await main.click('[role="dialog"] input[type="number"]');
    await main.page.keyboard.press('Backspace');
  });
  await main.page.keyboard.type('Lighthouse');
  await main.type('[role="dialog"] textarea', 'She wants the light back');
  await pick(0, files.novel);
  // The count is of characters, with the full stop, and not of bytes: 从前有一座灯塔。 has 8, though it
  // takes 24 bytes in UTF-8.
  await main.waitFor('[role="dialog"] ::-p-text(Novel.MD · 8 字)');
  const { folder, record } = await finish('Lighthouse');
  expect(record.episodes).toHaveLength(1);
  expect(record.shortDramaProfile).toMatchObject({
    logline: 'She wants the light back',
    genrePlaybookId: 'urban-romance',
    sourceMaterial: { kind: 'novel', charCount: 8 },
  });
  expect(readFileSync(join(folder, 'source-material.txt'), 'utf8')).toBe('从前有一座灯塔。');
  expect(readdirSync(folder)).toContain('series-bible.json');
});
