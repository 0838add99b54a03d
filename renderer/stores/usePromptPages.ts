import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { IpcResult } from '../../bridge';
import { messageOf } from '../../common/errors';
import type { PromptGalleryItem, PromptGalleryPage } from '../../common/prompts';
import { dataOf } from './dataOf';
import { latestOnly } from './latestOnly';

type PromptListState = Pick<PromptGalleryPage, 'total' | 'page' | 'hasMore'> & {
  /** As they were loaded, without those that an earlier page has. */
  pages: PromptGalleryItem[][];
  /** A first page is on its way. */
  loading: boolean;
  loadingMore: boolean;
  /** Why the last request has failed. */
  error?: string;
};

const NOTHING: PromptListState = {
  pages: [],
  total: 0,
  page: 0,
  hasMore: false,
  loading: false,
  loadingMore: false,
};

interface PromptSource {
  /** The same text means the same list. */
  key: string;
  ask: (page: number) => Promise<IpcResult<PromptGalleryPage>>;
  /** When an answer gives no reason for its failure. */
  failure: string;
}

/** Prompts of the hosted gallery, page by page. Nothing is asked while it is not enabled. */
export function usePromptPages(source: PromptSource, enabled: boolean) {
  const [list, setList] = useState({ ...NOTHING, loading: enabled });
  const [beginRequest] = useState(latestOnly);
  /** Two calls in one moment must not both ask for the next page. */
  const isAsked = useRef(false);
  const latest = useRef(source);
  latest.current = source;

  async function request(page: number): Promise<void> {
    const isLatest = beginRequest();
    const isFurther = page > 0;
    isAsked.current = isFurther;
    setList((last) => ({ ...last, loading: !isFurther, loadingMore: isFurther, error: undefined }));
    const outcome = await readPage(latest.current, page);
    if (!isLatest()) return;
    isAsked.current = false;
    setList((last) => {
      const settled = { ...last, loading: false, loadingMore: false };
      if (typeof outcome === 'string') return { ...settled, error: outcome };
      const { items, total, hasMore } = outcome;
      const before = isFurther ? last.pages : [];
      // One that came in meanwhile moves the others on to the next page.
      const known = new Set(before.flat().map(({ id }) => id));
      const pages = [...before, items.filter(({ id }) => !known.has(id))];
      // Whatever the total says: behind an empty page comes nothing.
      return { ...settled, pages, total, page: outcome.page, hasMore: hasMore && items.length > 0 };
    });
  }

  // Before the browser draws: a list that is about to load must not look like an empty one.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another list has another key
  useLayoutEffect(() => {
    if (!enabled) {
      setList((last) => ({ ...last, loading: false, loadingMore: false }));
      return;
    }
    setList(NOTHING);
    void request(0);
    // What still comes belongs to the list before.
    return () => void beginRequest();
  }, [enabled, source.key]);

  const { page, ...shown } = list;
  const items = useMemo(() => list.pages.flat(), [list.pages]);
  return {
    ...shown,
    items,
    loadMore() {
      if (enabled && shown.hasMore && !shown.loading && !isAsked.current) void request(page + 1);
    },
    /** Asks once more for the page that has failed; those before it stay. */
    retry() {
      if (enabled && !isAsked.current) void request(items.length > 0 ? page + 1 : 0);
    },
  };
}

/** A page, or the reason why there is none. */
async function readPage({ ask, failure }: PromptSource, page: number): Promise<PromptGalleryPage | string> {
  try {
    return dataOf(await ask(page), failure);
  } catch (error) {
    return messageOf(error, failure);
  }
}
