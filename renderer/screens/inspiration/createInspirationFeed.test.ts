// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ipcFail, ipcOk } from '../../../bridge';
import type { EntriesAnswer, InspirationCategory, InspirationEntry } from '../../../common/feeds';
import { installTestBridge } from '../../installTestBridge';
import { createInspirationFeed } from './createInspirationFeed';
import { timeRangeToQuery } from './timeRanges';

/**
 * The total stays at 9, so a `nextOffset` below 9 leaves more to load and one of 9 ends the list.
 * Entries carry nothing but an id, which is all that joining pages looks at.
 */
const page = (ids: number[], nextOffset: number, filteredCount: number): EntriesAnswer => ({
  total: 9,
  entries: ids.map((id) => ({ id }) as InspirationEntry),
  nextOffset,
  filteredCount,
});

test('pages add up; one that fails can be asked for again, and none shows an article twice', async () => {
  const bridge = installTestBridge({ 'inspiration:getEntries': ipcOk(page([1, 2], 5, 3)) });
  // This is `getState` itself and not a snapshot, so each `feed()` reads the state of that moment.
  const feed = createInspirationFeed().getState;
  await feed().fetchEntries(true);
  bridge.answer({ 'inspiration:getEntries': ipcFail('HTTP 502') });
  await feed().fetchEntries();
  // A further page that fails keeps the two loaded entries and leaves `hasMore` true, which a
  // failed first page would not.
  expect(feed()).toMatchObject({ error: 'HTTP 502', hasMore: true, entries: { length: 2 } });

  // A new article has pushed the second one onto this page.
  bridge.answer({ 'inspiration:getEntries': ipcOk(page([2, 3], 9, 2)) });
  await feed().fetchEntries();
  // The 3 left out of the first page and the 2 of this one add up to 5; the failed request adds
  // nothing.
  expect(feed()).toMatchObject({ error: null, hasMore: false, filteredCount: 5 });
  expect(feed().entries.map(({ id }) => id)).toEqual([1, 2, 3]);
  // The second request starts at 5, as the answer said, and not at 2, the number of entries
  // received. The third repeats 5 because a failure does not move the offset.
  const offsets = bridge.asked.map(([, ask]) => (ask as { params: { offset: number } }).params.offset);
  expect(offsets).toEqual([0, 5, 5]);
});

// The store starts without categories, so it tries to create "All", is refused, fetches the list
// and finds id 7 there.
test('a new feed finds its category, also when the window does not know of it yet', async () => {
  const categories: InspirationCategory[] = [{ id: 7, title: 'All' }];
  const bridge = installTestBridge({
    'inspiration:createCategory': ipcFail('This category already exists.'),
    'inspiration:getCategories': ipcOk(categories),
    'inspiration:getFeeds': ipcOk([]),
    'inspiration:addFeed': ipcOk({ success: true as const }),
  });
  const answer = await createInspirationFeed().getState().addFeedToAll('https://example.com/feed');
  expect(answer).toMatchObject({ success: true, categoryId: 7 });
  expect(bridge.asked).toContainEqual([
    'inspiration:addFeed',
    { feedUrl: 'https://example.com/feed', categoryId: 7 },
  ]);
});

test('what goes away with its feed leaves the list, too', async () => {
  const bridge = installTestBridge({
    'inspiration:getEntries': ipcOk(page([1], 9, 0)),
    'inspiration:deleteFeed': ipcOk(),
    'inspiration:getFeeds': ipcOk([]),
  });
  const feed = createInspirationFeed().getState;
  await feed().fetchEntries(true, { feedId: 3 });
  // The answer changes before the deletion, so that entry 2 can only come from the reload.
  bridge.answer({ 'inspiration:getEntries': ipcOk(page([2], 9, 0)) });
  await feed().deleteFeed(3);
  // `deleteFeed` does not wait for the reload it starts, hence the polling.
  await expect.poll(() => feed().entries).toEqual([{ id: 2 }]);
  expect(feed().filter.feedId).toBeUndefined();
});

test('a category takes the chosen feed along', async () => {
  const category = { id: 7, title: 'News' };
  const bridge = installTestBridge({
    'inspiration:getEntries': ipcOk(page([1], 9, 0)),
    'inspiration:getCategories': ipcOk([]),
    'inspiration:getFeeds': ipcOk([{ id: 3, title: 'Sea', feed_url: '', site_url: '', category }]),
    'inspiration:deleteCategory': ipcOk(),
  });
  const feed = createInspirationFeed().getState;
  // The feeds must be in the store first: `deleteCategory` looks there for the category of the
  // chosen feed.
  await feed().fetchFeeds();
  await feed().fetchEntries(true, { feedId: 3 });
  bridge.answer({ 'inspiration:getFeeds': ipcOk([]), 'inspiration:getEntries': ipcOk(page([2], 9, 0)) });
  await feed().deleteCategory(7);
  await expect.poll(() => feed().entries).toEqual([{ id: 2 }]);
  expect(feed().filter.feedId).toBeUndefined();
});

test.each([
  // A Wednesday, a Sunday, and a day whose week began in the month before.
  ['week', '2026-03-04T15:30', '2026-03-02T00:00'],
  ['week', '2026-03-08T15:30', '2026-03-02T00:00'],
  ['week', '2026-10-02T15:30', '2026-09-28T00:00'],
  ['today', '2026-03-04T15:30', '2026-03-04T00:00'],
  ['month', '2026-03-04T15:30', '2026-03-01T00:00'],
  ['30days', '2026-03-31T15:30', '2026-03-01T15:30'],
] as const)('%s, asked at %s, begins at %s', (range, now, start) => {
  // Both sides read a date without a zone as local time, and the query counts in seconds.
  expect(timeRangeToQuery(range, new Date(now))).toBe(Date.parse(start) / 1000);
});
