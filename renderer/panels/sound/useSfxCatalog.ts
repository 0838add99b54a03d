import { useEffect, useState } from 'react';
import { messageOf } from '../../../common/errors';
import type { SfxCatalogEntry } from '../../../common/sounds';
import { t } from '../../language';
import { listSfxCatalog, listSfxCategories, searchSfxCatalog, useLoaded } from '../../stores';
import { useSettled } from './useSettled';
import { useSoundPreview } from './useSoundPreview';

export const SFX_CATALOG_PAGE_SIZE = 20;
export const ALL_SFX_CATEGORIES = 'all';

interface Options {
  /** What is looked for at first. */
  initialQuery?: string;
  pageSize?: number;
}

interface Page {
  entries: readonly SfxCatalogEntry[];
  /** In all pages. */
  total: number;
  error?: string;
}

/** The sound library a page at a time, searched and by category, for as long as a screen shows it. */
export function useSfxCatalog({ initialQuery = '', pageSize = SFX_CATALOG_PAGE_SIZE }: Options = {}) {
  const [query, setQuery] = useState(() => initialQuery.trim());
  const settled = useSettled(query);
  const [category, setCategory] = useState(ALL_SFX_CATEGORIES);
  // Another search begins on its first page.
  const search = `${category}\n${settled}`;
  const [turned, setTurned] = useState({ search, page: 0 });
  if (turned.search !== search) setTurned({ search, page: 0 });
  const { page } = turned;

  const preview = useSoundPreview();
  const [round, setRound] = useState(0);
  const [shown, setShown] = useState<Page>();
  const [isLoading, setLoading] = useState(true);
  const { stop } = preview;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new round asks the same again
  useEffect(() => {
    let isGone = false;
    stop();
    setLoading(true);
    loadPage({
      prompt: settled,
      categoryId: category === ALL_SFX_CATEGORIES ? undefined : category,
      offset: page * pageSize,
      limit: pageSize,
    })
      .catch((error): Page => ({ entries: [], total: 0, error: messageOf(error, t('assets.loadFailed')) }))
      .then((loaded) => {
        if (isGone) return;
        setShown(loaded);
        setLoading(false);
      });
    return () => {
      isGone = true;
    };
  }, [settled, category, page, pageSize, round, stop]);

  const categories = useLoaded('categories', listSfxCategories);
  const pageCount = Math.max(1, Math.ceil((shown?.total ?? 0) / pageSize));
  return {
    query,
    setQuery,
    category,
    setCategory,
    /** In their order; empty while they cannot be had. */
    categories:
      categories.state === 'ready'
        ? categories.value.toSorted((one, other) => one.sortOrder - other.sortOrder)
        : [],
    /** Nothing until the first page is here. It stays while the next one is on its way. */
    shown,
    isLoading,
    page,
    pageCount,
    turnTo: (next: number) => setTurned({ search, page: Math.min(pageCount - 1, Math.max(0, next)) }),
    reload: () => setRound(round + 1),
    preview,
  };
}

interface Wish {
  prompt: string;
  categoryId: string | undefined;
  offset: number;
  limit: number;
}

/** The best matches first; without words the library in its own order. */
async function loadPage({ prompt, ...place }: Wish): Promise<Page> {
  if (!prompt) {
    const answer = await listSfxCatalog(place);
    if (!answer.success) throw new Error(answer.error);
    return answer;
  }
  const answer = await searchSfxCatalog({ prompt, ...place });
  if (!answer.success) throw new Error(answer.error);
  return { entries: answer.matches.map(({ entry }) => entry), total: answer.total };
}
