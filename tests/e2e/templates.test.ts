/*
 * Drives the template market of the main window through a browser page, with the hosted service
 * played by doubles. The tests share one studio and one page and build on each other: the first
 * signs in and leaves a search and a tab set, the second clears both before it looks for its
 * template. State is read from the DOM after waiting for it, because cards, pictures and films
 * arrive on their own time. The last test follows a click into a second window, the prompt
 * gallery.
 */
import { expect, test } from 'vitest';
import type { AppBridge } from '../../bridge';
import { publishTemplates } from '../doubles/templates';
import { findFaults } from './findFaults';
import { doubles, main, openStudio, studio } from './openStudio';

/** That of the page. */
declare const appBridge: AppBridge;

openStudio(publishTemplates);

const countCards = () => main.page.$$eval('.template-card', (cards) => cards.length);

test('the market has titles for everybody and covers for the signed in; a page that fails leaves the wall', async () => {
  await main.page.setViewport({ width: 1440, height: 900 });
  await main.waitFor('.canvas-template-market ::-p-text(登录后可以看到封面和影片)');
  // The login runs inside the page through the bridge, without a form. After the reload, one
  // loaded cover is enough to show that the session outlived it.
  await main.evaluate((user) => appBridge.account.supabaseLogin(user), doubles.hosted.user);
  await main.page.reload();
  await main.waitFor('.template-card img[data-loaded]');
  expect(await countCards()).toBe(16);

  const table = { path: '/rest/v1/canvas_template_shares' };
  // The test counts on this failure covering one request: the button in the alert asks again and
  // has to bring the cards.
  doubles.hosted.answer(table, { status: 500, json: { message: 'Overloaded' } });
  await main.click('button:enabled ::-p-text(加载更多)');
  await main.waitFor('.canvas-template-market [role="alert"] ::-p-text(Overloaded)');
  // The 16 cards of the first page must outlast the failure. The retry then adds two, which makes
  // 18 and not a fresh wall.
  expect(await countCards()).toBe(16);
  await main.click('.canvas-template-market [role="alert"] button');
  await main.page.waitForFunction(() => document.querySelectorAll('.template-card').length === 18);

  // Search and tab work together: the name leaves 3 of the cards, and the tab then leaves 1 of
  // those 3.
  await main.type('.canvas-template-market input', '周野');
  await main.page.waitForFunction(() => document.querySelectorAll('.template-card').length === 3);
  await main.click('[role="tab"] ::-p-text(广告)');
  await main.page.waitForFunction(() => document.querySelectorAll('.template-card').length === 1);
});

test('a template plays on its page, shows its canvas, and leads on to others', async () => {
  await main.click('[role="tab"] ::-p-text(全部)');
  // Three clicks select the whole search text, so a single Backspace empties the field.
  await main.page.click('.canvas-template-market input', { count: 3 });
  await main.page.keyboard.press('Backspace');
  await main.page.locator('.template-card:has([aria-label="海上列车"])').hover();
  await main.waitFor('.template-card[data-playing]');
  await main.click('.template-card [aria-label="海上列车"]');
  // Enter goes to whatever has the focus, so the key must wait until the watch button has it.
  await main.page.waitForFunction(() => document.activeElement?.textContent === '立即观看');
  await main.page.keyboard.press('Enter');
  await main.waitFor('.canvas-template-preview--watching');
  const isPaused = () => main.page.$eval('.canvas-template-preview video', (film) => film.paused);
  expect(await main.page.$eval('.canvas-template-preview video', (film) => film.muted)).toBe(false);
  await expect.poll(isPaused).toBe(false);
  await main.page.keyboard.press('Space');
  await expect.poll(isPaused).toBe(true);
  await main.page.keyboard.press('Escape');
  // The first Escape leaves the film but not the template's page, and the focus returns to the
  // button that started it.
  await main.page.waitForFunction(() => document.activeElement?.textContent === '立即观看');

  await main.click('::-p-text(查看制作过程)');
  await main.waitFor('.template-process .storyboard-node');
  await main.waitFor('.template-process .canvas-node__picture img[data-loaded]');
  // The wheel moves the canvas also where a node lies under the pointer.
  const placeOf = () =>
    main.page.$eval('.template-process .storyboard-node', (node) => node.getBoundingClientRect().x);
  // A position read while the canvas is still settling would make the comparison below
  // meaningless.
  await new Promise((done) => setTimeout(done, 500));
  const before = await placeOf();
  // 100 pixels right of the node's left edge puts the pointer on the node; 450 is half the height
  // of the viewport set in the first test.
  await main.page.mouse.move(before + 100, 450);
  await main.page.mouse.wheel({ deltaX: 100 });
  // Scrolling to the right by 100 shifts the content to the left, so the node's x has to fall.
  await expect.poll(placeOf).toBeLessThan(before);
  await main.page.keyboard.press('Escape');

  await main.click('.canvas-template-preview__strip [aria-label="纸狐狸"]');
  await main.waitFor('.canvas-template-preview__bg--portrait');
  await main.page.keyboard.press('Escape');
  await main.page.waitForSelector('.canvas-template-preview', { hidden: true });
});

test('a picture of the market opens the gallery at its prompt, which can be copied', async () => {
  await main.click('[role="tab"] ::-p-text(图片)');
  await main.click('.pg-card [aria-label="纸狐狸 3"]');
  const gallery = await studio.window('/prompt-gallery');
  await gallery.waitFor('.prompt-detail ::-p-text(Picture 3, light of dusk)');
  await gallery.click('.prompt-detail [role="tab"] ::-p-text(原文)');
  await gallery.waitFor('.prompt-detail ::-p-text(纸狐狸，黄昏的光)');
  expect(await findFaults(gallery)).toEqual([]);
  await gallery.click('.prompt-detail footer button');
  await gallery.waitFor('.prompt-detail footer ::-p-text(已复制)');
  // The end of the wall brings the next page.
  await gallery.click('.prompt-gallery__categories ::-p-text(全部)');
  await gallery.waitFor('.tool-window__head ::-p-text(45 个提示词)');
  const count = () => gallery.page.$$eval('.pg-card', (cards) => cards.length);
  // An offset far beyond the end is clamped to the bottom of the wall.
  const scroll = () => gallery.page.$eval('.prompt-gallery__wall', (wall) => wall.scrollTo(0, 1e6));
  // Each poll scrolls again before it counts, because new cards make the wall longer and move its
  // end away.
  await expect.poll(() => scroll().then(count)).toBe(45);
});
