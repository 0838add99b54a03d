/*
 * Runs the tool windows of the studio end to end: replicating motion, making a portrait speak,
 * splitting a picture, previewing a film and watching courses. Setup writes the media files and
 * fills the model table; the tests then open tools from the market in the main window and answer
 * file dialogs through the studio. Doubles stand for the paid services, and the tests count the
 * requests there to see that nothing is made twice. Windows, login and recorded jobs carry over
 * from test to test, so the order matters.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { unzipSync } from 'fflate';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import type { AppBridge } from '../../bridge';
import { FfmpegService } from '../../main/media';
import type { TestWindow } from '../../platform/desktop/testing';
import { film, gate, picture, pollAnswer, tone } from '../doubles';
import { doubles, main, openStudio, studio } from './openStudio';

/** That of the page. */
declare const appBridge: AppBridge;

/**
 * These bare names become full paths under the home of the doubles during setup, so they can be
 * used only inside tests.
 */
const files = { long: 'dance.mp4', face: 'face.png', voice: 'voice.wav' };

openStudio(async () => {
  // All three files start being made here at once; the loop then awaits each one as it writes it.
  const made = { long: film({ seconds: 130, width: 64, height: 36 }), face: picture(), voice: tone(4) };
  for (const name of ['long', 'face', 'voice'] as const) {
    files[name] = join(doubles.home, files[name]);
    writeFileSync(files[name], await made[name]);
  }
  const models = ['infinitalk', 'scail2'].map((model_id) => ({ model_id, display_name: model_id }));
  const more = { type: 'video', tags: [], sort_order: 1, enabled: true };
  // `type` stands after the spread, so it replaces the `video` of the shared fields.
  const speech = { ...more, model_id: 'tts-1', display_name: 'Speech', type: 'tts' };
  doubles.hosted.table('ai_models').set([...models.map((model) => ({ ...model, ...more })), speech]);
});

async function openTool(name: string, route: string): Promise<TestWindow> {
  // The market can still be open in the main window from an earlier test, so its button is pressed
  // only when no tool is showing.
  if (!(await main.page.$('.tools-marketplace__tool')))
    await main.click('.top-bar [aria-label^="小工具市场"]');
  await main.click(`.tools-marketplace__tool ::-p-text(${name})`);
  return studio.window(route);
}

/** Answers the dialog of a button. */
async function give(window: TestWindow, button: string, file: string): Promise<void> {
  // The choice has to be in place before the click, because the click is what opens the dialog.
  studio.choose(file);
  await window.click(`.tool-window button ::-p-text(${button})`);
  // The heading shows the file name alone, so the test looks for the last part of the path, such
  // as `dance.mp4`.
  await window.waitFor(`.tool-source h2 ::-p-text(${file.split('/').at(-1)})`);
}

const promptIs = (window: TestWindow) => window.page.$eval('textarea', (field) => field.value);

test('a tool without its model leads to the settings, and back to what was typed', async () => {
  const window = await openTool('动作复刻', '/motion-replicate');
  await window.waitFor('::-p-text(当前 API 不支持 scail2 模型)');
  await window.type('textarea', '两个女人在跳舞');
  await window.click('::-p-text(打开设置)');
  await window.waitFor('.overlay-page .settings-section');
  // The login happens in the main window while the settings lie open over the tool. The typed
  // prompt must survive that, and after a reload the model is chosen without further input.
  await main.evaluate((user) => appBridge.account.supabaseLogin(user), doubles.hosted.user);
  await window.page.keyboard.press('Escape');
  await window.page.waitForSelector('.overlay-page', { hidden: true });
  expect(await promptIs(window)).toBe('两个女人在跳舞');
  await window.page.reload();
  await window.waitFor('::-p-text(已自动选择)');
});

test('a long film is made in parts; one that fails is made again alone, also after the window was closed', async () => {
  const fillIn = async (window: TestWindow) => {
    await give(window, '选择参考视频', files.long);
    await give(window, '选择图片', files.face);
    await window.type('textarea', '两个女人在跳舞');
  };
  // The lengths checked below count from the start of the studio: a test placed earlier that makes
  // a job would change them.
  const { jobs } = doubles.gateway.tasks;
  // This is the window that the first test left open.
  let window = await studio.window('/motion-replicate');
  await fillIn(window);
  // One of the three parts of the 130-second film fails, while the others go on.
  doubles.gateway.tasks.script({ model: 'scail2' }, pollAnswer({ status: 'failed', error: 'Overloaded' }));
  await window.click('button:enabled ::-p-text(全部处理)');
  await window.waitFor('.segment-list ::-p-text(Overloaded)');
  // The third part must be done before the window closes, so that only the failed one is left to
  // make.
  await window.waitFor('.segment-list li:nth-child(3) ::-p-text(已完成)');
  expect(jobs).toHaveLength(3);
  await window.close();

  window = await openTool('动作复刻', '/motion-replicate');
  // The reopened window still knows its parts, but the retry stays disabled until the source files
  // have been given again.
  await window.waitFor('.segment-list button:disabled ::-p-text(重试)');
  await fillIn(window);
  await window.click('.segment-list button:enabled ::-p-text(重试)');
  await window.waitFor('.tool-window__head ::-p-text(合并结果)');
  // Three parts and one retry make four jobs; starting the whole film over would make six.
  expect(jobs).toHaveLength(4);

  const folder = join(doubles.home, 'saved');
  studio.choose(folder);
  await window.click('.tool-window__foot ::-p-text(下载)');
  await window.waitFor('.tool-path');
  const saved = await window.text('.tool-path');
  expect(existsSync(saved)).toBe(true);
  // The joined film is as long as the three results of the doubles together, not as long as the
  // source. A precision of 0 allows a difference of less than half a second.
  expect(await new FfmpegService().getDuration(saved)).toBeCloseTo(15, 0);
});

test('a portrait speaks for as long as its recording, and is paid for once', async () => {
  const window = await openTool('口播视频生成', '/lip-sync-video');
  await give(window, '选择图片', files.face);
  await give(window, '选择音频文件', files.voice);
  const { jobs } = doubles.gateway.tasks;
  // Earlier tests have left jobs in this list, so only those added from here on are compared.
  const before = jobs.length;
  // The job succeeds but its result can't be fetched, which shows as an alert. The second start
  // has to fetch the result of the same job: the list below must hold exactly one new entry, whose
  // 4 seconds are the length of the recording.
  doubles.files.answer({ path: /^\/results\// }, { status: 410 });
  await window.click('button:enabled ::-p-text(开始生成)');
  await window.waitFor('.tool-window__start [role="alert"]');
  await window.click('button:enabled ::-p-text(开始生成)');
  await window.waitFor('.tool-window__head ::-p-text(生成结果)');
  expect(jobs.slice(before).map(({ body }) => body)).toMatchObject([
    { model: 'infinitalk', duration: 4, size: '1080x1920' },
  ]);

  await main.page.keyboard.press('Escape');
  await main.click('[aria-label="记忆"]');
  await main.click('.media-task ::-p-text(口播视频生成)');
  await main.waitFor('.task-details video');
  await main.page.keyboard.press('Escape');
});

test('speech that was made while its window was closed is there when it is asked for again', async () => {
  const spoken = { path: '/v1/audio/speech' };
  // Holds back the speech until the gate opens, so the window can be closed while the request is
  // still on its way.
  const arriving = gate();
  doubles.gateway.answer(spoken, { delay: arriving.opened, body: tone(2) });
  // `speak` reads this variable when it is called, so it works on the new window once that has
  // been assigned below.
  let window = await studio.window('/lip-sync-video');
  const speak = async () => {
    await window.click('[role="tab"] ::-p-text(生成音频)');
    await window.type('.speech-field textarea', '大家好');
    await window.click('.speech-field button:enabled ::-p-text(生成音频)');
  };
  await speak();
  // Closing before the request has arrived could mean that no speech was ever asked for.
  await doubles.gateway.waitFor(spoken);
  await window.close();
  arriving.open();
  // The queue is asked for through the main window, since the tool's own window is gone by then. A
  // failed answer gives false, and the poll goes on.
  const isMade = () =>
    main.evaluate(async () => {
      const queue = await appBridge.audio.getQueue();
      return queue.success && queue.tasks.map(({ status }) => status);
    });
  await expect.poll(isMade).toEqual(['completed']);

  window = await openTool('口播视频生成', '/lip-sync-video');
  await speak();
  await window.waitFor('.speech-field p ::-p-text(大家好)');
  // The same text is answered with the speech already made. Only the button for making it anew
  // causes a second request.
  expect(doubles.gateway.seen(spoken)).toHaveLength(1);
  await window.click('.speech-field button:enabled ::-p-text(重新生成)');
  await doubles.gateway.waitFor(spoken, 2);
});

test('a very large picture is cut into a hundred pieces, and its window goes on', async () => {
  const file = join(doubles.home, 'poster.png');
  writeFileSync(file, await picture('8000x6000'));
  const window = await openTool('图片分割', '/image-splitter');
  studio.choose(file);
  await window.click('.tool-drop');
  await window.waitFor('.tool-source ::-p-text(8000 × 6000)');
  for (const side of ['行数', '列数']) {
    await window.click(`input[aria-label="${side}"]`);
    await window.page.keyboard.press('Backspace');
    await window.page.keyboard.type('10');
  }
  await window.waitFor('.tool-source ::-p-text(10 列 × 10 行)');

  const downloads = join(doubles.home, 'downloads');
  // Sets the download folder through the DevTools protocol, so the archive lands at a path known
  // to the test.
  const browser = await window.page.createCDPSession();
  await browser.send('Browser.setDownloadBehavior', { behavior: 'allow', downloadPath: downloads });
  await window.evaluate(() => {
    // Collects the time between animation frames. Work that blocks the page shows up as one long
    // gap, and the largest has to stay under a second.
    const pauses: number[] = [];
    let last = performance.now();
    const frame = () => {
      const now = performance.now();
      pauses.push(now - last);
      last = now;
      requestAnimationFrame(frame);
    };
    frame();
    // Puts the list where the expression evaluated later can reach it by name.
    Object.assign(globalThis, { pauses });
  });
  await window.click('button:enabled ::-p-text(分割并下载)');
  const archive = join(downloads, 'split.zip');
  await vi.waitFor(() => expect(existsSync(archive)).toBe(true));
  expect(await window.evaluate('Math.max(...pauses)')).toBeLessThan(1000);
  const pieces = unzipSync(readFileSync(archive));
  expect(Object.keys(pieces)).toHaveLength(100);
  // 8000 / 10 by 6000 / 10 gives 800 × 600. The last piece is checked because errors in the
  // offsets would add up there.
  expect(await sharp(pieces['split_r10_c10.png']!).metadata()).toMatchObject({ width: 800, height: 600 });
});

test('the address of a film opens its window, and plays what the studio may serve', async () => {
  const open = (outputPath: string) =>
    main.evaluate((path) => {
      // The query belongs to the route behind the `#`, so it is joined to the hash and not to the
      // address of the page.
      const query = new URLSearchParams({ projectId: 'Harbour', outputPath: path });
      window.open(`${location.href.split('#')[0]}#/zeravuraru-preview?${query}`, '_blank', 'noopener');
    }, outputPath);
  const rendered = join(doubles.home, '.tessaloom/projects/夜 #1.mp4');
  writeFileSync(rendered, await film());
  // encodeURI leaves `#` as it is, and the rest of the name would then count as a fragment. `夜
  // #1.mp4` becomes `%E5%A4%9C%20%231.mp4`.
  await open(`file://${encodeURI(rendered).replace('#', '%23')}`);
  const shown = await studio.window('/zeravuraru-preview');
  await shown.waitFor('h1 ::-p-text(Harbour)');
  await shown.page.waitForFunction('document.querySelector("video")?.duration > 1');
  // The second address goes to the window already open, which must now show its notice instead of
  // a film.
  await open('/etc/passwd');
  await shown.waitFor('::-p-text(还没有找到可预览的视频文件)');
  // The main window has the pages that are no tools.
  await shown.evaluate(() => void window.open('#/settings'));
  await main.waitFor('.settings-section');
  await main.page.keyboard.press('Escape');
});

test('courses are there for who signs in over their window', async () => {
  // This `files` is the file server of the doubles and hides the paths declared at the top.
  const { hosted, files } = doubles;
  files.put('/lesson.mp4', await film());
  files.put('/cover.png', await picture('640x360', 'cover'));
  hosted.table('course_categories').set([
    { id: 'c1', name: '入门' },
    { id: 'c2', name: '进阶' },
  ]);
  // Both courses belong to `c1`, which leaves `c2` empty for the notice checked below.
  const course = { category_id: 'c1', video_url: `${files.url}/lesson.mp4`, description: '从选题到成片' };
  hosted.table('courses').set([
    { ...course, id: '1', title: '第一部短片', duration: 605, cover_url: `${files.url}/cover.png` },
    { ...course, id: '2', title: '写给平台的文章', duration: 0, cover_url: `${files.url}/gone.png` },
  ]);
  // Earlier tests have signed in, and the window must be met without an account.
  await main.evaluate(() => appBridge.account.supabaseLogout());
  const window = await openTool('小课堂', '/mini-classroom');
  await window.waitFor('::-p-text(请先登录账号后再访问小课堂内容)');
  await window.click('button ::-p-text(去登录)');
  await window.type('.sign-in [type="email"]', hosted.user.email);
  await window.type('.sign-in [type="password"]', hosted.user.password);
  await window.page.keyboard.press('Enter');
  await window.page.waitForSelector('.sign-in', { hidden: true });
  await window.page.keyboard.press('Escape');
  await window.click('.classroom-categories ::-p-text(进阶)');
  await window.waitFor('::-p-text(该分类暂无课程)');
  await window.click('.classroom-categories ::-p-text(全部)');
  // 605 seconds are 10 minutes and 5 seconds.
  await window.waitFor('.course-card ::-p-text(10:05)');
  // This course has a duration of 0 and a cover that was not put on the file server; its film must
  // play all the same.
  await window.click('.course-card ::-p-text(写给平台的文章)');
  await window.page.waitForFunction('document.querySelector("video")?.currentTime > 0.2');
  await window.click('[aria-label="返回"]');
  await window.waitFor('.course-card');
});
