// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SfxCatalogEntry } from '../../../common/sounds';
import { installTestBridge } from '../../installTestBridge';
import { useCanvasStore } from '../../stores';
import { openPanelForTest } from '../openPanelForTest';

/**
 * The id doubles as the name, so a test can find an entry by the same word in the store and on the
 * page.
 */
const entry = (id: string): SfxCatalogEntry => ({
  id,
  name: id,
  categoryId: 'weather',
  categoryName: 'Weather',
  aliases: [],
  tags: [],
  promptExamples: [],
  ossUrl: '',
  durationSeconds: 3,
  license: '',
  enabled: true,
  sortOrder: 0,
  createdAt: '',
  updatedAt: '',
  source: 'cloud',
  previewUrl: '',
});
const match = (id: string) => ({ entry: entry(id), score: 1, rawBm25: -1, reason: '' });

let page: Awaited<ReturnType<typeof openPanelForTest<'aiSfx'>>>;
let bridge: ReturnType<typeof installTestBridge>;
/**
 * Shared by the tests of this file, which is why its calls are cleared before each one.
 */
const generateNode = vi.fn(async () => true);
beforeEach(() => {
  // Faked before a panel opens, so that the delay of its search runs on the clock that wait()
  // moves.
  vi.useFakeTimers();
  generateNode.mockClear();
  useCanvasStore.setState({ generateNode, saveCanvas: async () => true });
  bridge = installTestBridge({
    'sfx:searchCatalog': ({ prompt }) => {
      // "rain" and "rain!" both find two sounds, while "spaceship" finds none; the tests below
      // rest on that difference.
      const matches = /rain/.test(prompt) ? [match('rain'), match('drops')] : [];
      return { success: true, matches, total: matches.length };
    },
  });
});
afterEach(async () => {
  // The panel is closed while the faked clock is still in place, and the real one comes back after
  // that.
  await page.close();
  vi.useRealTimers();
});
/**
 * The default is long enough for a pending search to start and be answered. Moving the clock
 * inside act lets React apply what follows from it.
 */
const wait = (ms = 300) => act(() => vi.advanceTimersByTimeAsync(ms));
const searches = () => bridge.asked.filter(([channel]) => channel === 'sfx:searchCatalog');

test('what the library has is offered before a new sound is made, and a second press insists', async () => {
  page = await openPanelForTest('aiSfx');
  const description = page.field('Description');
  expect(page.button('Generate Sound Effect').disabled).toBe(true);
  await page.type(description, 'r');
  await wait(200);
  await page.type(description, 'rain');
  await wait();
  // The 200 ms after "r" were too short to send it, and the next word started the delay again, so
  // a single search went out.
  expect(searches()).toEqual([['sfx:searchCatalog', { prompt: 'rain', limit: 5 }]]);
  // The test node has the id "n". The first match gives the name.
  expect(useCanvasStore.getState().sfxRecommendationByNodeId).toEqual({ n: { count: 2, topName: 'rain' } });

  await page.click(page.button('Generate Sound Effect'));
  expect(generateNode).not.toHaveBeenCalled();
  // Other words are another wish.
  await page.type(description, 'rain!');
  // New words cancelled the earlier question, so this press asks again instead of generating.
  await page.click(page.button('Generate Sound Effect'));
  expect(generateNode).not.toHaveBeenCalled();
  await page.click(page.button('Continue with AI'));
  expect(generateNode).toHaveBeenCalledExactlyOnceWith('n', { skipCatalog: true });

  // A press that comes before the search has ended is not lost.
  await page.type(description, 'spaceship');
  // The offer for the earlier words is still in hand, so this press counts as a question. When the
  // search then ends with nothing, the panel goes on by itself, with skipCatalog false because no
  // offer was turned down.
  await page.click(page.button('Generate Sound Effect'));
  expect(generateNode).toHaveBeenCalledOnce();
  await wait();
  // With no matches left, the recommendation is withdrawn from the node.
  expect(useCanvasStore.getState().sfxRecommendationByNodeId).toEqual({});
  expect(generateNode).toHaveBeenCalledTimes(2);
  expect(generateNode).toHaveBeenLastCalledWith('n', { skipCatalog: false });
});

test('a sound that cannot be used says so in its row and can be tried again', async () => {
  // Fails the first time and works from then on.
  const applyCatalogSfx = vi.fn().mockRejectedValueOnce(new Error('gone')).mockResolvedValue(undefined);
  useCanvasStore.setState({ applyCatalogSfx });
  page = await openPanelForTest('aiSfx', { prompt: 'rain' });
  await wait();
  // The text of a row ends with the label of its button, which is why the patterns below are tied
  // to the end.
  const rows = () => [...page.container.querySelectorAll('.sfx-row')].map((row) => row.textContent);
  await page.click(page.button('Use'));
  expect(rows()[0]).toMatch(/Retry$/);
  await page.click(page.button('Retry'));
  expect(rows()[0]).toMatch(/Applied$/);
  expect(applyCatalogSfx.mock.calls).toEqual([
    ['n', 'rain'],
    ['n', 'rain'],
  ]);
});

test('the library is turned page by page, and another search begins on its first page', async () => {
  // Pages of 20 make three out of 45 entries: 20, 20 and 5.
  const all = Array.from({ length: 45 }, (_, at) => entry(`sound ${at}`));
  // Does nothing until the search has been asked; the answer below then puts in the function that
  // releases it.
  let answerLate = () => {};
  bridge.answer({
    'sfx:listCategories': [{ id: 'weather', name: 'Weather', sortOrder: 1 }],
    'sfx:listCatalog': ({ offset = 0, limit = 0, categoryId } = {}) => ({
      success: true,
      entries: categoryId ? [entry('storm')] : all.slice(offset, offset + limit),
      total: categoryId ? 1 : all.length,
    }),
  });
  page = await openPanelForTest('aiSfx');
  await page.click(page.button('View more'));
  const dialog = () => document.querySelector('[role="dialog"]')!;
  const rows = () => dialog().querySelectorAll('.sfx-row').length;
  expect(rows()).toBe(20);
  await page.click(page.button('Next'));
  await page.click(page.button('Next'));
  // Two steps on, 45 − 40 = 5 entries remain and there is no further page.
  expect(rows()).toBe(5);
  expect(page.button('Next').disabled).toBe(true);

  // The answer of a search that nobody waits for any more changes nothing.
  bridge.answer({
    'sfx:searchCatalog': () =>
      new Promise((resolve) => {
        answerLate = () => resolve({ success: true, matches: [match('late')], total: 1 });
      }),
  });
  // This search is sent but its answer is held back. The field is emptied before the answer comes,
  // so the whole list has to stay at 20 rows; a late answer taken by mistake would leave one.
  await page.type(page.field('Search sound effects...'), 'wind');
  await wait();
  await page.type(page.field('Search sound effects...'), '');
  await wait();
  await act(async () => answerLate());
  expect(rows()).toBe(20);
  // A category has its own total, here a single entry.
  await page.click(page.button('Weather'));
  expect(dialog().textContent).toContain('storm');
  expect(rows()).toBe(1);
});
