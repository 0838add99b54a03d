import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TestProgram, TestWindow } from '../../platform/desktop/testing';
import { type Doubles, startDoubles } from '../doubles';
import { startStudio } from './startStudio';

let doubles: Doubles;
let studio: TestProgram;
let window: TestWindow;

beforeAll(async () => {
  doubles = await startDoubles();
  studio = await startStudio(doubles);
  window = await studio.window();
});
afterAll(async () => {
  await studio.quit();
  await doubles.stop();
});

/** Looks into the page of an effect. */
async function inEffect<Answer>(place: string, expression: string): Promise<Answer | undefined> {
  const element = await window.page.$(`${place} iframe[data-ready]`);
  const frame = await element?.contentFrame();
  return frame?.evaluate(expression) as Promise<Answer | undefined>;
}
const textOfEffect = (place: string) =>
  inEffect<string>(place, 'document.getElementById("caption").innerText');

test('without network an effect stands finished, moves under the pointer, and its name can be copied', async () => {
  await window.click('.top-bar__place ::-p-text(剪辑素材库)');
  await window.waitFor('.effect-card');
  doubles.hosted.fail({ path: '/rest/v1/effect_pack_catalog' }, { status: 503, times: 9 });
  await window.click('[aria-label="刷新目录"]');
  await window.waitFor('.library-tools ::-p-text(刷新失败，仍是上次的目录)');

  // Its code ends without a semicolon, and names the caption and its start.
  const slideUp = '.effect-card:has([title="slide-up"])';
  await expect.poll(() => textOfEffect(slideUp)).toBe('预览文字');
  const opacity = 'getComputedStyle(document.querySelector(".ep-word")).opacity';
  expect(await inEffect(slideUp, `[tl.paused(), ${opacity}]`)).toEqual([true, '1']);
  await window.page.hover(`${slideUp} .effect-preview`);
  const times = new Set<number | undefined>();
  await expect.poll(async () => times.add(await inEffect(slideUp, 'tl.totalTime()')).size).toBeGreaterThan(3);

  await window.click(`${slideUp} .effect-card__open`);
  await expect.poll(() => inEffect('.effect-detail', 'tl.paused()')).toBe(false);
  await window.page.keyboard.press('Enter');
  await window.waitFor('.effect-detail ::-p-text(已复制)');
  // Escape leaves the details alone.
  await window.page.keyboard.press('Escape');
  await window.page.waitForSelector('.effect-detail', { hidden: true });
  await window.waitFor('.effect-card');
});
