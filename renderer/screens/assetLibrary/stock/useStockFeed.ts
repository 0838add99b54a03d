import { useEffect, useState } from 'react';
import { messageOf } from '../../../../common/errors';
import { t, useTranslation } from '../../../language';
import {
  importStockMediaItem,
  latestOnly,
  mergeStockResults,
  type StockMediaResult,
  type StockMediaTab,
  searchStockMedia,
  toStockMediaItem,
} from '../../../stores';
import type { StockImportStatus } from '../../../widgets';

interface Shown {
  tab: StockMediaTab;
  /** What was searched for; nothing for what the service recommends. */
  keyword: string;
  page: number;
  items: StockMediaResult[];
  total: number;
  hasMore: boolean;
}

type Imports = Readonly<Record<string, StockImportStatus>>;

/** A picture and a film may have one number. */
const keyOf = (tab: StockMediaTab, { id }: StockMediaResult) => `${tab}:${id}`;

function onlyUnderWay(imports: Imports): Imports {
  return Object.fromEntries(Object.entries(imports).filter(([, status]) => status === 'downloading'));
}

const FALLBACKS = { giphy: 'assets.giphy.noResults', pexels: 'assets.pexels.searchFailed' } as const;

/**
 * What a stock service offers, searched and page by page, and what of it was taken into the project. Of requests that
 * overlap the newest one counts.
 */
export function useStockFeed(tab: StockMediaTab, projectId: string, onAssetImported: () => void) {
  const { language } = useTranslation();
  const [begin] = useState(latestOnly);
  const [held, setHeld] = useState<Shown>();
  // What another tab has brought is of another kind.
  const shown = held?.tab === tab ? held : undefined;
  const [isLoading, setLoading] = useState(true);
  const [failure, setFailure] = useState<string>();
  const [imports, setImports] = useState<Imports>({});

  async function load(keyword: string, page: number): Promise<void> {
    const isLatest = begin();
    setLoading(true);
    setFailure(undefined);
    try {
      const { items, ...facts } = await searchStockMedia(tab, keyword, page);
      if (!isLatest()) return;
      setHeld((before) => ({
        tab,
        keyword,
        page,
        items: mergeStockResults((page > 1 && before?.items) || [], items),
        ...facts,
      }));
      // What is still being taken stays marked: a second press would take it twice.
      if (page === 1) setImports(onlyUnderWay);
    } catch (error) {
      if (!isLatest()) return;
      setFailure(messageOf(error, t(FALLBACKS[tab === 'giphy' ? 'giphy' : 'pexels'])));
    }
    setLoading(false);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: each kind begins with what is recommended
  useEffect(() => void load('', 1), [tab, language]);

  /** Puts one into the project. Again, it takes the place of what came before. */
  async function take(result: StockMediaResult): Promise<void> {
    const tell = (status: StockImportStatus) =>
      setImports((others) => ({ ...others, [keyOf(tab, result)]: status }));
    tell('downloading');
    try {
      await importStockMediaItem(projectId, toStockMediaItem(tab, result));
      tell('done');
      onAssetImported();
    } catch (error) {
      tell('error');
      setFailure(messageOf(error, t('assets.pexels.importFailed')));
    }
  }

  return {
    shown,
    isLoading,
    failure,
    /** Another search; without words what the service recommends. */
    search: (words: string) => void load(words.trim(), 1),
    loadMore: () => {
      if (shown?.hasMore && !isLoading) void load(shown.keyword, shown.page + 1);
    },
    take: (result: StockMediaResult) => void take(result),
    statusOf: (result: StockMediaResult): StockImportStatus => imports[keyOf(tab, result)] ?? 'idle',
  };
}

export type StockFeed = ReturnType<typeof useStockFeed>;
