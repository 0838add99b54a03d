import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import { messageOf } from '../../common/errors';
import { PROMPT_GALLERY_PAGE_SIZE, type PromptGalleryPage } from '../../common/prompts';
import { dataOf } from './dataOf';
import { latestOnly } from './latestOnly';

interface PromptFilter {
  featured?: boolean;
  categoryId?: number;
}

type PromptListState = Pick<PromptGalleryPage, 'items' | 'total' | 'page' | 'hasMore'> & {
  /** A first page is on its way, or the last one once more. */
  loading: boolean;
  loadingMore: boolean;
  /** Why the last request has failed. */
  error?: string;
};

const NOTHING: PromptListState = {
  items: [],
  total: 0,
  page: 0,
  hasMore: false,
  loading: false,
  loadingMore: false,
};

/** The prompts of the hosted gallery that fit a filter, page by page. Nothing is asked while it is not enabled. */
export function usePromptList({ featured, categoryId }: PromptFilter, enabled = true) {
  const [list, setList] = useState({ ...NOTHING, loading: enabled });
  const [beginRequest] = useState(latestOnly);
  /** Two calls in one moment must not both ask for the next page. */
  const isAsked = useRef(false);

  const request = useCallback(
    async (page: number, append: boolean) => {
      const isLatest = beginRequest();
      isAsked.current = append;
      setList((last) => ({ ...last, loading: !append, loadingMore: append, error: undefined }));
      const outcome = await readPage({ page, featured, categoryId });
      if (!isLatest()) return;
      isAsked.current = false;
      setList((last) => {
        const settled = { ...last, loading: false, loadingMore: false };
        if (typeof outcome === 'string') return { ...settled, error: outcome };
        const { items, total, hasMore } = outcome;
        const before = append ? last.items : [];
        return { ...settled, items: [...before, ...items], total, page: outcome.page, hasMore };
      });
    },
    [featured, categoryId, beginRequest],
  );

  // Before the browser draws: a list that is about to load must not look like an empty one.
  useLayoutEffect(() => {
    if (!enabled) {
      setList((last) => ({ ...last, loading: false, loadingMore: false }));
      return;
    }
    setList(NOTHING);
    void request(0, false);
    // What still comes belongs to the list before.
    return () => void beginRequest();
  }, [enabled, request, beginRequest]);

  const { page, ...shown } = list;
  return {
    ...shown,
    loadMore() {
      if (enabled && shown.hasMore && !shown.loading && !isAsked.current) void request(page + 1, true);
    },
    retry() {
      if (enabled) void request(page, false);
    },
  };
}

/** The prompts that the gallery recommends. */
export function useFeaturedPrompts(enabled = true) {
  return usePromptList({ featured: true }, enabled);
}

/** A page, or the reason why there is none. */
async function readPage(wanted: PromptFilter & { page: number }): Promise<PromptGalleryPage | string> {
  try {
    const answer = await appBridge.prompts.list({ ...wanted, pageSize: PROMPT_GALLERY_PAGE_SIZE });
    return dataOf(answer, 'Failed to load prompts');
  } catch (error) {
    return messageOf(error, 'Unknown error occurred');
  }
}
