import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { makeBrief } from '../../common/breakdown/fixtures';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, film, startDoubles } from '../doubles';
import { findFaults } from './findFaults';
import { startStudio } from './startStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let doubles: Doubles;
let studio: TestProgram;
const films = { short: 'upright.mp4', long: 'long.mp4' };
const start = () => startStudio(doubles);

beforeAll(async () => {
  doubles = await startDoubles();
  const made = {
    short: film({ seconds: 10, width: 36, height: 64, isSilent: true }),
    long: film({ seconds: 130, width: 64, height: 36, isSilent: true }),
  };
  for (const name of ['short', 'long'] as const) {
    films[name] = join(doubles.home, films[name]);
    writeFileSync(films[name], await made[name]);
  }
  const more = { tags: [], sort_order: 1, enabled: true };
  doubles.hosted
    .table('ai_models')
    .set(['vision', 'chat'].map((type) => ({ model_id: type, display_name: type, type, ...more })));

  const { chat } = doubles.gateway;
  chat.replyAlways({ last: '批帧（' }, { text: '## 批次概览\n\n一片蓝色。' });
  chat.replyAlways({ last: '合成最终拉片报告' }, { text: '# 视频拉片报告：《蓝》\n\n一片蓝色。' });
  // What the brief says of the film is put right by the film.
  chat.replyAlways({ last: '输出 vudezi-brief.json' }, ({ messages }) => {
    const seconds = Number(/durationSec: ([\d.]+)/.exec(String(messages.at(-1)?.content))?.[1]);
    return { json: makeBrief({ beats: [{ ...makeBrief().beats[0]!, endSec: Math.ceil(seconds) }] }) };
  });
  studio = await start();
  // The models are those of the account.
  const main = await studio.window();
  await main.evaluate((user) => appBridge.account.supabaseLogin(user), doubles.hosted.user);
});
afterAll(async () => {
  await studio.quit();
  await doubles.stop();
});

test('a film taken apart in the wizard becomes a project about something else', async () => {
  const main = await studio.window();
  const dialog = '[role="dialog"]';
  const next = () => main.click(`${dialog} footer .tl-button--primary:enabled`);
  await main.click('.project-grid__create, .first-project__create');
  await main.click(`${dialog} [role="radio"] ::-p-text(爆款复刻)`);
  await next();
  await main.waitFor(`${dialog} h3 ::-p-text(分集结构)`);
  await next();
  studio.choose(films.short);
  await main.click(`${dialog} ::-p-text(选择视频文件)`);
  await main.click(`${dialog} ::-p-text(开始拉片)`);
  await main.waitFor('.vudezi-preview ::-p-text(beat-001 · hook · 100%)');
  await next();
  await main.type(`${dialog} input[maxlength]`, '灯塔');
  await next();
  await main.waitFor('.top-bar__project ::-p-text(灯塔)');

  const listed = await main.evaluate(() => appBridge.project.list());
  const [project] = listed.success ? listed.data : [];
  expect(project).toMatchObject({ projectType: 'viral-replicate' });
  const folder = join(doubles.home, '.tessaloom/projects', project!.id);
  expect(JSON.parse(readFileSync(join(folder, 'vudezi-brief.json'), 'utf8'))).toMatchObject({
    source: { fileName: 'upright.mp4', resolution: '36x64' },
  });
});

/** From the start of a film to its card. */
async function openTool(): Promise<TestWindow> {
  const main = await studio.window();
  await main.evaluate(() => appBridge.tools.openKeyframeExtractor());
  return studio.window('/keyframe-extractor');
}

test('a breakdown in the background goes on where the program was killed, and leads to its report', async () => {
  const { gateway } = doubles;
  const ordered = (number: number) =>
    gateway.requests.filter(({ body }) =>
      body.toString().includes(`第 ${number} 批帧（视频总时长约 02:10）`),
    );
  const tool = await openTool();
  studio.choose(films.long);
  await tool.click('.tool-drop');
  await tool.waitFor('::-p-text(超过 90 秒将自动后台执行)');
  gateway.disturb = ({ body }) => (body.toString().includes('第 3 批帧（') ? { hang: true } : undefined);
  await tool.click('.tool-job ::-p-text(开始拉片)');
  await tool.waitFor('::-p-text(已提交后台分析)');
  await expect.poll(() => ordered(3).length).toBe(1);
  studio.process.kill('SIGKILL');
  await studio.waitForExit();

  gateway.disturb = () => undefined;
  studio = await start();
  const main = await studio.window();
  const tasks = async () => {
    const queue = await main.evaluate(() => appBridge.mediaTask.getQueue());
    return queue.success ? queue.tasks.filter(({ request }) => request.videoPath === films.long) : [];
  };
  await expect.poll(tasks).toMatchObject([{ status: 'completed', vudeziMeta: { hasBrief: true } }]);
  // Of the third nobody has heard the answer.
  expect([1, 2, 3, 4, 5].map((number) => ordered(number).length)).toEqual([1, 1, 2, 1, 1]);

  await main.click('[aria-label="记忆"]');
  await main.click('.media-task');
  await main.waitFor('.task-details ::-p-text(long.mp4 · 130秒 · 含 brief)');
  await main.click('.media-task[data-open] [aria-label="查看报告"]');
  await main.waitFor('.breakdown-report h1 ::-p-text(《蓝》)');
  expect(await findFaults(main)).toEqual([]);

  const [{ id = '' } = {}] = await tasks();
  await main.evaluate((taskId) => appBridge.vudezi.openReport({ taskId }), id);
  const report = await studio.window('/keyframe-extractor');
  await report.waitFor('.breakdown-text h1 ::-p-text(《蓝》)');
  // Its film was picked before the program was killed.
  await report.waitFor('.tool-source h2 ::-p-text(long.mp4)');
  expect(await findFaults(report)).toEqual([]);
  const status = await report.evaluate(async (path) => {
    const server = await appBridge.file.getAssetServerUrl();
    const address = server.success ? `${server.data.baseUrl}/?path=${encodeURIComponent(path)}` : '';
    return (await fetch(address, { credentials: 'include' })).status;
  }, films.long);
  expect(status).toBe(200);
});
