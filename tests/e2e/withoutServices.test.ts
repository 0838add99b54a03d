/*
 * Walks through the rooms of a studio that was given no doubles, and expects plain words where a
 * service is absent, without alerts or offers to sign in or retry. `visit` loads a page and hands
 * its complaints to the test; `complaintsOf` also reads windows that a tool opens. All tests share
 * one program, one fresh home and `main`. The first one needs the page that a fresh start shows,
 * while the later ones begin with `visit` and so do not depend on where `main` was left.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

// As the program comes: its build names no services.

let studio: TestProgram;
let main: TestWindow;

beforeAll(async () => {
  studio = await startStudio({ home: mkdtempSync(join(tmpdir(), 'studio-')) });
  main = await studio.window();
});
afterAll(() => studio.quit());

/** What would tell of a failure, or ask for an account that nobody can have. */
async function complaintsOf(window: TestWindow): Promise<string[]> {
  // An alert without text still adds an entry, so it too keeps the list from being empty.
  const alerts = await window.page.$$eval('[role="alert"]', (all) => all.map((one) => one.textContent));
  // The dot stops at a line's end, so each match is the whole line around the word, which makes a
  // failed test readable. No match gives null, hence the empty list.
  const offers = (await window.text()).match(/.*(登录|重试|失败|Supabase).*/g) ?? [];
  return [...alerts.map(String), ...offers];
}

/** Goes to a page by its address, and answers its complaints once it shows this. */
async function visit(route: string, shown: string): Promise<string[]> {
  // `JSON.stringify` makes a quoted literal of the route: `/account` is run as `location.hash =
  // "#/account"`.
  await main.page.evaluate(`location.hash = ${JSON.stringify(`#${route}`)}`);
  // A new hash alone loads nothing anew. The reload drops what the page held in memory, such as
  // open dialogs.
  await main.page.reload();
  // Complaints are read only after this, since a page that is still empty would have none.
  await main.waitFor(`::-p-text(${shown})`);
  return complaintsOf(main);
}

test('no room shows a failure for what this version does not bring', async () => {
  await main.waitFor('.way-in');
  expect(await complaintsOf(main)).toEqual([]);
  await main.click('.status-bar__item');
  await main.waitFor('::-p-text(这个版本不检查更新)');
  expect(await visit('/inspiration', '这个版本没有订阅源和日报')).toEqual([]);
  expect(await visit('/account', '此版本没有配置账号服务')).toEqual([]);
  expect(await visit('/settings', '默认模型')).toEqual([]);
  await visit('/skills-marketplace', '发现技能');
  await main.click('::-p-text(发现技能)');
  await main.waitFor('::-p-text(这个版本没有技能市场)');

  expect(await visit('/editing-library', '霓虹 Neon')).toEqual([]);
  expect(await main.page.$$eval('.effect-card', ({ length }) => length)).toBe(8);
  await main.click('::-p-text(音效)');
  await main.waitFor('::-p-text(还没有音效)');
  expect(await complaintsOf(main)).toEqual([]);
});

test.each([
  ['小课堂', '/mini-classroom', '这个版本没有小课堂'],
  ['GPT Image 2 提示词', '/prompt-gallery', '这个版本没有提示词图库'],
  ['动作复刻', '/motion-replicate', '这个版本不能用这个工具'],
])('the window "%s" says so', async (tool, route, words) => {
  await visit('/tools-marketplace', tool);
  await main.click(`.tools-marketplace__tool ::-p-text(${tool})`);
  // The tool opens a window of its own, told from `main` by its route.
  const window = await studio.window(route);
  await window.waitFor(`::-p-text(${words})`);
  expect(await complaintsOf(window)).toEqual([]);
  await window.close();
});

test('a project takes its own files and sounds, and its agents ask for a gateway alone', async () => {
  await visit('/', '最近项目');
  await addProjects(main, '灯塔');
  await main.click('.project-card ::-p-text(灯塔)');
  await main.click('.project-sidebar ::-p-text(素材)');
  await main.click('.asset-library__head ::-p-text(Pexels)');
  await main.waitFor('::-p-text(这个版本没有在线图库)');
  await main.click('.asset-library__head ::-p-text(音效)');
  await main.waitFor('.sfx-panel button ::-p-text(从剪映/CapCut 导入)');
  expect(await complaintsOf(main)).toEqual([]);

  await main.click('.project-sidebar ::-p-text(概览)');
  // `:enabled` keeps the typing back until the composer accepts text; the button below is likewise
  // pressed only once it can send.
  await main.type('.composer__text:enabled', '你好');
  await main.click('.composer__send:enabled');
  await main.waitFor('.chat-list ::-p-text(请在设置中填写它的地址和密钥)');
  // The reply may ask for the gateway's address and key, but must not mention signing in.
  expect(await main.text('.chat-list')).not.toContain('登录');
});
