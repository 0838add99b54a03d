import { useEffect, useState } from 'react';
import { messageOf } from '../../../common/errors';
import type { SfxCatalogEntry } from '../../../common/sounds';
import { t } from '../../language';
import { listSfxCatalog, listSfxCategories, searchSfxCatalog, useLoaded } from '../../stores';
import { useSettled } from './useSettled';
import { useSoundPreview } from './useSoundPreview';

export const SFX_CATALOG_PAGE_SIZE = 20;
const ALL_SFX_CATEGORIES = 'all';

interface Options {
  /** What is looked for at first. */
  initialQuery?: string;
  pageSize?: number;
}

interface Page {
  entries: readonly SfxCatalogEntry[];
  /** In all pages. */
  total: number;
  /** From 0. */
  page: number;
}

export type SfxCatalog = ReturnType<typeof useSfxCatalog>;

/**
 * The sound library a page at a time, searched and by category, for as long as a screen shows it. While a page cannot
 * be had, the one before it stays.
 */
export function useSfxCatalog({ initialQuery = '', pageSize = SFX_CATALOG_PAGE_SIZE }: Options = {}) {
  const [query, setQuery] = useState(() => initialQuery.trim());
  const settled = useSettled(query);
  const [category, setCategory] = useState(ALL_SFX_CATEGORIES);
  // Another search begins on its first page. Each wish is an object of its own, so that the same can be asked again.
  const search = `${category}\n${settled}`;
  const [wish, setWish] = useState({ search, page: 0, round: 0 });
  if (wish.search !== search) setWish({ ...wish, search, page: 0 });

  const preview = useSoundPreview();
  const [shown, setShown] = useState<Page>();
  const [failure, setFailure] = useState<string>();
  const [isLoading, setLoading] = useState(true);
  const { stop } = preview;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the wish holds words and category
  useEffect(() => {
    let isGone = false;
    const finish = (why?: string) => {
      if (isGone) return;
      setFailure(why);
      setLoading(false);
    };
    const { page } = wish;
    stop();
    setLoading(true);
    loadPage({
      prompt: settled,
      categoryId: category === ALL_SFX_CATEGORIES ? undefined : category,
      offset: page * pageSize,
      limit: pageSize,
    }).then(
      ({ entries, total }) => {
        if (isGone) return;
        // The last sound of the last page may have been deleted.
        const last = Math.max(0, Math.ceil(total / pageSize) - 1);
        if (page > last) return setWish({ ...wish, page: last });
        setShown({ entries, total, page });
        finish();
      },
      (error) => finish(messageOf(error, t('assets.loadFailed'))),
    );
    return () => {
      isGone = true;
    };
  }, [wish, pageSize, stop]);

  const categories = useLoaded('categories', listSfxCategories, wish.round);
  const page = shown?.page ?? 0;
  const pageCount = Math.max(1, Math.ceil((shown?.total ?? 0) / pageSize));
  return {
    query,
    setQuery,
    category,
    setCategory,
    /** To choose from, in their order; all of them stand first, and alone while the others cannot be had. */
    categories: [
      { value: ALL_SFX_CATEGORIES, label: t('assets.sfx.allCategories') },
      ...(categories.state === 'ready' ? categories.value : [])
        .toSorted((one, other) => one.sortOrder - other.sortOrder)
        .map(({ id, name }) => ({ value: id, label: name })),
    ],
    /** Nothing until the first page is here. It stays while the next one is on its way, or when that cannot be had. */
    shown,
    /** Why the last request brought nothing. */
    failure,
    isLoading,
    page,
    pageCount,
    turnTo: (next: number) => setWish({ ...wish, page: Math.min(pageCount - 1, Math.max(0, next)) }),
    /** Asks for the same once more. */
    reload: () => {
      setLoading(true);
      setWish({ ...wish, round: wish.round + 1 });
    },
    preview,
  };
}

interface PageRequest {
  prompt: string;
  categoryId: string | undefined;
  offset: number;
  limit: number;
}

/** The best matches first; without words the library in its own order. */
async function loadPage({ prompt, ...place }: PageRequest): Promise<Omit<Page, 'page'>> {
  if (!prompt) {
    const answer = await listSfxCatalog(place);
    if (!answer.success) throw new Error(answer.error);
    return answer;
  }
  const answer = await searchSfxCatalog({ prompt, ...place });
  if (!answer.success) throw new Error(answer.error);
  return { entries: answer.matches.map(({ entry }) => entry), total: answer.total };
}
