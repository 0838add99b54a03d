/*
 * Runs a scheduled summary whose request to the gateway is cut off twice, first by an orderly quit
 * and then by a kill, and checks that the third start finishes it as a single report. The report
 * is then read and turned into a project. All three starts use the same doubles, and the variable
 * for the studio always holds the latest one, which the cleanup quits.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { DEFAULT_SUMMARY_CONFIG } from '../../common/schedule';
import type { TestProgram } from '../../platform/desktop/testing';
import { type Doubles, startDoubles } from '../doubles';
import { playProductions } from '../doubles/production';
import { startStudio } from './startStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let doubles: Doubles;
let studio: TestProgram;
const start = () => startStudio(doubles);
beforeAll(async () => {
  doubles = await startDoubles();
  playProductions(doubles);
  studio = await start();
});
afterAll(async () => {
  await studio.quit();
  await doubles.stop();
});

test('a daily report is written once, through a quit and a kill in its middle', async () => {
  const window = await studio.window();
  await window.evaluate((user) => appBridge.account.supabaseLogin(user), doubles.hosted.user);
  const order = { path: '/v1/chat/completions', body: '篇文章：' };
  // The first two requests stay unanswered, so that the quit and the kill both catch the report
  // while it is being written. The third gets through.
  doubles.gateway.answer(order, { hang: true, times: 2 });
  const task = {
    type: 'inspiration-summary' as const,
    name: '影像早报',
    cron: '0 8 * * *',
    prompt: '',
    config: DEFAULT_SUMMARY_CONFIG,
  };
  await window.evaluate(async (given) => {
    const made = await appBridge.scheduledTasks.create(given);
    if (made.success) await appBridge.scheduledTasks.runNow(made.data);
  }, task);

  await doubles.gateway.waitFor(order, 1);
  // Code 0 shows that a request left hanging does not spoil an orderly quit.
  expect(await studio.quit()).toBe(0);
  studio = await start();
  // Nobody runs the task again: the second request has to come from the restarted studio by
  // itself.
  await doubles.gateway.waitFor(order, 2);
  // SIGKILL cannot be caught, so the studio has no chance to save anything at this point. Its end
  // is awaited before the next one starts on the same data.
  studio.process.kill('SIGKILL');
  await studio.waitForExit();
  studio = await start();

  // The earlier window belonged to a process that is gone.
  const restarted = await studio.window();
  const listed = () => restarted.evaluate(() => appBridge.scheduledTasks.listReports());
  // An array must match in length too, so a second report would fail here.
  await expect.poll(listed).toMatchObject({
    data: [{ title: expect.stringMatching(/^\d{4}-\d\d-\d\d 影像早报$/), readAt: null }],
  });
  const unread = () => restarted.evaluate(() => appBridge.scheduledTasks.getUnreadReportCount());
  expect(await unread()).toEqual({ success: true, data: { count: 1 } });
  const icon = () =>
    restarted.evaluate(() => document.querySelector<HTMLLinkElement>('link[rel=icon]')?.href);
  // Drawn anew, with a dot on it.
  await expect.poll(icon).toMatch(/^data:/);
  // Two requests that hung and one that was answered. A fourth would mean that the report was
  // written again.
  expect(doubles.gateway.seen(order)).toHaveLength(3);

  // It is read, and becomes a project.
  await restarted.click('.top-bar__place:has(.tl-dot)');
  await restarted.click('.report-row ::-p-text(影像早报)');
  await restarted.waitFor('.report .reading ::-p-text(值得细读)');
  await restarted.waitFor('.report__sources ::-p-text(反派为什么要先赢一次)');
  // Opening the report is enough to mark it as read: the count falls from 1 to 0.
  await expect.poll(unread).toEqual({ success: true, data: { count: 0 } });
  await restarted.click('::-p-text(导入为项目)');
  await restarted.waitFor('.top-bar__project ::-p-text(影像早报)');
  // The instructions for agents lie beside the projects.
  const project = readdirSync(join(doubles.home, '.tessaloom/projects')).find((name) => !name.includes('.'));
  const topic = join(doubles.home, '.tessaloom/projects', project!, 'topic.md');
  expect(readFileSync(topic, 'utf8')).toContain('## 值得细读');
  expect(doubles.leaks()).toEqual([]);
});
