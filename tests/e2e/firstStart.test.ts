/*
 * Takes a new user through the introduction by keyboard, in both languages, and then starts the
 * studio again in the same home. A real settings file in a temporary home carries the state
 * between the starts, so the test can see when the introduction counts as completed. A second test
 * leaves the introduction halfway and expects it back.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { startStudio } from './startStudio';

let studio: TestProgram;
// Tests replace this variable when they restart, so the one quit here is the latest; the earlier
// one was quit by the test itself.
afterEach(() => studio.quit());

/** The button that Enter presses. */
const focused = (main: TestWindow) => main.page.evaluate('document.activeElement.textContent');

test.each([
  ['zh', '检查运行环境', '下一步', ['顶部导航', '右上角入口', '最近项目'], '开始使用'],
  [
    'en',
    'Check Environment',
    'Next',
    ['Top Navigation', 'Top Right Corner', 'Recent Projects'],
    'Start Creating',
  ],
])('the first start, by keyboard (%s)', async (language, title, next, cards, done) => {
  const home = mkdtempSync(join(tmpdir(), 'studio-'));
  const settingsFile = join(home, '.tessaloom/settings.json');
  mkdirSync(join(home, '.tessaloom'));
  // The language is written before the start, so the first page already appears in it.
  writeFileSync(settingsFile, JSON.stringify({ language }));
  const isCompleted = () => JSON.parse(readFileSync(settingsFile, 'utf8')).onboardingCompleted === true;

  studio = await startStudio({ home, isFirstStart: true });
  let main = await studio.window();
  const { keyboard } = main.page;
  await main.waitFor(`.onboarding-modal ::-p-text(${title})`);
  // Each thing is looked for, and none holds the user up.
  await main.page.waitForFunction(() => !document.querySelector('.dependency-card .tl-spinner'));
  // Five cards are there whatever the machine has installed; how many are ready depends on the
  // machine, so one is enough.
  expect(await main.page.$$eval('.dependency-card', ({ length }) => length)).toBe(5);
  expect(await main.page.$$eval('.dependency-card__sign--ready', ({ length }) => length)).toBeGreaterThan(0);

  // The one question closes alone, and nothing has happened.
  await main.page.focus('[aria-label="DaVinci Resolve MCP"] .tl-button');
  await keyboard.press('Enter');
  await main.waitFor('.consent-panel');
  await keyboard.press('Escape');
  await main.page.waitForSelector('.consent-panel', { hidden: true });
  // Focus has to return to the button that opened the question, or a keyboard user would lose his
  // place.
  expect(
    await main.page.$('.onboarding-modal [aria-label="DaVinci Resolve MCP"] .tl-button:focus'),
  ).not.toBeNull();

  await main.page.focus('.onboarding-modal [data-first]');
  for (const card of cards) {
    // Checked before each press, because Enter goes to whatever holds the focus. Three presses
    // lead through the three cards, and the last card offers the closing button instead.
    expect(await focused(main)).toBe(next);
    await keyboard.press('Enter');
    await main.waitFor(`.onboarding-tour-card ::-p-text(${card})`);
  }
  // On the last card the introduction is still not completed; only the press below makes it so.
  expect([await focused(main), isCompleted()]).toEqual([done, false]);
  await keyboard.press('Enter');
  await main.page.waitForSelector('.onboarding-overlay', { hidden: true });
  // The overlay may vanish before the file is written, so the file is polled.
  await expect.poll(isCompleted).toBe(true);
  await main.waitFor('.first-project__create:focus');
  expect(await main.page.$eval('.home-page', ({ scrollTop }) => scrollTop)).toBe(0);

  await studio.quit();
  studio = await startStudio({ home });
  main = await studio.window();
  await main.waitFor('.first-project');
  // An overlay could still come late, so its absence is checked only once the network is quiet.
  await main.page.waitForNetworkIdle();
  expect(await main.page.$('.onboarding-overlay')).toBeNull();
});

test('the way to the browser leads to its guide, and the introduction waits for the next start', async () => {
  const home = mkdtempSync(join(tmpdir(), 'studio-'));
  studio = await startStudio({ home, isFirstStart: true });
  let main = await studio.window();
  await main.click('.dependency-card ::-p-text(查看安装教程)');
  await main.waitFor('.browser-setup');
  await studio.quit();
  // The same home is used again. Following the guide did not complete the introduction, so it must
  // appear once more.
  studio = await startStudio({ home, isFirstStart: true });
  main = await studio.window();
  await main.waitFor('.onboarding-modal');
  await main.page.keyboard.press('Escape');
  await main.page.waitForSelector('.onboarding-overlay', { hidden: true });
});
