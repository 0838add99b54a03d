// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../bridge';
import type { PromptGalleryItem } from '../../common/prompts';
import { installTestBridge } from '../installTestBridge';
import { renderForTest } from '../renderForTest';
import { readHashPromptId } from './promptGallery';
import { usePromptGallery } from './usePromptGallery';

/**
 * Each render puts the latest result of the hook here. Read it anew after every `act`, since an
 * older object keeps the old state and callbacks.
 */
let gallery: ReturnType<typeof usePromptGallery>;
function Gallery() {
  gallery = usePromptGallery();
  return null;
}
const answer = (title: string) =>
  ipcOk({ items: [{ title } as PromptGalleryItem], total: 1, page: 0, pageSize: 20, hasMore: false });
const titles = () => gallery.items.map(({ title }) => title);

// Only the timeouts are faked, which is what the pause before a search runs on. Promises settle as
// usual inside `act`.
beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => vi.useRealTimers());

test('a search waits for a pause, and a category leaves it', async () => {
  // The titles spell out what was asked: `true undefined` is the featured list without a category,
  // `found sea` a search for "sea".
  const bridge = installTestBridge({
    'prompts:getCategories': ipcOk([{ id: 7, name: 'Food' }]),
    'prompts:list': ({ featured, categoryId }) => answer(`${featured} ${categoryId}`),
    'prompts:search': ({ query }) => answer(`found ${query}`),
  });
  const searches = () =>
    bridge.asked.flatMap(([channel, ask]) => (channel === 'prompts:search' ? [ask] : []));
  const type = async (text: string, pause: number) => {
    await act(async () => gallery.setSearchQuery(text));
    await act(async () => vi.advanceTimersByTime(pause));
  };
  const page = await renderForTest(<Gallery />);
  expect(titles()).toEqual(['true undefined']);

  // 200 ms are less than the pause of 300 ms, and emptying the text clears the timer. So "s" is
  // never sent, however long the test waits afterwards.
  await type('s', 200);
  await type('', 400);
  expect(searches()).toEqual([]);
  await type('se', 200);
  // The text is "se" while the last one asked is still empty. This difference alone counts as
  // loading, though no request has gone out.
  expect(gallery).toMatchObject({ items: [], loading: true, isSearching: true });
  // The new text restarts the pause, so "se" is dropped as well. The spaces are trimmed before the
  // search is sent.
  await type(' sea ', 400);
  expect(searches()).toMatchObject([{ query: 'sea', page: 0 }]);
  expect([titles(), gallery.isSearching]).toEqual([['found sea'], false]);

  // No timer is advanced here: choosing a category empties the search text, and an empty text
  // shows the category's list at once.
  await act(async () => gallery.setCategory(7));
  expect([titles(), gallery.searchQuery]).toEqual([['undefined 7'], '']);
  await page.close();
});

test('once the service is back, a retry brings the prompts and the categories', async () => {
  const bridge = installTestBridge({
    'prompts:getCategories': ipcFail('Gone'),
    'prompts:list': ipcFail('Gone'),
  });
  const page = await renderForTest(<Gallery />);
  expect(gallery).toMatchObject({ error: 'Gone', categories: [], categoriesLoading: false });
  bridge.answer({ 'prompts:getCategories': ipcOk([{ id: 7, name: 'Food' }]), 'prompts:list': answer('sea') });
  // The failed categories have settled as an empty list, which is what makes `retry` ask for them
  // along with the prompts.
  await act(async () => gallery.retry());
  expect([titles(), gallery.categories]).toEqual([['sea'], [{ id: 7, name: 'Food' }]]);
  await page.close();
});

// A negative number, a word and a missing parameter all have to give null rather than an id.
test.each([
  ['#/prompt-gallery?promptId=12', 12],
  ['#/prompt-gallery?promptId=-5', null],
  ['#/prompt-gallery?promptId=abc', null],
  ['#/prompt-gallery', null],
])('%s names the prompt %s', (hash, id) => {
  expect(readHashPromptId(hash)).toBe(id);
});
