import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { FfmpegService } from '../../main/media';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, film, picture, pollAnswer, startDoubles, tone } from '../doubles';
import { startStudio } from './startStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let doubles: Doubles;
let studio: TestProgram;
let main: TestWindow;
const files = { long: 'dance.mp4', face: 'face.png', voice: 'voice.wav' };

beforeAll(async () => {
  doubles = await startDoubles();
  const made = { long: film({ seconds: 130, width: 64, height: 36 }), face: picture(), voice: tone(4) };
  for (const name of ['long', 'face', 'voice'] as const) {
    files[name] = join(doubles.home, files[name]);
    writeFileSync(files[name], await made[name]);
  }
  const models = ['infinitalk', 'scail2'].map((model_id) => ({ model_id, display_name: model_id }));
  const more = { type: 'video', tags: [], sort_order: 1, enabled: true };
  doubles.hosted.table('ai_models').set(models.map((model) => ({ ...model, ...more })));
  studio = await startStudio({ home: doubles.home, environment: doubles.env });
  main = await studio.window();
});
afterAll(async () => {
  await studio.quit();
  await doubles.stop();
});

async function openTool(name: string, route: string): Promise<TestWindow> {
  if (!(await main.page.$('.tools-marketplace__tool')))
    await main.click('.top-bar [aria-label^="小工具市场"]');
  await main.click(`.tools-marketplace__tool ::-p-text(${name})`);
  return studio.window(route);
}

/** Answers the dialog of a button. */
async function give(window: TestWindow, button: string, file: string): Promise<void> {
  studio.choose(file);
  await window.click(`.tool-window button ::-p-text(${button})`);
  await window.waitFor(`.tool-source h2 ::-p-text(${file.split('/').at(-1)})`);
}

const promptIs = (window: TestWindow) => window.page.$eval('textarea', (field) => field.value);

test('a tool without its model leads to the settings, and back to what was typed', async () => {
  const window = await openTool('动作复刻', '/motion-replicate');
  await window.waitFor('::-p-text(当前 API 不支持 scail2 模型)');
  await window.type('textarea', '两个女人在跳舞');
  await window.click('::-p-text(打开设置)');
  await window.waitFor('.overlay-page .settings-section');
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
  const { jobs } = doubles.gateway.tasks;
  let window = await studio.window('/motion-replicate');
  await fillIn(window);
  doubles.gateway.tasks.script({ model: 'scail2' }, pollAnswer({ status: 'failed', error: 'Overloaded' }));
  await window.click('button:enabled ::-p-text(全部处理)');
  await window.waitFor('.segment-list ::-p-text(Overloaded)');
  await window.waitFor('.segment-list li:nth-child(3) ::-p-text(已完成)');
  expect(jobs).toHaveLength(3);
  await window.close();

  window = await openTool('动作复刻', '/motion-replicate');
  await window.waitFor('.segment-list button:disabled ::-p-text(重试)');
  await fillIn(window);
  await window.click('.segment-list button:enabled ::-p-text(重试)');
  await window.waitFor('.tool-window__head ::-p-text(合并结果)');
  expect(jobs).toHaveLength(4);

  const folder = join(doubles.home, 'saved');
  studio.choose(folder);
  await window.click('.tool-window__foot ::-p-text(下载)');
  await window.waitFor('.tool-path');
  const saved = await window.text('.tool-path');
  expect(existsSync(saved)).toBe(true);
  expect(await new FfmpegService().getDuration(saved)).toBeCloseTo(15, 0);
});

test('a portrait speaks for as long as its recording, and is paid for once', async () => {
  const window = await openTool('口播视频生成', '/lip-sync-video');
  await give(window, '选择图片', files.face);
  await give(window, '选择音频文件', files.voice);
  const { jobs } = doubles.gateway.tasks;
  const before = jobs.length;
  doubles.files.answer({ path: /^\/results\// }, { status: 404 });
  await window.click('button:enabled ::-p-text(开始生成)');
  await window.waitFor('.tool-window__start [role="alert"]');
  await window.click('button:enabled ::-p-text(开始生成)');
  await window.waitFor('.tool-window__head ::-p-text(生成结果)');
  expect(jobs.slice(before).map(({ body }) => body)).toMatchObject([
    { model: 'infinitalk', duration: 4, size: '1080x1920' },
  ]);
});
