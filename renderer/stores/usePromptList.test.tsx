// @vitest-environment happy-dom
import { act, useState } from 'react';
import { expect, test } from 'vitest';
import { ipcFail, ipcOk } from '../../bridge';
import type { PromptGalleryItem } from '../../common/prompts';
import { installTestBridge } from '../installTestBridge';
import { renderForTest } from '../renderForTest';
import { usePromptList } from './usePromptList';

let list: ReturnType<typeof usePromptList>;
/**
 * The setter of the component's state, handed out so that a test can change the filter or switch
 * the list off without rendering anew.
 */
let show: (wanted: { categoryId: number; enabled?: boolean }) => void;
function List() {
  const [wanted, setWanted] = useState<Parameters<typeof show>[0]>({ categoryId: 1 });
  show = setWanted;
  list = usePromptList(wanted, wanted.enabled);
  return null;
}
const titles = () => list.items.map(({ title }) => title);

/** Three pages, whose prompts are named after category and page. Each begins with the last one of the page before. */
const gallery = ({ page = 0, categoryId }: { page?: number; categoryId?: number | null }) => {
  // Page 0 holds only id 0, page 1 holds ids 0 and 1, page 2 holds 1 and 2. The repeated one must
  // be left out by its id.
  const items = [page - 1, page]
    .filter((at) => at >= 0)
    .map((at) => ({ id: at, title: `${categoryId}/${at}` }) as PromptGalleryItem);
  // Page 2 is the last: `hasMore` is true for pages 0 and 1 only.
  return ipcOk({ items, total: 3, page, pageSize: 1, hasMore: page < 2 });
};

test('prompts come page by page; each page is asked for once, and a failure keeps those before it', async () => {
  const bridge = installTestBridge({ 'prompts:list': gallery });
  await renderForTest(<List />);
  expect(list).toMatchObject({ total: 3, hasMore: true, loading: false });
  // Both calls come before the next render, so the state cannot tell the second that a page is on
  // its way; the ref in `usePromptPages` does. Two requests in all: page 0 and page 1.
  await act(async () => {
    list.loadMore();
    list.loadMore();
  });
  expect(titles()).toEqual(['1/0', '1/1']);
  expect(bridge.asked).toHaveLength(2);

  bridge.answer({ 'prompts:list': ipcFail('Sign in to browse prompts') });
  await act(async () => list.loadMore());
  // `hasMore` and the last loaded page outlive the failure, so `retry` asks for page 2 and not for
  // page 0.
  expect(list).toMatchObject({ error: 'Sign in to browse prompts', loadingMore: false, hasMore: true });
  expect(titles()).toHaveLength(2);

  bridge.answer({ 'prompts:list': gallery });
  await act(async () => list.retry());
  expect(titles()).toEqual(['1/0', '1/1', '1/2']);
});

test('a late page of another category is dropped, and a list that is not enabled asks for nothing', async () => {
  // Holds back the answer for category 1 until the test lets it go, after category 2 has been
  // answered.
  let answerFirst = () => {};
  const first = new Promise<void>((resolve) => {
    answerFirst = resolve;
  });
  const bridge = installTestBridge({
    'prompts:list': async (wanted) => {
      if (wanted.categoryId === 1) await first;
      return gallery(wanted);
    },
  });
  await renderForTest(<List />);
  expect(list.loading).toBe(true);
  await act(async () => show({ categoryId: 2 }));
  // The answer of category 1 comes last, but its request is no longer the latest, so it must not
  // replace `2/0`.
  await act(async () => answerFirst());
  expect(titles()).toEqual(['2/0']);

  // The filter changes too, yet a list that is switched off sends nothing, neither by itself nor
  // through `loadMore` or `retry`. The count stays at one request for each of the first two
  // categories.
  await act(async () => show({ categoryId: 3, enabled: false }));
  await act(async () => {
    list.loadMore();
    list.retry();
  });
  expect(bridge.asked).toHaveLength(2);
});
