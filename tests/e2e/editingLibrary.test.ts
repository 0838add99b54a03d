/*
 * Drives the effects page of a running studio while its catalogue answers 503, and checks that an
 * effect still shows, plays and can be copied. An effect lives in an iframe, so its state is read
 * by running expressions inside that frame, not in the main page. The steps build on one another:
 * the page loads before the refusals begin.
 */
import { expect, test } from 'vitest';
import { doubles, main, openStudio } from './openStudio';

openStudio();

/** Looks into the page of an effect. */
async function inEffect<Answer>(place: string, expression: string): Promise<Answer | undefined> {
  // While no frame is ready this ends in undefined, so callers that poll simply look again.
  const element = await main.page.$(`${place} iframe[data-ready]`);
  const frame = await element?.contentFrame();
  return frame?.evaluate(expression) as Promise<Answer | undefined>;
}
const textOfEffect = (place: string) =>
  inEffect<string>(place, 'document.getElementById("caption").innerText');

test('without network an effect stands finished, moves under the pointer, and its name can be copied', async () => {
  await main.click('.top-bar__place ::-p-text(剪辑素材库)');
  await main.waitFor('.effect-card');
  doubles.hosted.fail({ path: '/rest/v1/effect_pack_catalog' }, { status: 503, times: 9 });
  await main.click('[aria-label="刷新目录"]');
  await main.waitFor('.library-tools ::-p-text(刷新失败，仍是上次的目录)');

  // Its code ends without a semicolon, and names the caption and its start.
  const slideUp = '.effect-card:has([title="slide-up"])';
  await expect.poll(() => textOfEffect(slideUp)).toBe('预览文字');
  const opacity = 'getComputedStyle(document.querySelector(".ep-word")).opacity';
  expect(await inEffect(slideUp, `[tl.paused(), ${opacity}]`)).toEqual([true, '1']);
  await main.page.hover(`${slideUp} .effect-preview`);
  // The set keeps equal answers once. Even if undefined is among them, more than three entries
  // need three different times, which a paused timeline would not give.
  const times = new Set<number | undefined>();
  await expect.poll(async () => times.add(await inEffect(slideUp, 'tl.totalTime()')).size).toBeGreaterThan(3);

  await main.click(`${slideUp} .effect-card__open`);
  await expect.poll(() => inEffect('.effect-detail', 'tl.paused()')).toBe(false);
  await main.page.keyboard.press('Enter');
  await main.waitFor('.effect-detail ::-p-text(已复制)');
  // Escape leaves the details alone.
  await main.page.keyboard.press('Escape');
  await main.page.waitForSelector('.effect-detail', { hidden: true });
  await main.waitFor('.effect-card');
});
