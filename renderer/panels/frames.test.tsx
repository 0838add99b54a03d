// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { defaultDirectorTimeline } from '../../common/generation';
import { installTestBridge } from '../installTestBridge';
import { useCanvasStore } from '../stores';
import { openPanelForTest } from './openPanelForTest';

// `void` drops what the call returns, because Vitest would run a returned function as a cleanup.
beforeEach(() => void installTestBridge());

/**
 * The texts of all choices that are switched on, whether they are radios or toggle buttons.
 */
const pressed = () =>
  [...document.querySelectorAll('[aria-checked="true"], [aria-pressed="true"]')].map(
    ({ textContent }) => textContent,
  );

test('a film panel shows the frame that is ordered', async () => {
  // 1920 by 1080 is 16:9, and at 720p that makes 1280 by 720.
  const page = await openPanelForTest('aiVideo', { width: 1920, height: 1080 });
  expect(page.container.textContent).toContain('1280×720');
  expect(pressed()).toEqual(expect.arrayContaining(['720p', '16:9']));
  await page.close();
});

test('a picture of a 4:3 project can be made, at its own size', async () => {
  // 960 / 720 is 4:3. The size must survive the opening of the panel, not be swapped for a preset.
  const page = await openPanelForTest('aiImage', { prompt: 'fog', model: 'm', size: '960x720' });
  expect(pressed()).toContain('4:3');
  expect(page.button('Generate').disabled).toBe(false);
  expect(page.data().size).toBe('960x720');
  await page.close();
});

test('a picture shows and counts what links bring, and names what has no room', async () => {
  // The node's own picture takes the first of the four places.
  const page = await openPanelForTest('aiImage', { prompt: 'fog', model: 'm', sourceImageUrls: ['own.png'] });
  const { nodes } = useCanvasStore.getState();
  const link = async (count: number) => {
    const others = Array.from({ length: count }, (_, at) => ({
      ...{ id: `${at}`, type: 'image', position: { x: 0, y: 0 } },
      data: { label: `Face ${at}`, imageUrl: `${at}.png` },
    }));
    const edges = others.map(({ id }) => ({ id, source: id, target: 'n' }));
    // It starts from the nodes as they were before any link, so a second call replaces the linked
    // pictures of the first instead of adding to them.
    await act(async () => useCanvasStore.setState({ nodes: [...nodes, ...others], edges }));
    return page.container.textContent;
  };
  // One own and two linked pictures make three; the lookahead makes sure that nothing is named as
  // left behind.
  expect(await link(2)).toMatch(/\(3\/4\)(?!.*Left behind)/);
  expect(page.container.querySelectorAll('.picture-slot__picture')).toHaveLength(3);
  // One and four make five, one too many: the last linked picture is the one named.
  expect(await link(4)).toMatch(/\(4\/4\).*Left behind: “Face 3”/);
  await page.close();
});

/**
 * A segment whose picture lies in the project itself, which makes the difference between the two
 * director rows below.
 */
const picture = {
  id: 's',
  type: 'image',
  start: 0,
  length: 24,
  prompt: '',
  assetUrl: 'asset://p/images/a.png',
};
test.each([
  ['aiVideoUpscale', {}, true],
  ['aiVoiceClone', {}, true],
  ['ltxDirector', { timelineData: { ...defaultDirectorTimeline(), segments: [picture] } }, true],
  ['ltxDirector', {}, false],
  // Its pictures go along with the order.
  ['aiVideo', { sourceImageUrls: [picture.assetUrl] }, false],
] as const)(
  'without an account service the panel of "%s" with %j says what its media lack',
  async (kind, data, needsStorage) => {
    // Each row runs both ways, so that the hint is also proved to be absent when there is a
    // service.
    for (const isWithoutService of [true, false]) {
      // It has to stand before the panel opens and renders for the first time.
      vi.stubGlobal('isWithoutService', isWithoutService);
      const page = await openPanelForTest(kind, data as object);
      expect(/cloud storage/.test(page.container.textContent)).toBe(isWithoutService && needsStorage);
      await page.close();
    }
    vi.unstubAllGlobals();
  },
);
