/*
 * Follows a user from an empty studio to a restart: projects are added, renamed, opened and
 * deleted, and the language is changed. One home folder serves both starts within a test, so what
 * shows after the second start must have been saved by the first. Waiting for the saved state, and
 * not just for the page, comes before quitting.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import type { TestProgram } from '../../platform/desktop/testing';
import { addProjects } from './addProjects';
import { startStudio } from './startStudio';

/** That of the page. */
declare const appBridge: AppBridge;

let home: string;
let studio: TestProgram;
// A new home for each test keeps projects and settings of one run out of the next.
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'studio-'));
});
afterEach(() => studio.quit());

const card = (topic: string) => `.project-card ::-p-text(${topic})`;

test('a new user finds an empty studio; projects are opened, renamed and deleted, and outlive a restart', async () => {
  studio = await startStudio({ home });
  let main = await studio.window();
  await main.waitFor('.first-project');

  // A notice over a dialog is answered without leaving the dialog.
  await main.click('.status-bar__item');
  await main.waitFor('.tl-toast');
  // The button that creates a project differs between an empty studio and one with projects, so
  // either is taken.
  await main.click('.project-grid__create, .first-project__create');
  await main.click('.tl-toast button');
  await main.page.waitForSelector('.tl-toast', { hidden: true });
  await main.waitFor('[role="dialog"]');
  await main.page.keyboard.press('Escape');

  await addProjects(main, 'Harbour', 'Lighthouse');
  await main.page.locator(card('Harbour')).hover();
  // The buttons of a card are looked for in the hovered card, so the pointer has to rest on it
  // first.
  await main.click('.project-card:hover [aria-label="重命名项目 · Harbour"]');
  // No field is clicked before typing: the rename field must take the focus itself, and the new
  // name must replace the old one, since Harbour is not erased here.
  await main.page.keyboard.type('雾港');
  await main.page.keyboard.press('Enter');
  await main.waitFor(card('雾港'));
  // The focus comes back to the name, and the next press opens the project.
  await main.page.waitForFunction(() => document.activeElement?.matches('.project-card button'));
  await main.page.keyboard.press('Enter');
  await main.waitFor('.top-bar__project ::-p-text(雾港)');
  await main.click('.top-bar__home');

  await main.page.locator(card('Lighthouse')).hover();
  await main.click('.project-card:hover [aria-label="删除项目 · Lighthouse"]');
  await main.click('[role="dialog"] .tl-button--danger');
  // One card is left of the two that were added, so the deletion has taken effect in the page.
  await main.page.waitForFunction(() => document.querySelectorAll('.project-card').length === 1);

  await main.click('[aria-label="外观与语言"]');
  await main.click('[role="menuitemcheckbox"] ::-p-text(English)');
  await main.waitFor('.project-list-recent ::-p-text(Recent Projects)');
  // The choice shows before it is written.
  await main.page.waitForFunction(async () => {
    // Asking the bridge tells whether the choice was stored. Quitting on the strength of the page
    // alone could lose it, and the restart would come up in the old language.
    const settings = await appBridge.settings.get();
    return settings.success && settings.data.language === 'en';
  });

  await studio.quit();
  studio = await startStudio({ home });
  main = await studio.window();
  await main.waitFor(card('雾港'));
  // Three things outlive the restart here: the new name, the language and the deletion.
  expect(await main.text('.project-list-recent')).toContain('Recent Projects');
  expect(await main.text('.project-list-recent')).not.toContain('Lighthouse');
});
