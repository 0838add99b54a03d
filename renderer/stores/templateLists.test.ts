/*
 * Runs the template lists against a stubbed bridge whose answers are swapped between calls, then
 * checks the pages held and the requests sent. The market store is shared by the tests, so its
 * state is put back after each.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ipcFail } from '../../bridge';
import type { CanvasTemplateSummary } from '../../common/canvas';
import { installTestBridge } from '../installTestBridge';
import { useMarketTemplates, useTemplateStrip } from './templateLists';

/**
 * The address carries the current time, so a cover fetched after the clock has moved can be told
 * from its older self.
 */
const template = (id: string) =>
  ({ id, coverUrl: `https://covers/${id}?${Date.now()}` }) as CanvasTemplateSummary;
const { getState: market } = useMarketTemplates;
const ids = () => market().pages.map((page) => page.map(({ id }) => id).join(''));
const answerWith = (names: string) => ({
  'canvasShare:listApproved': { success: true as const, items: [...names].map(template), total: 5 },
});

afterEach(() => {
  vi.useRealTimers();
  useMarketTemplates.setState(useMarketTemplates.getInitialState());
});

test('pages follow each other, a failed one can be asked for again, and the strip has a list of its own', async () => {
  const bridge = installTestBridge(answerWith('abc'));
  await market().list();
  bridge.answer({ 'canvasShare:listApproved': ipcFail('offline') });
  await market().loadMore();
  expect([ids(), market().error]).toEqual([['abc'], 'offline']);
  // "c" has moved on to the next page meanwhile.
  bridge.answer(answerWith('cde'));
  // `loadMore` noted page 1 before it failed, so `retry` asks for page 1 again. Of "cde" only "de"
  // is added, because page 0 already holds "c".
  await market().retry();
  await useTemplateStrip.getState().list();
  expect([ids(), market().error]).toEqual([['abc', 'de'], null]);
  expect(bridge.asked.map(([, payload]) => payload)).toMatchObject([
    { page: 0, pageSize: 16 },
    { page: 1 },
    { page: 1 },
    { page: 0, pageSize: 48 },
  ]);
});

test('covers that have ended get new addresses, once and in their places, those of a page together', async () => {
  vi.useFakeTimers();
  const bridge = installTestBridge(answerWith('cd'));
  await market().list();
  bridge.answer(answerWith('ab'));
  await market().loadMore();
  const before = market().pages[1]![0]!;
  // No time has passed since the page was loaded, so no third request goes out.
  await market().renewCovers('a');
  expect(bridge.asked).toHaveLength(2);

  vi.advanceTimersByTime(3_600_000);
  bridge.answer(answerWith('ba'));
  // Both covers are on page 1, so the second call joins the renewal under way. The answer comes as
  // "ba", yet items are replaced by id and the order stays "ab".
  await Promise.all([market().renewCovers('a'), market().renewCovers('b')]);
  expect(bridge.asked.slice(2)).toEqual([['canvasShare:listApproved', { ids: ['a', 'b'] }]]);
  expect(ids()).toEqual(['cd', 'ab']);
  expect(market().pages[1]![0]!.coverUrl).not.toBe(before.coverUrl);
});

test('a late answer of another category is dropped', async () => {
  let answerFirst = () => {};
  const first = new Promise<void>((resolve) => {
    answerFirst = resolve;
  });
  installTestBridge({
    'canvasShare:listApproved': async (asked) => {
      // Category 1 is held back until category 2 has been answered; each item's id is its
      // category, which shows whose answer was kept.
      if (asked?.categoryId === 1) await first;
      return { success: true, items: [template(`${asked?.categoryId}`)], total: 1 };
    },
  });
  const slow = market().list(1);
  await market().list(2);
  answerFirst();
  await slow;
  expect(ids()).toEqual(['2']);
});
